// Rolls the days of a recruit from a seed. Each day draws some runners, and the next day follows if enough of them
// arrive. The server grants the runners that arrive; the recruit show plays all of them.
#pragma once

#include <cstdint>
#include <vector>

#include "Data/Reward.h"

struct RecruitReward {
    int ItemType = 0, ItemId = 0, Count = 0;
    bool IsFake = false;  // The runner fails on the way, so the reward is shown but not given.

    FixedReward Fixed() const { return {ItemType, ItemId, Count}; }
};

using RecruitDays = std::vector<std::vector<RecruitReward>>;

RecruitDays RollRecruit(int32_t seed, int count);  // `count` recruits at once multiply every reward.
