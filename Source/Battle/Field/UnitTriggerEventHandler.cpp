/*
 * Compares the units kept from the last tick with a new query result by walking two lists in actor
 * id order, and calls back for each difference.
 */
#include "Battle/Field/UnitTriggerEventHandler.h"

#include <algorithm>

void UnitTriggerEventHandler::Update(const UnitsFound& found, const Callback& onEnter, const Callback& onExit) {
    for (size_t i = 0; i < units.size();) {
        UnitBase* unit = units[i].Get();
        if (unit && std::ranges::binary_search(found, unit->ActorId(), {}, &UnitBase::ActorId)) {
            ++i;
            continue;
        }
        // Erased first, so Contains() is already false inside onExit.
        units.erase(units.begin() + static_cast<ptrdiff_t>(i));
        if (unit && onExit) onExit(*unit);
    }
    for (size_t i = 0; i < found.size(); ++i) {
        // After the first loop each stored unit is also in found, so a mismatch means found[i] is
        // new.
        if (i < units.size() && units[i] == found[i]) continue;
        units.emplace(units.begin() + static_cast<ptrdiff_t>(i), *found[i]);
        if (onEnter) onEnter(*found[i]);
    }
}

std::vector<UnitBase*> UnitTriggerEventHandler::EnteredUnits() const {
    std::vector<UnitBase*> valid;
    for (const Ref<UnitBase>& unit : units)
        if (IsValid(unit.Get())) valid.push_back(unit.Get());
    return valid;
}

bool UnitTriggerEventHandler::Contains(const UnitBase& unit) const {
    return std::ranges::find(units, &unit, &Ref<UnitBase>::Get) != units.end();
}
