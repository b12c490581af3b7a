// Changes the player's record as the studio's account server tells, and lets the screens know. The login hands it to the account.
#pragma once

#include <string>
#include <vector>

#include "Data/Reward.h"

struct LevelUpParam {  // opens the popup of a new level
    int Level = 0;
    std::vector<FixedReward> Rewards;
};

namespace OutGameNotiHandler {
void OnNotify(const std::string& json);  // throws, and changes nothing, when it is no notification
}
