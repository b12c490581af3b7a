// A hash map that iterates in insertion order, which game rules and the wire format rely on.
// Erasing keeps the order of the other entries. References stay valid until their entry is erased.
#pragma once

#include <initializer_list>
#include <list>
#include <unordered_map>
#include <utility>

// Stores the entries in a linked list, which fixes the order, and keeps a hash index from each key
// to its list node. Lookups go through the index and iteration goes through the list. Both must
// hold the same keys at all times, so each insertion, erasure and clear updates the two together.
// New entries go to the back.
template <class K, class V>
class OrderedMap {
  public:
    using key_type = K;
    using mapped_type = V;
    using value_type = std::pair<const K, V>;
    using iterator = typename std::list<value_type>::iterator;
    using const_iterator = typename std::list<value_type>::const_iterator;

    OrderedMap() = default;
    OrderedMap(std::initializer_list<value_type> entries) {
        for (const value_type& entry : entries) emplace(entry.first, entry.second);
    }
    OrderedMap(const OrderedMap& other) { *this = other; }
    OrderedMap(OrderedMap&& other) noexcept { *this = std::move(other); }
    // Entries are added one by one because a copied index would hold iterators into the other
    // map's list.
    OrderedMap& operator=(const OrderedMap& other) {
        if (this == &other) return *this;
        clear();
        for (const value_type& entry : other) emplace(entry.first, entry.second);
        return *this;
    }
    // Clearing first means that the swap leaves the other map empty.
    OrderedMap& operator=(OrderedMap&& other) noexcept {
        if (this == &other) return *this;
        clear();
        entries.swap(other.entries);  // list nodes don't move, so the index's iterators stay valid
        index.swap(other.index);
        return *this;
    }

    iterator begin() { return entries.begin(); }
    iterator end() { return entries.end(); }
    const_iterator begin() const { return entries.begin(); }
    const_iterator end() const { return entries.end(); }
    size_t size() const { return entries.size(); }
    bool empty() const { return entries.empty(); }

    iterator find(const K& key) {
        auto it = index.find(key);
        return it == index.end() ? entries.end() : it->second;
    }
    const_iterator find(const K& key) const {
        auto it = index.find(key);
        return it == index.end() ? entries.end() : const_iterator(it->second);
    }
    bool contains(const K& key) const { return index.contains(key); }
    V* Get(const K& key) {  // null when absent
        auto it = index.find(key);
        return it == index.end() ? nullptr : &it->second->second;
    }
    const V* Get(const K& key) const { return const_cast<OrderedMap*>(this)->Get(key); }

    template <class... A>
    std::pair<iterator, bool> emplace(const K& key, A&&... value) {  // an existing entry keeps its value
        // For a known key the value arguments are not used, so {a: 1} stays as it is after
        // emplace(a, 2). In a list of initial entries, the first of two equal keys therefore wins.
        if (auto it = index.find(key); it != index.end()) return {it->second, false};
        entries.emplace_back(std::piecewise_construct, std::forward_as_tuple(key),
                             std::forward_as_tuple(std::forward<A>(value)...));
        iterator added = std::prev(entries.end());
        index.emplace(key, added);
        return {added, true};
    }
    // A missing key is added at the back with a value-initialized V, so an int starts at 0. Use
    // find or Get to look without inserting.
    V& operator[](const K& key) { return emplace(key).first->second; }

    size_t erase(const K& key) {
        auto it = index.find(key);
        if (it == index.end()) return 0;
        entries.erase(it->second);
        // Erases by iterator, because `key` may be a reference into the list node that was just
        // freed.
        index.erase(it);
        return 1;
    }
    iterator erase(const_iterator position) {
        // The index goes first, since the key is read from the node that the next line frees. The
        // result is the following entry, so a loop can erase as it goes.
        index.erase(position->first);
        return entries.erase(position);
    }
    void clear() {
        index.clear();
        entries.clear();
    }

  private:
    std::list<value_type> entries;
    std::unordered_map<K, iterator> index;
};
