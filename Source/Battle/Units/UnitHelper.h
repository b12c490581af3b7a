// Small helpers shared by skills, units and screens.
#pragma once

#include "Data/Enums.h"
#include "Engine/Geometry.h"
#include "Engine/Log.h"

class Monster;

namespace UnitHelper {
Color GetColor(EUnitGradeType grade);

// Damage as a fraction of the monster's hit points, reduced by its resistance; 0 for an invalid monster.
int64_t GetCurrentHpDamage(const Monster& monster, float part);
int64_t GetMaxHpDamage(const Monster& monster, float part);
}  // namespace UnitHelper

template <class Row>
const Row& RowOrStandIn(int id) {  // For an id received from the other peer.
    if (const Row* row = Row::Get(id)) return *row;
    Log::Once(LogLevel::Error, fmt::format("unknown table row {}", id));
    return Row::Items().front();
}
