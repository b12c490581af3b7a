// Transient state that one screen passes to another: Service<DataHelper>().FixedRewards. IdHelper makes sequential ids
// for local objects; use Engine/Random.h for ids that must be unguessable.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "Data/Reward.h"
#include "Engine/MainLoop.h"

struct DataHelper {
    std::vector<FixedReward> FixedRewards;     // The last battle's rewards, for the lobby to show.
    std::vector<FixedReward> TutorialRewards;  // The same for a tutorial.
    std::vector<FixedReward> MissedRewards;    // The same for a battle that ended without the player.
    int mythId = -1;                           // The weekly myth offer being advertised.
    bool BuyMythOnly = false;                  // An exclusive myth was bought and its reward is being shown.
    std::vector<int> OwnMythRole;              // The myths that the player owned before recruiting.
    bool IsTutorial = false;                   // The lobby is waiting for a tutorial.
    bool isMuteTouch = false;                  // The lobby camera ignores touches.
    int64_t privateTalkId = -1;                // The chat line that shows its button for a private chat.

    static constexpr std::string_view DailyBuffColors[] = {"fen", "hong", "huang", "hui", "lan", "lv"};
    static constexpr std::string_view TutorialLobbyIcon[] = {  // The icons of the tabs that tutorials unlock, in order.
        "Tutorial/icon_shangcheng", "Tutorial/icon_xianjiang", "Tutorial/icon_jilu", "Tutorial/icon_yuling",
        "Tutorial/icon_haoyou"};
};

namespace IdHelper {
inline int NewGlobalId() {  // 1, 2, 3 ...
    struct Last {
        int id = 0;
    };
    return ++Service<Last>().id;
}
}  // namespace IdHelper
