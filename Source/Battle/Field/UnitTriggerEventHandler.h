// The units inside an area, for areas of effect and piercing projectiles. The owner passes in what it finds there in
// every tick, so all peers see a unit enter and leave in the same tick.
//     inside.Update(RaycastHelper::OverlapCircle(at, 1.5f, Layers::Enemy()), onEnter, onExit);
#pragma once

#include <functional>

#include "Battle/Field/Query.h"

class UnitTriggerEventHandler {
  public:
    using Callback = std::function<void(UnitBase&)>;

    void Update(const UnitsFound& found, const Callback& onEnter, const Callback& onExit = {});
    std::vector<UnitBase*> EnteredUnits() const;  // Those that are still valid, sorted by actor id.
    bool Contains(const UnitBase& unit) const;
    void Release() { units.clear(); }

  private:
    std::vector<Ref<UnitBase>> units;  // Sorted by actor id, as every query result is.
};
