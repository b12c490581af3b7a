// Content tables: what designers decide. Every rule and screen reads them, nobody changes them.
// A row is a plain record whose members stand in column order, plus the line that makes it a table:
//
//     struct UnitSell {
//         KEYED_TABLE(UnitSell, EUnitGradeType);  // the key stands in the first column
//         EUnitGradeType Grade{};
//         float Percentage = 0;
//     };
//     if (auto* sale = Table::UnitSell::Get(unit->Grade)) ...
//     for (const Table::Relic& relic : Table::Relic::Items()) ...
//
// A table of settings is one record: CONFIG_TABLE(UserConfig), Table::UserConfig::Get().GameRecordCount.
// REGISTER_TABLE(UnitSell) in its .cpp, from Data/TableInfo.h, makes the loader and the sheet tool know it.
// Rows stay where they are once read, so they may be pointed at.
#pragma once

#include <deque>
#include <string>
#include <unordered_map>
#include <vector>

#include "Engine/MainLoop.h"

struct TableInfo;

namespace table {

enum class State : uint8_t { Unread, Broken, Read };

template <class Row, class Key>
struct Rows {
    State state = State::Unread;
    std::deque<Row> items;  // in file order; the first row of a key counts
    std::unordered_map<Key, Row*> byKey;

    Row* Find(const Key& key) const {
        auto it = byKey.find(key);
        return it == byKey.end() ? nullptr : it->second;
    }
};

template <class Row>
struct Settings {
    State state = State::Unread;
    Row values;
};

void ReadEarly(const TableInfo& table);  // something asks before the loader ran

template <class Storage>
const Storage& Loaded(const TableInfo& (*describe)()) {
    Storage& storage = Service<Storage>();
    if (storage.state != State::Read) [[unlikely]] ReadEarly(describe());
    return storage;
}

}  // namespace table

#define KEYED_TABLE(Row, Key)                                                            \
    using Storage = table::Rows<Row, Key>;                                               \
    static const TableInfo& Describe();                                                  \
    static const std::deque<Row>& Items() { return table::Loaded<Storage>(Describe).items; } \
    static const Row* Get(const Key& key) { /* null when there is none */                \
        return table::Loaded<Storage>(Describe).Find(key);                               \
    }                                                                                    \
    static bool Has(const Key& key) { return Get(key) != nullptr; }

#define CONFIG_TABLE(Row)                  \
    using Storage = table::Settings<Row>;  \
    static const TableInfo& Describe();    \
    static const Row& Get() { return table::Loaded<Storage>(Describe).values; }
