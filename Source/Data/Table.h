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

#include <algorithm>
#include <bit>
#include <string>
#include <utility>
#include <vector>

#include "Engine/MainLoop.h"

struct TableInfo;

namespace table {

enum class State : uint8_t { Unread, Broken, Read };

// Rows by their key, which is their first member. A row stands at the place that its key is sure to find, or at the
// next free one; half of them stay free.
template <class Row, class Key>
class Index {
  public:
    explicit Index(size_t rows = 0)  // for so many at most
        : places(std::bit_ceil(rows * 2 + 2)), shift(64 - std::countr_zero(places.size())) {}

    Row* Find(const Key& key) const { return places[PlaceOf(key)]; }
    bool Add(Row* row) {  // false: an earlier one has its key
        Row*& place = places[PlaceOf(KeyOf(row))];
        if (place) return false;
        place = row;
        return true;
    }

  private:
    static const Key& KeyOf(const Row* row) { return *reinterpret_cast<const Key*>(row); }
    size_t PlaceOf(const Key& key) const {
        size_t i = std::hash<Key>()(key) * 0x9E3779B97F4A7C15 >> shift;
        while (places[i] && KeyOf(places[i]) != key) i = (i + 1) & (places.size() - 1);
        return i;
    }
    std::vector<Row*> places;
    int shift;
};

template <class Row, class Key>
struct Rows {
    State state = State::Unread;
    std::vector<Row> items;  // in file order; the first row of a key counts
    Index<Row, Key> byKey;

    Row* Find(const Key& key) const { return byKey.Find(key); }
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
    if (storage.state != State::Read) [[unlikely]]
        ReadEarly(describe());
    return storage;
}

}  // namespace table

#define KEYED_TABLE(Row, Key)                                                                 \
    using Storage = table::Rows<Row, Key>;                                                    \
    static const TableInfo& Describe();                                                       \
    static const std::vector<Row>& Items() { return table::Loaded<Storage>(Describe).items; } \
    static const Row* Get(const Key& key) { /* null when there is none */                     \
        return table::Loaded<Storage>(Describe).Find(key);                                    \
    }                                                                                         \
    static bool Has(const Key& key) { return Get(key) != nullptr; }

#define CONFIG_TABLE(Row)                 \
    using Storage = table::Settings<Row>; \
    static const TableInfo& Describe();   \
    static const Row& Get() { return table::Loaded<Storage>(Describe).values; }
