// Small answers about units that skills, units and screens share.
#pragma once

#include "Data/Enums.h"
#include "Engine/Geometry.h"
#include "Engine/Log.h"

class Monster;

namespace UnitHelper {
Color GetColor(EUnitGradeType grade);

// Damage of a part of its hit points, less what it resists; none to one that doesn't take part any more.
int64_t GetCurrentHpDamage(const Monster& monster, float part);
int64_t GetMaxHpDamage(const Monster& monster, float part);
}  // namespace UnitHelper

template <class Row>
const Row& RowOrStandIn(int id) {  // for an id that the other peer has sent
    if (const Row* row = Row::Get(id)) return *row;
    Log::Once(LogLevel::Error, fmt::format("the battle knows nobody of id {}", id));
    return Row::Items().front();
}
