// The order of the collection tabs' sections. The information popups step through the same lists with their arrows.
#pragma once

#include "Data/Tables/Collection.h"
#include "Data/Tables/Units.h"
#include "Framework/EventManager.h"

class ViewBase;
struct GDRole;

enum class EOrder { GradeAsc, GradeDesc, LevelAsc, LevelDesc };

namespace CollectionOrder {

using UnitList = std::vector<const Table::PlayerUnit*>;

// Sorts by grade and then by the player's level; units that tie keep their order.
UnitList Sorted(UnitList units, const GDRole& role, EOrder gradeOrder, EOrder levelOrder);

UnitList& ShownUnits();  // The unit tab's rows, as it last drew them; empty until then.

// One section of a tab.
UnitList Units(bool owned);
Table::Relic::List Relics(bool owned);

// The tabs redraw on this signal. An open popup doesn't send it, so that the order stays the same under its arrows.
inline constexpr Signal<> Changed{"Event_Collection_Changed"};

// Shows the result of a popup's server action: in the popup, or in the tab if the popup has closed meanwhile.
void RedrawAfterAction(ViewBase& popup);

}  // namespace CollectionOrder
