// How icons and text keys name skill parameters, abilities and grades.
#pragma once

#include <string>

#include "Data/Enums.h"

// Icon addresses, which Content/Pictures.json defines; empty if there is no icon.
namespace GlobalSpriteConfig {
std::string GetSkillIcon(ESkillParamType type);
std::string GetAbilityIcon(EAbilityType type);
}  // namespace GlobalSpriteConfig

std::string GradeName(EUnitGradeType grade);  // "epic", as in "unit_grade_epic" and "UI/Card/epic".
