// Tables of unit skills, and the extra data of two myth units.
#pragma once

#include <array>

#include "Data/Enums.h"
#include "Data/Lists.h"

namespace Table {

enum class EDamageType { Physical = 2, Magical = 4 };  // Hits have separate flags.

struct Skill {
    KEYED_TABLE(Skill, int);
    static constexpr int Unread[] = {1, 3, 5, 12};

    struct Parameter {
        ESkillParamType Type{};
        float Value = 0;
    };

    int Id = 0;
    std::string IconName;
    std::string Name;
    ESkillType SkillType{};
    bool HideDescription = false;
    bool IsAbilityLock = false;     // Shown as locked until an ability unlocks it.
    bool IsSkill = false;           // Its damage counts as skill damage.
    std::string SkillSpecificName;  // The class that implements it.
    std::string Description;
    float Cooltime = 0;
    float Chance = 0;  // In per cent; 0 means always.
    EDamageType DamageType{};
    ESkillPosition Position{};
    ETargetType TargetType{};
    ERangeType RangeType{};
    std::array<Parameter, 9> Parameters;  // The skill's class reads these by position.
    std::string EffectName;
    std::string SoundName;

    std::string IconPath() const { return "Icon/Skill/" + IconName; }
};

struct Skill_5010_Ability {  // The upgrades of unit 5010.
    KEYED_TABLE(Skill_5010_Ability, int);
    int Level = 0;  // -1 before the first purchase.
    float PlusAttackDamagePercentage = 0;
    int Cost = 0;
    float SuccessPercentage = 0;
    float DestroyPercentage = 0;  // The chance that a failure resets the level.
    int AnimationIndex = 0;
};

struct Skill_5012_Ability {  // The treasures that unit 5012 digs up.
    KEYED_TABLE(Skill_5012_Ability, int);
    int TreasureId = 0;
    int Grade = 0;
    float ExcavatePercentage = 0;  // The weight within its grade.
    float ExcavationDuration = 0;
    std::vector<int> BuffIds;
    std::vector<float> BuffValues;
    std::string IconName;
    std::string TreasureName;
    std::string TreasureDesc;

    static const auto& GetGradeGroup(int grade) { return GroupOf<Skill_5012_Ability>(grade); }
    static void LinkAll();
};

}  // namespace Table
