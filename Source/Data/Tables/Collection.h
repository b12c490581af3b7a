// Tables of relics, skins, recruiting and the daily luck.
#pragma once

#include "Data/Enums.h"
#include "Data/Reward.h"
#include "Data/Table.h"

namespace Table {

struct Relic {
    KEYED_TABLE(Relic, int);
    static constexpr int Unread[] = {2, 5, 12};

    int Id = 0;
    std::string TitleName;
    std::string Description;  // {0}, {0}% and +{0} take a parameter at the relic's level.
    std::string Description2;
    ERelicStatusType StatusType{};
    ERaceType RaceType{};  // Filters the units that it affects; None means all.
    EUnitAttackType AttackType{};
    EUnitGradeType UnitGradeType{};
    std::vector<float> Parameters;         // At level 1.
    std::vector<float> UpgradeParameters;  // Added per further level.
    bool IsDisable = false;

    float GetParam(int index, int level) const;
    std::string IconImagePath() const;

    using List = std::vector<const Relic*>;
    static List Availiable();  // The relics that players can get.
    static const List& AttackDamages() { return OfStatus(ERelicStatusType::AttackDamage); }
    static const List& AttackSpeeds() { return OfStatus(ERelicStatusType::AttackSpeed); }
    static const List& SkillDamages() { return OfStatus(ERelicStatusType::SkillDamage); }
    static const List& Stuns() { return OfStatus(ERelicStatusType::Stun); }
    static const List& Slows() { return OfStatus(ERelicStatusType::Slow); }
    static const List& Buffs() { return OfStatus(ERelicStatusType::Buff); }
    static const List& Defenses() { return OfStatus(ERelicStatusType::Defense); }
    static const List& OfStatus(ERelicStatusType status);
    static void LinkAll();
};

struct RelicConfig {
    CONFIG_TABLE(RelicConfig);
    std::vector<int> UpgradeNeedCount;  // One entry per upgrade, from level 1 on.
    std::vector<int> UpgradeNeedGoldCost;

    static int GetMaxLevel();
    static int GetNeedCount(int level);
    static int GetNeedGoldCost(int level);
};

struct UnitSkin {
    KEYED_TABLE(UnitSkin, int);
    int Id = 0;
    int UnitId = 0;
    std::string SpecificName;  // Its layout is "Player/" + this name.
    ESkinPayType PayType{};
    int CostId = 0;
    int Price = 0;
    std::string Name;
    std::string Description;
    ESkinGradeType Grade{};
    std::string ProjectileName;
    std::string HitEffectName;
    std::vector<std::string> AttackSoundNames;
    std::vector<std::string> HitSoundNames;
    std::string SummonSoundName;
    std::string SkillSlot1, SkillSlot2, SkillSlot3;  // The effects of the unit's skills.

    std::string GetSkinFullIcon() const;
};

struct Recruit {
    KEYED_TABLE(Recruit, int);
    int Days = 0;
    int SpawnCount = 0;  // The number of draws from Reward.
    int NeedCount = 0;
    ::Reward Reward;
    std::vector<float> GivePercentage;  // For each alternative, the chance that its runner arrives.

    std::vector<::Reward> Rewards;

    // Splits units into single entries.
    static std::vector<FixedReward> SelectMany(const std::vector<FixedReward>& rewards);
};

struct DailyLuck {
    KEYED_TABLE(DailyLuck, int);
    int Id = 0;
    std::string Text;
    Reward Reward_1;
    ELuckBuffType BuffType{};
    std::vector<float> BuffParams;
    std::string Description;

    std::vector<Reward> Rewards;

    static const DailyLuck* RandomOne(int seed);
    // Returns 0 if that luck has another type. An id of 0 means no luck.
    static float GetValue(int id, ELuckBuffType type, int index = 0);
    static float GetUnitStatus(int id, ELuckBuffType type, int unit);
    static const std::vector<float>* TryGetParams(int id, ELuckBuffType type);  // Null for another type.
    static bool CheckOrigin(int unit, int target);  // Whether `target` transforms into `unit` with the same grade.
};

}  // namespace Table
