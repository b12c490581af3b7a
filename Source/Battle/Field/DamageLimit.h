// Hits derive from stats that the other peer sends. So damage and its totals are kept in a range in which a hit cannot
// heal, a sum cannot overflow, and the state stays acceptable to the other peer.
#pragma once

#include <algorithm>
#include <cstdint>

constexpr int64_t MostDamage = int64_t{1} << 60;

constexpr int64_t LimitDamage(int64_t damage) { return std::clamp(damage, int64_t{0}, MostDamage); }
constexpr int64_t SumDamage(int64_t a, int64_t b) { return LimitDamage(LimitDamage(a) + LimitDamage(b)); }
