/*
 * Builds the lists behind the collection's sections and decides who redraws after a server action.
 * ShownUnits holds one shared list; Units filters a copy of it, so its order is the one last
 * stored there, while Relics starts from the table each time.
 */
#include "Screens/Collection/CollectionOrder.h"

#include "OutGame/Controller/Reddot.h"
#include "OutGame/OutGameClient.h"
#include "Screens/Collection/CardSections.h"

REGISTER_COMPONENT(CardSections);

namespace CollectionOrder {

UnitList Sorted(UnitList units, const GDRole& role, EOrder gradeOrder, EOrder levelOrder) {
    // Descending order is an ascending sort of negated keys: grades 1 and 3 become -1 and -3, so 3
    // comes first.
    int gradeSign = gradeOrder == EOrder::GradeAsc ? 1 : -1, levelSign = levelOrder == EOrder::LevelAsc ? 1 : -1;
    std::ranges::stable_sort(units, {}, [&](const Table::PlayerUnit* unit) {
        return std::pair(gradeSign * static_cast<int>(unit->Grade), levelSign * role.GetUnitLevel(unit->Id));
    });
    return units;
}

UnitList& ShownUnits() {
    struct Shown {
        UnitList units;
    };
    return Service<Shown>().units;
}

UnitList Units(bool owned) {
    UnitList units = ShownUnits();
    std::erase_if(units, [&](const auto* unit) { return OutGameClient::Role().IsUnitOwned(unit->Id) != owned; });
    return units;
}

Table::Relic::List Relics(bool owned) {
    auto relics = Table::Relic::Availiable();
    std::erase_if(relics, [&](const auto* relic) { return OutGameClient::Role().RelicIsOwned(relic->Id) != owned; });
    return relics;
}

void RedrawAfterAction(ViewBase& popup) {
    if (popup.IsShow())
        popup.Redraw();
    else
        EventManager::emit(Changed);
    Controller::Reddot::Refresh();
}

}  // namespace CollectionOrder
