/*
 * Rolls concrete items from parsed rewards, with all chance derived from the caller's seed, so
 * that a roll can be repeated. GetFixedRewards rolls each reward of a list, GetFixedReward picks
 * one alternative or tests a single chance, and GetRewardByExpress draws the count and the items.
 * Boxes lead back to GetFixedRewards. Changing a seed offset or the order of rewards changes what
 * a known seed gives.
 */
#include "Data/RewardRoll.h"

#include <algorithm>

#include "Data/Tables/Collection.h"
#include "Data/Tables/Items.h"
#include "Data/Tables/Units.h"
#include "Data/Well512.h"
#include "Engine/Numbers.h"

using Rewards::List;

// Seeds wrap around.
static int32_t Plus(int32_t seed, size_t more) {
    // Adds as unsigned numbers, because overflow of a signed sum is undefined.
    return static_cast<int32_t>(static_cast<uint32_t>(seed) + static_cast<uint32_t>(more));
}

// Draws with replacement.
template <class Row>
static List Pick(int itemType, const std::vector<const Row*>& candidates, int count, int32_t seed) {
    List picked;
    // No candidates make the count 0, so nothing is drawn from an empty list.
    count = std::min(count, candidates.empty() ? 0 : 10'000);  // Guards against absurd counts in a table.
    for (int i = 0; i < count; ++i) {
        picked.push_back(
            {itemType, RandomExtensions::Random(candidates, Plus(seed, static_cast<size_t>(i)))->Id, 1, 0});
    }
    return picked;
}

// Shuffling and cutting the list fixes which kinds can appear; the picks then repeat among them.
// With 2 kinds and a count of 5, five units come from at most two kinds. Zero kinds leave the
// whole grade.
static List RandomUnits(const RewardExpress& express, int count, int32_t seed) {
    int kinds = Well512(seed).Next(express.StartTypeCount, Plus(express.EndTypeCount, 1));
    auto units = Table::PlayerUnit::GetOwnable(static_cast<EUnitGradeType>(express.ItemId));
    if (kinds > 0) {
        units = RandomExtensions::Shuffle(std::move(units), seed);
        units.resize(std::min(units.size(), static_cast<size_t>(kinds)));
    }
    return Pick(ItemType::Unit, units, count, seed);
}

static List RandomMythicals(int count, int32_t seed, const RewardParameters& parameters) {
    auto all = Table::PlayerUnit::GetOwnable(EUnitGradeType::Mythical);
    auto missing = all;
    if (parameters.Owned)
        std::erase_if(missing, [&](const auto* unit) { return std::ranges::count(*parameters.Owned, unit->Id) > 0; });
    // A player who owns every mythical unit draws from all of them again instead of getting
    // nothing.
    return Pick(ItemType::Unit, missing.empty() ? all : missing, count, seed);
}

List Rewards::GetRewardByExpress(const RewardExpress& express, int32_t seed, const RewardParameters& parameters) {
    const RewardContext* context = GetRewardContext(express.ItemType);
    if (!context) return {};
    // Next excludes its upper bound, hence the 1 added to make the greatest count possible.
    int count = Well512(Plus(seed, 1)).Next(express.StartCount, Plus(express.EndCount, 1));
    switch (context->Kind) {
        case RewardKind::Item:
        case RewardKind::IdItem: return {{express.ItemType, express.ItemId, count, 0}};
        case RewardKind::Box: {  // A box opens once, whatever the count.
            const Table::Box* box = Table::Box::GetBox(express.ItemId, parameters.Level);
            // The depth limit ends the recursion of a box that contains itself, directly or
            // through others.
            if (!box || parameters.Depth > 8) return {};
            RewardParameters inner = parameters;
            ++inner.Depth;
            return GetFixedRewards(box->Rewards, seed, inner);
        }
        case RewardKind::RandomRelic: return Pick(ItemType::Relic, Table::Relic::Availiable(), count, seed);
        case RewardKind::RandomUnit: return RandomUnits(express, count, seed);
        case RewardKind::RandomMythical: return RandomMythicals(count, seed, parameters);
    }
    return {};
}

List Rewards::GetFixedReward(const Reward& reward, int32_t seed, const RewardParameters& parameters, int* chosen) {
    const auto& alternatives = reward.RewardExpresses;
    size_t index = 0;
    if (alternatives.size() > 1) {
        std::vector<float> weights;
        for (const RewardExpress& express : alternatives) weights.push_back(express.Weight);
        index = static_cast<size_t>(RandomExtensions::RandomRatio(weights, seed));
    }
    // Set before the early returns, so the caller gets an index even if nothing is given; it is 0
    // for a single alternative. RollRecruit uses it to find the matching percentage.
    if (chosen) *chosen = static_cast<int>(index);
    if (alternatives.empty()) return {};
    // A weight is a chance only when it stands alone. [101,100,100]|30 is given if the number
    // drawn is at most 30.
    float chance = alternatives.size() == 1 ? alternatives[0].Weight : 0;
    if (chance > 0 && Well512(Plus(seed, 100)).NextPercentage() > chance) return {};
    return GetRewardByExpress(alternatives[index], seed, parameters);
}

List Rewards::GetFixedRewards(const std::vector<Reward>& rewards, int32_t seed, const RewardParameters& parameters) {
    List all;
    for (size_t i = 0; i < rewards.size(); ++i) {
        List given = GetFixedReward(rewards[i], Plus(seed, i), parameters);
        all.insert(all.end(), given.begin(), given.end());
    }
    return all;
}

List Rewards::GetReward(const std::vector<Reward>& rewards, int32_t seed, const RewardParameters& parameters) {
    return GroupBy(GetFixedRewards(rewards, seed, parameters));
}

// Merges rewards of the same type and id, in order of first appearance: 5 gold, a unit and 7 gold
// become 12 gold and the unit. The first entry's flag is kept, and a sum too large for int stops
// at the limit.
List Rewards::GroupBy(const List& rewards) {
    List groups;
    for (const FixedReward& reward : rewards) {
        auto known = std::ranges::find_if(groups, [&](const FixedReward& group) {
            return group.ItemType == reward.ItemType && group.ItemId == reward.ItemId;
        });
        if (known == groups.end())
            groups.push_back(reward);
        else
            known->Count = Saturate<int>(int64_t{known->Count} + reward.Count);
    }
    return groups;
}
