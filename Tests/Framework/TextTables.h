// Fills the text table for a test instead of loading its file.
#pragma once

#include "Data/Tables/Items.h"

inline void SetTexts(std::initializer_list<std::pair<const char*, const char*>> texts) {
    auto& table = Service<Table::Text::Storage>();
    table.state = table::State::Read;
    for (const auto& [key, text] : texts) table.items.push_back({key, text});
    table.byKey = decltype(table.byKey)(table.items.size());
    for (Table::Text& row : table.items) table.byKey.Add(&row);
}
