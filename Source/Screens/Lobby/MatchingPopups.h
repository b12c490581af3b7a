// The records of the popups through which a battle for two is started.
#pragma once

#include <string>

// The choice between random matching and a friend room, with the day's invitation rewards.
struct MatchingStartParam {};

// Searches for a partner while it is open.
struct RandomMatchingParam {
    bool IsTutorial = false;  // Plays the normal difficulty with the computer instead.
};

// The friend room: one player creates it, and the other joins by its code.
struct MatchingParam {
    enum class EType {
        None,
        Select,     // The choice between creating and joining.
        Join,       // The host shows the code and waits.
        JoinInput,  // The guest types the code.
        Invite,     // The host shares an invitation card and waits.
        Create,     // The room is being created.
        Silent,     // Never a panel; see MatchingHelper::HandleCoOpResult.
    };
    EType CurrentType{};            // The mode to open in.
    bool FromBattleReuslt = false;  // Opened by the result's "play again".
    std::string EndedBattle{};      // Meets the partner of that battle, if they play again too.
};
