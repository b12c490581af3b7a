// What a reward really gives, from a seed. The server grants it; the client rolls the same where it shows a result
// itself.
//     auto given = Rewards::GetReward(product->Rewards, seed, {.Level = role.level});
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "Data/Reward.h"

struct RewardParameters {
    int Level = 0;                          // of the player; boxes depend on it
    std::optional<std::vector<int>> Owned;  // units; a random myth unit is a new one, as long as there is one
    int Depth = 0;                          // boxes around it
};

namespace Rewards {

using List = std::vector<FixedReward>;

List GetReward(const std::vector<Reward>& rewards, int32_t seed, const RewardParameters& parameters = {});  // merged
List GetFixedRewards(const std::vector<Reward>& rewards, int32_t seed, const RewardParameters& parameters = {});
// Tells the alternative that was chosen, too.
List GetFixedReward(const Reward& reward, int32_t seed, const RewardParameters& parameters = {}, int* chosen = nullptr);
List GetRewardByExpress(const RewardExpress& express, int32_t seed, const RewardParameters& parameters = {});

List GroupBy(const List& rewards);  // one entry for each item, in order of appearance

}  // namespace Rewards
