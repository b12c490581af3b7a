// Small helpers shared by skills, units and screens.
#pragma once

#include "Data/Enums.h"
#include "Engine/Geometry.h"

class Monster;

namespace UnitHelper {
Color GetColor(EUnitGradeType grade);

// Damage as a fraction of the monster's hit points, reduced by its resistance; 0 for an invalid monster.
int64_t GetCurrentHpDamage(const Monster& monster, float part);
int64_t GetMaxHpDamage(const Monster& monster, float part);
}  // namespace UnitHelper
