// Changes the player's record as the studio's account server tells, and lets the screens know. The login hands it to
// the account.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "Data/Reward.h"

struct LevelUpParam {  // opens the popup of a new level
    int Level = 0;
    std::vector<FixedReward> Rewards;
};

// A screen that lets what was gained fly to its counter sets this hook, and tells the counter when it has arrived.
// Without one, counters follow at once.
struct GoodsFlight {
    std::function<void(int item, int64_t count)> play;
};

namespace OutGameNotiHandler {
void OnNotify(const std::string& json);  // throws, and changes nothing, when it is no notification
}
