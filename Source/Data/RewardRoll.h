// Rolls a reward into concrete items from a seed. The server grants the result; the client repeats the roll where it
// shows a result itself.
//     auto given = Rewards::GetReward(product->Rewards, seed, {.Level = role.level});
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "Data/Reward.h"

struct RewardParameters {
    int Level = 0;                          // The player's level selects a box's row.
    std::optional<std::vector<int>> Owned;  // Owned units, which a random myth unit avoids if it can.
    int Depth = 0;                          // The nesting depth of boxes.
};

namespace Rewards {

using List = std::vector<FixedReward>;

// Merges equal items.
List GetReward(const std::vector<Reward>& rewards, int32_t seed, const RewardParameters& parameters = {});
List GetFixedRewards(const std::vector<Reward>& rewards, int32_t seed, const RewardParameters& parameters = {});
// `chosen` receives the index of the chosen alternative.
List GetFixedReward(const Reward& reward, int32_t seed, const RewardParameters& parameters = {}, int* chosen = nullptr);
List GetRewardByExpress(const RewardExpress& express, int32_t seed, const RewardParameters& parameters = {});

List GroupBy(const List& rewards);  // Merges equal items, in order of first appearance.

}  // namespace Rewards
