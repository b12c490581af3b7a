// What one screen leaves for another, until it has been shown: Service<DataHelper>().FixedRewards. And ids for objects
// that only this client knows; Engine/Random.h has those that nobody can count.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "Data/Reward.h"
#include "Engine/MainLoop.h"

struct DataHelper {
    std::vector<FixedReward> FixedRewards;     // of the battle that has ended, for the lobby to show
    std::vector<FixedReward> TutorialRewards;  // the same for a tutorial
    int mythId = -1;                           // the weekly myth offer that is advertised
    bool BuyMythOnly = false;                  // an exclusive myth was bought, and its reward is being shown
    std::vector<int> OwnMythRole;              // myths that the player had before a recruit
    bool IsTutorial = false;                   // the lobby waits for a tutorial
    bool isMuteTouch = false;                  // the lobby's camera ignores touches
    int64_t privateTalkId = -1;                // the player chosen for a private talk

    static constexpr std::string_view DailyBuffColors[] = {"fen", "hong", "huang", "hui", "lan", "lv"};
    static constexpr std::string_view TutorialLobbyIcon[] = {  // of the tabs that tutorials unlock, in their order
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
