// The icons of what skills and abilities change, by address; empty where there is none. Content/Pictures.json draws
// them.
#pragma once

#include <string>

#include "Data/Enums.h"

namespace GlobalSpriteConfig {
std::string GetSkillIcon(ESkillParamType type);
std::string GetAbilityIcon(EAbilityType type);
}  // namespace GlobalSpriteConfig
