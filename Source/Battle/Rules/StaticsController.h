// How much damage each player's units have dealt.
#pragma once

#include "Battle/Field/DamageLimit.h"
#include "Battle/World.h"

class StaticsController final : public NetController<StaticsController> {
  public:
    NetMap<int, int64_t, 3> TotalDamageMap{this, "TotalDamageMap"};  // By seat.

    void AddDamage(int seat, int64_t damage) {
        if (Mine()) TotalDamageMap.Set(seat, SumDamage(GetTotalDamage(seat), damage));
    }
    int64_t GetTotalDamage(int seat) const { return TotalDamageMap.Find(seat).value_or(0); }

    struct NetDamageRecord {
        std::vector<std::pair<int, int64_t>> DamageMap;  // Unit ids and their damage.
    };
    NetDamageRecord GetUnitDamageMap(int /*seat*/) const { return {}; }  // Damage is not recorded per unit.
};
