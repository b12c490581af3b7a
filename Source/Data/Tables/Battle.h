// Battle and matchmaking settings: prices, odds, limits, missions and the computer player.
#pragma once

#include "Data/Enums.h"
#include "Data/Table.h"

namespace Table {

struct GameConfig {
    CONFIG_TABLE(GameConfig);

    struct SpecialSpawnWrapper {  // The gamble for a unit of one grade.
        float Percentage = 0;
        int Cost = 0;
        int UnlockWave = 0;
    };
    struct DamageUpgrade {
        int Cost = 0, Increase = 0, Max = 0;
    };

    int StartSpawnPoint = 0;
    int StartSpecialPoint = 0;
    std::vector<int> NeedSpawnCost;           // By summon level.
    int IncreaseSpawnPoint = 0;               // Added to the cost by each summon.
    std::vector<float> SpawnPercentages;      // Weights of the four grades.
    std::vector<float> SpawnLevelPlusBounus;  // Added to those weights per summon level.
    std::vector<float> SpawnLevelNeedCosts;
    int MaxUnitCount = 0;
    int RareSpawnUnlockWave = 0, RareSpawnPercentage = 0, RareSpawnCost = 0;
    int EpicSpawnUnlockWave = 0, EpicSpawnPercentage = 0, EpicSpawnCost = 0;
    int LegendSpawnUnlockWave = 0, LegendSpawnPercentage = 0, LegendSpawnCost = 0;
    float CriticalChance = 0;
    float CriticalDamage = 0;  // In per cent.
    int DeadCount = 0;         // This many live monsters lose the match.
    float AlertAmount = 0;     // The share of DeadCount at which the counter warns.
    float WaveRewardPopupDuration = 0;
    int SellRewardCount = 0;
    std::vector<int> NeedJokerByGrades;
    std::vector<int> NeedRerollCostByGrades;
    std::vector<std::string> GradeColors;  // Six hex digits each.
    float DefenseEfficiency = 0;
    float MoveSpeedEfficiency = 0;
    std::vector<float> LevelNeedExps;
    int AttackDamageUpgradeNeedCost1 = 0, AttackDamageUpgradeIncreaseCost1 = 0, AttackDamageUpgradeMax1 = 0;
    int AttackDamageUpgradeNeedCost2 = 0, AttackDamageUpgradeIncreeseCost2 = 0, AttackDamageUpgradeMax2 = 0;
    int AttackDamageUpgradeNeedCost3 = 0, AttackDamageUpgradeIncreaseCost3 = 0, AttackDamageUpgradeMax3 = 0;
    std::vector<float> AttackSpeedUpgradeNeedCost;
    int SelectUnitRerollCost = 0;
    int RareShopCost = 0;
    int EpicShopCost = 0;
    float BossFastClearTime = 0;
    float BossFastClearGiveReward = 0;
    float GamblingRewardEpicPercentage = 0;
    float GamblingRewardLegendPercentage = 0;
    float BeginnerHelpPercentage = 0;
    int BeginnerHelpLevel = 0;
    int MaxPauseCount = 0;
    std::vector<float> GradePlusAttack;
    float GameResultBonusChance = 0;
    std::vector<int> BonusItemId;
    std::vector<float> BonusRatioValues;
    std::vector<float> BonusRatioWeights;
    int GameResultBonusTime = 0;
    int UnitEnergyMax = 0;

    static int GetSpawnCost(int spawnLevel, int spawnCount);
    static std::vector<float> GetSpawnPercentage(int level);
    static float GetSpawnUpgradeNeedCost(int level);
    static int GetSpawnLevelMax();
    static int GetSpawnLevel(int spawnCount);                  // Uses SpawnLevelNeedCosts as thresholds.
    static std::pair<int, int> GetSpawnCount(int spawnCount);  // The progress within that level, and its length.
    static float GetAttackSpeedUpgradeNeedCost(int level);
    static float GetAttackDamageUpgradeNeedCost(int group, int level);  // Groups are 0 to 2.
    static float GetMaxAttackDamageUpgrade(int group);
    static int GetShopCost(EUnitGradeType grade);                                     // 0 if not for sale.
    static std::optional<SpecialSpawnWrapper> GetSpecialSpawn(EUnitGradeType grade);  // Only for rare, epic and legend.
    static int GetNeedJoker(EUnitGradeType grade);
    static int GetNeedRerollCost(EUnitGradeType grade);
    static int MaxLevel() { return static_cast<int>(Get().LevelNeedExps.size()) + 1; }
    static float GetNeedLevelExp(int level);  // Not the account level, which follows UserLevel.

  private:
    DamageUpgrade UpgradeOf(int group) const;
};

struct Mission {
    KEYED_TABLE(Mission, int);
    static constexpr int Unread[] = {5, 7};

    int Id = 0;
    EMissionType MissionType{};
    EMissionCheckType MissionCheckType{};  // The event that re-checks the mission.
    std::string IconName;
    std::string TitleName;
    std::string Description;
    std::vector<float> Parameters;
    int GivePoint = 0;
    int GiveSpecialPoint = 0;

    std::string IconPath() const { return "Icon/Mission/" + IconName; }
};

struct MissionConfig {
    CONFIG_TABLE(MissionConfig);
    int MaxMissionCount = 0;
    int GiveAllCearRewardCount = 0;
};

struct AIName {
    KEYED_TABLE(AIName, std::string);
    std::string Text;
};

struct AIConfig {
    CONFIG_TABLE(AIConfig);
    float StartInterval = 0, StartRandomIntervalRange = 0;
    float BehaviourInterval = 0, BehaviourRandomIntervalRange = 0;
    // Weights of summon, merge, move, swap, special summon, challenge, hunt, myth, adjust and upgrade.
    std::vector<float> BehaviourWeights;
};

struct CostConfig {
    CONFIG_TABLE(CostConfig);
    int StaminaCost = 0;  // Per battle.
    int BuyStaminaCost = 0;
    std::vector<int> ChangeNickNameCostNew;  // By the number of earlier changes; the last price repeats.
    int RecruitCost = 0;
    int DailyShopResetCost = 0;
    std::vector<int> BuyStaminaCostNew;  // By the number of purchases today; the last price repeats.

    int ChangeNickNameCost() const { return ChangeNickNameCostNew.size() == 1 ? ChangeNickNameCostNew.front() : 0; }
};

struct MatchingConfig {
    CONFIG_TABLE(MatchingConfig);
    bool UseMatchingExpend = false;
    float MatchingDuration = 0;      // Seconds before the search widens.
    std::vector<int> MatchingTiers;  // Player level thresholds.
    int MaxMatchingTierCount = 0;
    std::vector<float> AIMatchingTierDelays;
    float AIMatchingTierCount = 0;  // Levels per tier of computer players.
    int TryReconnectCount = 0;
    float TryReconnectInterval = 0;
    float MatchingTimeout = 0;
    float ConnectionTimeout = 0;
};

}  // namespace Table
