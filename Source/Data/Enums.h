// Enumerations that content tables, player records and rules share. Cells hold a member's name or its number.
#pragma once

#include "Engine/Reflect.h"

enum class EUnitGradeType { None = -1, Common, Rare, Epic, Legend, Mythical };
enum class ERaceType { None = -1, Human, Robot, Elemental, Animal, Devil };
enum class EUnitAttackType { None = -1, Melee, Ranged };
