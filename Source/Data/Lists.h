// List helpers for tables and records. Rows that share a value form a group, such as the waves of a wave group or the
// products of a shop. A table builds its groups once all tables are loaded.
//     void Wave::LinkAll() { MakeGroups(&Wave::WaveGroup, &Wave::WaveNumber); }
//     for (const Table::Wave* wave : GroupOf<Table::Wave>(1)) ...
#pragma once

#include <algorithm>
#include <unordered_map>
#include <vector>

#include "Data/Table.h"
#include "Engine/OrderedMap.h"

template <class Row>
struct Groups {
    std::unordered_map<int, std::vector<const Row*>> all;
    std::vector<const Row*> none;
};

template <class Row>
const std::vector<const Row*>& GroupOf(int value) {  // Empty for an unknown value.
    const Groups<Row>& groups = Service<Groups<Row>>();
    auto it = groups.all.find(value);
    return it == groups.all.end() ? groups.none : it->second;
}

// Groups keep file order unless an order member is given. Rows with a Next member are chained.
template <class Row, class Value>
void MakeGroups(Value Row::* value, int Row::* order = nullptr) {
    auto& groups = Service<Groups<Row>>().all;
    groups.clear();
    for (const Row& row : Service<typename Row::Storage>().items) groups[static_cast<int>(row.*value)].push_back(&row);
    for (auto& [key, rows] : groups) {
        if (order) std::ranges::stable_sort(rows, {}, [order](const Row* row) { return row->*order; });
        if constexpr (requires { &Row::Next; }) {
            for (size_t i = 1; i < rows.size(); ++i) const_cast<Row*>(rows[i - 1])->Next = rows[i];
        }
    }
}

// Safe look-ups: a missing entry reads as a default value.
template <class T>
T Entry(const std::vector<T>& list, int place) {
    return place >= 0 && place < std::ssize(list) ? list[static_cast<size_t>(place)] : T();
}
template <class T>
T EntryOrLast(const std::vector<T>& list, int place) {
    return Entry(list, std::min(place, static_cast<int>(list.size()) - 1));
}
template <class K, class V>
const V& Entry(const OrderedMap<K, V>& map, const std::type_identity_t<K>& key) {
    static const V none{};
    const V* found = map.Get(key);
    return found ? *found : none;
}
template <class List, class Member, class Value>
auto* Find(List& list, Member member, const Value& value) {  // The first match, or null.
    auto found = std::ranges::find(list, value, member);
    return found == list.end() ? nullptr : &*found;
}
template <class T, class Id>
T& FindOrAdd(std::vector<T>& list, Id id, Id T::* member = &T::id) {
    T* known = Find(list, member, id);
    if (!known) (known = &list.emplace_back())->*member = id;
    return *known;
}
template <class T>
bool Has(const std::vector<T>& list, const std::type_identity_t<T>& value) {
    return std::ranges::find(list, value) != list.end();
}
