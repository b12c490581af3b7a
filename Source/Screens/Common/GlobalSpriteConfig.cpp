/*
 * Builds icon addresses and text key parts from the names of enum values, so renaming a value
 * changes the address it leads to.
 */
#include "Screens/Common/GlobalSpriteConfig.h"

#include <fmt/format.h>

#include "Engine/Reflect.h"
#include "Engine/Utf8.h"

std::string GlobalSpriteConfig::GetSkillIcon(ESkillParamType type) {
    // The range test relies on the enum's order: None is excluded and Cost is the last value with
    // an icon.
    bool known = type > ESkillParamType::None && type <= ESkillParamType::Cost;
    return known ? fmt::format("Icon/Status/{}", EnumName(type)) : "";
}

std::string GlobalSpriteConfig::GetAbilityIcon(EAbilityType type) {
    // AttackDamage is included, SkillUnlock isn't.
    bool known = type >= EAbilityType::AttackDamage && type < EAbilityType::SkillUnlock;  // Others use the skill icon.
    return known ? fmt::format("Icon/Ability/{}", EnumName(type)) : "";
}

std::string GradeName(EUnitGradeType grade) { return Utf8::Lower(EnumName(grade)); }
