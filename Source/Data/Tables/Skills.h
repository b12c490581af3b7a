// The skills of player units, and what two myth units add to theirs.
#pragma once

#include <array>

#include "Data/Enums.h"
#include "Data/Lists.h"

namespace Table {

enum class EDamageType { Physical = 2, Magical = 4 };  // what a skill deals; hits have flags of their own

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
    bool IsAbilityLock = false;     // shown locked until an ability of the unit unlocks it
    bool IsSkill = false;           // its damage counts as skill damage
    std::string SkillSpecificName;  // the class that does it
    std::string Description;
    float Cooltime = 0;
    float Chance = 0;  // in per cent; 0: always
    EDamageType DamageType{};
    ESkillPosition Position{};
    ETargetType TargetType{};
    ERangeType RangeType{};
    std::array<Parameter, 9> Parameters;  // the class reads them by position
    std::string EffectName;
    std::string SoundName;

    std::string IconPath() const { return "Icon/Skill/" + IconName; }
};

struct Skill_5010_Ability {  // the upgrades of unit 5010
    KEYED_TABLE(Skill_5010_Ability, int);
    int Level = 0;  // -1: not yet bought
    float PlusAttackDamagePercentage = 0;
    int Cost = 0;
    float SuccessPercentage = 0;
    float DestroyPercentage = 0;  // of a failure that loses all
    int AnimationIndex = 0;
};

struct Skill_5012_Ability {  // the treasures that unit 5012 digs up
    KEYED_TABLE(Skill_5012_Ability, int);
    int TreasureId = 0;
    int Grade = 0;
    float ExcavatePercentage = 0;  // weight within its grade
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
