// Tables of player units: stats, abilities, recipes and prices.
#pragma once

#include <array>
#include <span>

#include "Data/Enums.h"
#include "Data/Table.h"

namespace Table {

struct Skill;
struct MythicalUnit;

struct PlayerUnitAbility {
    KEYED_TABLE(PlayerUnitAbility, int);
    static constexpr int Unread[] = {1};

    struct Ability {
        EAbilityType Type{};
        int Level = 0;  // The unit level that unlocks it.
        std::vector<float> Values;
        std::string Text;
    };

    int Id = 0;                        // The unit.
    std::array<Ability, 5> Abilities;  // Sorted by level.

    float GetValue(EAbilityType type, int level) const;
    std::vector<const Ability*> GetAbilities(int level) const;
    std::vector<const Ability*> GetAbilities(EAbilityType type, int level) const;
    void Link();
};

struct PlayerUnit {
    KEYED_TABLE(PlayerUnit, int);
    static constexpr int Unread[] = {2, 15, 22, 34, 35};

    int Id = 0;
    std::string SpecificName;  // Its layout is "Player/" + this name.
    std::string Name;
    EUnitGradeType Grade{};
    bool IsPreviewTrans = false;
    std::string Description;
    ERaceType RaceType{};
    EUnitAttackType AttackType{};
    std::vector<int> SkillIds;
    std::vector<int> InitializeSkillIds, PassiveSkillIds, AttackSkillIds, ChanceSkillIds, ActiveSkillIds;
    float AttackDamage = 0;
    float PlusAttackDamagePercentage = 0;  // Per in-battle upgrade, relative to the base damage.
    float UpgradeAttackDamage = 0;         // Per level above 1.
    float AttackSpeed = 0;                 // Attacks per second.
    float PlusAttackSpeed = 0;
    float UpgradeAttackSpeed = 0;
    float AttackRange = 0;
    float MoveSpeed = 0;
    float Sp = 0;
    std::string ProjectileName;
    std::string HitEffectName;
    std::vector<std::string> AttackSoundNames;
    std::vector<std::string> HitSoundNames;
    std::string SummonSoundName;
    bool IsOnlySingle = false;  // It doesn't stack in a cell.
    bool IsSpawnable = false;
    bool IsOwnable = false;
    std::vector<int> BestPositions;
    EUnlockType UnlockType{};
    std::vector<int> UnlockParams;
    bool IsShowHero = false;  // The lobby's new-unit popup advertises it and leads to ProductMoveToId.
    int ProductMoveToId = 0;

    std::vector<const Skill*> InitializeSkills, PassiveSkills, AttackSkills, ChanceSkills, ActvieSkills;
    const MythicalUnit* Mythical = nullptr;
    const PlayerUnitAbility* Ability = nullptr;
    const PlayerUnit* Origin = nullptr;  // The unit that transforms into this one.
    const PlayerUnit* Trans = nullptr;   // The unit that this one transforms into.

    static std::vector<const PlayerUnit*> Get(EUnitGradeType grade);
    static std::vector<const PlayerUnit*> GetSpawnable(EUnitGradeType grade);
    static std::vector<const PlayerUnit*> GetDefaultUnits();  // Spawnable units below the myth grade.
    static std::vector<const PlayerUnit*> GetOwnable();
    static std::vector<const PlayerUnit*> GetOwnable(EUnitGradeType grade);

    bool HasPassiveSkill() const { return !PassiveSkillIds.empty(); }
    bool HasAttackSkill() const { return !AttackSkillIds.empty(); }
    bool HasChanceSkill() const { return !ChanceSkillIds.empty(); }
    bool HasActiveSkill() const { return !ActiveSkillIds.empty(); }
    bool IsDefaultAttack() const { return AttackSkillIds.empty(); }
    bool IsDefaultUnit() const { return Grade < EUnitGradeType::Mythical; }
    bool IsMythical() const { return Grade == EUnitGradeType::Mythical; }
    bool HasMythical() const { return Mythical != nullptr; }
    bool IsFixedPosition() const { return MoveSpeed <= 0; }
    bool IsMelee() const { return AttackRange <= 3.0f; }
    std::vector<const Skill*> AllSkills() const;  // Leaves out hidden skills.
    const Skill* GetSkill(int id) const;          // Searches AllSkills(); null if not found.

    std::string IconResoucePath() const { return GetCurSkinIconPath(Id); }
    std::string ThumbnailResoucePath() const { return GetSkinThumbnailIconPath(Id); }
    std::string IconRaceResoucePath() const;
    std::string GetMythFullIcon() const;
    static std::string GetCurSkinIconPath(int skin);
    static std::string GetSkinThumbnailIconPath(int skin);

    // Unit 5006 is displayed in its transformed form.
    bool HasChangeId() const { return Id == 5006; }
    int ChangeId() const { return HasChangeId() ? 5106 : Id; }
    std::string NameChange() const;
    std::string IconResoucePathChange() const { return GetCurSkinIconPath(ChangeId()); }
    std::string ThumbnailResoucePathChange() const { return GetSkinThumbnailIconPath(ChangeId()); }
    std::string ThumbnailSkinPathChange(int skin) const {
        return GetSkinThumbnailIconPath(HasChangeId() ? skin + 1000 : skin);
    }

    void Link();
};

struct UnitSell {
    KEYED_TABLE(UnitSell, EUnitGradeType);
    EUnitGradeType Grade{};
    int GivePoint = 0;
    // A common unit sells for points, others for special points; 0 pays a fifth of a summon.
    int GiveSpecialPoint = 0;
    float Percentage = 0;  // The chance that a sale pays anything.
};

struct MythicalUnit {
    KEYED_TABLE(MythicalUnit, int);
    static constexpr int Unread[] = {1, 3, 4, 5, 6, 7, 12, 13, 14, 15, 16, 17, 18, 19, 20};

    struct Need {
        const PlayerUnit* TableData = nullptr;
        int Count = 0;
    };

    int Id = 0;
    int Price = 0;                  // In diamonds.
    std::array<int, 4> NeedUnit{};  // The recipe; a 0 ends it.
    std::string SpawnImageName;
    std::string QuickImageName;

    const PlayerUnit* Unit = nullptr;
    std::vector<const PlayerUnit*> NeedUnits;
    std::vector<Need> NeedUnitGroup;  // NeedUnits with duplicates counted.

    // How much of the recipe the held units cover. Each held unit fills at most one slot.
    int GetMaxCount() const { return static_cast<int>(NeedUnits.size()); }
    int GetCurrentCount(std::span<const int> held) const;
    float GetAmount(std::span<const int> held) const;      // Weighted by grade; 1 is complete.
    float GetPercentage(std::span<const int> held) const;  // Unweighted.
    bool IsCompleted(std::span<const int> held) const { return GetAmount(held) >= 1; }
    using List = std::vector<const MythicalUnit*>;
    static List GetSortedUnitsByAmount(List units, std::span<const int> held);  // The most complete recipe first.

    void Link();
};

struct UnitConfig {
    CONFIG_TABLE(UnitConfig);
    // One entry per upgrade, from level 1 on.
    std::vector<int> CommonUpgradeNeedCount, RareUpgradeNeedCount, EpicUpgradeNeedCount, LegendUpgradeNeedCount,
        MythicalUpgradeNeedCount;
    std::vector<int> CommonUpgradeNeedGoldCost, RareUpgradeNeedGoldCost, EpicUpgradeNeedGoldCost,
        LegnedUpgradeNeedGoldCost, MythicalUpgradeNeedGoldCost;
    int MythicalExchangePoint = 0;  // Myth points for a duplicate myth unit.
    int MaxFavoriteUnitCount = 0;

    static int GetMaxLevel(EUnitGradeType grade);
    static int GetNeedCount(EUnitGradeType grade, int level);
    static int GetNeedGoldCost(EUnitGradeType grade, int level);
};

}  // namespace Table
