// Content tables: the read-only design data that rules and screens use. A row is a plain record with its members in
// column order, plus one macro:
//
//     struct UnitSell {
//         KEYED_TABLE(UnitSell, EUnitGradeType);  // the key is the first column
//         EUnitGradeType Grade{};
//         float Percentage = 0;
//     };
//     if (auto* sale = Table::UnitSell::Get(unit->Grade)) ...
//     for (const Table::Relic& relic : Table::Relic::Items()) ...
//
// A settings table is a single record: CONFIG_TABLE(UserConfig), Table::UserConfig::Get().GameRecordCount.
// REGISTER_TABLE(UnitSell) in the .cpp (Data/TableInfo.h) registers a table with the loader and the sheet tool.
// Rows never move once loaded, so pointers to them stay valid.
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

// A hash index of rows by their first member, with linear probing and a load factor of at most one half.
template <class Row, class Key>
class Index {
  public:
    explicit Index(size_t rows = 0)  // `rows` is the capacity.
        : places(std::bit_ceil(rows * 2 + 2)), shift(64 - std::countr_zero(places.size())) {}

    Row* Find(const Key& key) const { return places[PlaceOf(key)]; }
    bool Add(Row* row) {  // False if the key is taken.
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
    std::vector<Row> items;  // In file order; the first row with a key wins.
    Index<Row, Key> byKey;

    Row* Find(const Key& key) const { return byKey.Find(key); }
};

template <class Row>
struct Settings {
    State state = State::Unread;
    Row values;
};

void ReadEarly(const TableInfo& table);  // Loads a table that is accessed before the loader has run.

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
