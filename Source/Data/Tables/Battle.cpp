/*
 * Answers battle pricing and odds questions from the single GameConfig row, which each static
 * method reads afresh through Get(). Nothing is stored between calls: the caller passes its level,
 * summon count, group or grade and gets a number derived from the lists. Most lists are indexed by
 * level or grade, so the offset used in each method matters, and it differs between them.
 */
#include "Data/Tables/Battle.h"

#include "Data/Lists.h"
#include "Data/TableInfo.h"
#include "Engine/Numbers.h"

namespace Table {

REGISTER_TABLE(GameConfig);
REGISTER_TABLE(Mission);
REGISTER_TABLE(MissionConfig);
REGISTER_TABLE(AIName);
REGISTER_TABLE(AIConfig);
REGISTER_TABLE(CostConfig);
REGISTER_TABLE(MatchingConfig);

// The base price depends on the level and the surcharge on the summons made: with a base of 20, a
// step of 2 and 5 summons, the cost is 30.
int GameConfig::GetSpawnCost(int spawnLevel, int spawnCount) {
    return EntryOrLast(Get().NeedSpawnCost, spawnLevel) + spawnCount * Get().IncreaseSpawnPoint;
}

std::vector<float> GameConfig::GetSpawnPercentage(int level) {
    std::vector<float> weights = Get().SpawnPercentages;
    // Works on a copy, so the table stays unchanged. A short list gets zero weights here, which
    // keeps one weight per grade. A weight of 50 with a bonus of -2 becomes 44 at level 3; the
    // results are not scaled to a fixed sum.
    weights.resize(4);
    for (size_t i = 0; i < weights.size(); ++i)
        weights[i] += Entry(Get().SpawnLevelPlusBounus, static_cast<int>(i)) * static_cast<float>(level);
    return weights;
}

float GameConfig::GetSpawnUpgradeNeedCost(int level) { return EntryOrLast(Get().SpawnLevelNeedCosts, level); }
int GameConfig::GetSpawnLevelMax() { return static_cast<int>(Get().SpawnLevelNeedCosts.size()) + 1; }

int GameConfig::GetSpawnLevel(int spawnCount) {
    const auto& steps = Get().SpawnLevelNeedCosts;
    // A threshold equal to the count is already reached. With thresholds 10 and 30, a count of 9
    // gives level 0, 10 gives 1, and 30 gives 2, the list's size. The thresholds must ascend,
    // since the search stops at the first one ahead.
    auto isAhead = [=](float step) { return step > static_cast<float>(spawnCount); };
    return static_cast<int>(std::ranges::find_if(steps, isAhead) - steps.begin());
}

std::pair<int, int> GameConfig::GetSpawnCount(int spawnCount) {
    int level = GetSpawnLevel(spawnCount);
    // With thresholds 10 and 30, a count of 15 is level 1 and gives {5, 20}. At level 0 and past
    // the last threshold, one index lies outside the list, so this relies on Entry to accept such
    // an index.
    float from = Entry(Get().SpawnLevelNeedCosts, level - 1), to = Entry(Get().SpawnLevelNeedCosts, level);
    return {ToWhole<int>(static_cast<float>(spawnCount) - from), ToWhole<int>(to - from)};
}

int GameConfig::GetNeedJoker(EUnitGradeType grade) { return Entry(Get().NeedJokerByGrades, static_cast<int>(grade)); }
int GameConfig::GetNeedRerollCost(EUnitGradeType grade) {
    return Entry(Get().NeedRerollCostByGrades, static_cast<int>(grade));
}
// Levels start at 1, so level 1 reads the first entry. MaxLevel() is one more than the list's size
// and has no entry.
float GameConfig::GetNeedLevelExp(int level) { return Entry(Get().LevelNeedExps, level - 1); }

float GameConfig::GetAttackSpeedUpgradeNeedCost(int level) {
    return EntryOrLast(Get().AttackSpeedUpgradeNeedCost, level);
}

// Turns the numbered columns into one record. An unknown group gets zeros, so both its cost and
// its maximum are 0.
GameConfig::DamageUpgrade GameConfig::UpgradeOf(int group) const {
    switch (group) {
        case 0: return {AttackDamageUpgradeNeedCost1, AttackDamageUpgradeIncreaseCost1, AttackDamageUpgradeMax1};
        case 1: return {AttackDamageUpgradeNeedCost2, AttackDamageUpgradeIncreeseCost2, AttackDamageUpgradeMax2};
        case 2: return {AttackDamageUpgradeNeedCost3, AttackDamageUpgradeIncreaseCost3, AttackDamageUpgradeMax3};
        default: return {};
    }
}

float GameConfig::GetAttackDamageUpgradeNeedCost(int group, int level) {
    DamageUpgrade upgrade = Get().UpgradeOf(group);
    // The price grows linearly from level 0: a cost of 10 with an increase of 5 is 25 at level 3.
    return static_cast<float>(upgrade.Cost + level * upgrade.Increase);
}
float GameConfig::GetMaxAttackDamageUpgrade(int group) { return static_cast<float>(Get().UpgradeOf(group).Max); }

int GameConfig::GetShopCost(EUnitGradeType grade) {
    if (grade == EUnitGradeType::Epic) return Get().EpicShopCost;
    return grade == EUnitGradeType::Rare ? Get().RareShopCost : 0;
}

std::optional<GameConfig::SpecialSpawnWrapper> GameConfig::GetSpecialSpawn(EUnitGradeType grade) {
    const GameConfig& c = Get();
    auto gamble = [](int percentage, int cost, int wave) {
        // The cast is required, as braces reject an implicit conversion from int to float.
        return SpecialSpawnWrapper{static_cast<float>(percentage), cost, wave};
    };
    switch (grade) {
        case EUnitGradeType::Rare: return gamble(c.RareSpawnPercentage, c.RareSpawnCost, c.RareSpawnUnlockWave);
        case EUnitGradeType::Epic: return gamble(c.EpicSpawnPercentage, c.EpicSpawnCost, c.EpicSpawnUnlockWave);
        case EUnitGradeType::Legend: return gamble(c.LegendSpawnPercentage, c.LegendSpawnCost, c.LegendSpawnUnlockWave);
        default: return std::nullopt;
    }
}

}  // namespace Table
