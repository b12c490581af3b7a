// The random generator for everything that two parties must roll alike: rewards, shops, summons, critical hits. A seed
// gives the same bits on every peer and on the server. Use Engine/Random.h for visuals and sounds.
//     Well512 random(seed);
//     if (random.NextPercentage() <= chance) ...
// RandomExtensions rolls once with a new generator, so the result depends on the seed alone.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "Engine/Geometry.h"

class Well512 {
  public:
    explicit Well512(int32_t seed);

    int32_t Next();                            // 0 to 2147483647
    int32_t Next(int32_t end);                 // [0, end); an end of 0 means no limit.
    int32_t Next(int32_t start, int32_t end);  // [start, end)
    float NextFloat();                         // [0, 1]
    float NextFloat(float low, float high);
    float NextPercentage() { return NextFloat() * 100.0f; }
    Vec2 NextDirection();                       // A uniformly distributed point of the unit disc.
    Vec2 NextDirection(float low, float high);  // The same, scaled by a random factor in [low, high].

    static int32_t MakeSeed();              // Seeded from the clock.
    static int32_t NextSeed(int32_t seed);  // Advances a stored seed.

  private:
    std::array<uint32_t, 16> state;
    uint32_t index = 0;
};

namespace RandomExtensions {

// Picks an index by weight; 0 if there is nothing to pick.
int RandomRatio(const std::vector<float>& weights, int32_t seed);

template <class List>
int RandomIndex(const List& list, int32_t seed) {
    return Well512(seed).Next(0, static_cast<int32_t>(list.size()));
}

template <class List>
typename List::value_type Random(const List& list, int32_t seed) {  // A default value for an empty list.
    if (list.empty()) return {};
    return list[static_cast<size_t>(RandomIndex(list, seed))];
}

// Each position swaps with any position of the list. This is not Fisher-Yates, but peers rely on this order.
template <class T>
std::vector<T> Shuffle(std::vector<T> list, int32_t seed) {
    Well512 random(seed);
    for (T& place : list)
        std::swap(place, list[static_cast<size_t>(random.Next(0, static_cast<int32_t>(list.size())))]);
    return list;
}

}  // namespace RandomExtensions
