// The order of the collection tabs' sections. The information popups step through the same lists with their arrows.
#pragma once

#include "Data/Tables/Collection.h"

namespace CollectionOrder {

Table::Relic::List Relics(bool owned);

}  // namespace CollectionOrder
