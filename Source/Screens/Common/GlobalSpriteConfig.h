// Icon addresses of skill parameters and abilities; empty if there is no icon. Content/Pictures.json defines them.
#pragma once

#include <string>

#include "Data/Enums.h"

namespace GlobalSpriteConfig {
std::string GetSkillIcon(ESkillParamType type);
std::string GetAbilityIcon(EAbilityType type);
}  // namespace GlobalSpriteConfig
