// The generator of everything that two parties must roll alike: rewards, shops, summons, critical hits. The same seed
// gives the same numbers to the last bit on every peer and on the server. (For looks and sounds there is
// Engine/Random.h.)
//     Well512 random(seed);
//     if (random.NextPercentage() <= chance) ...
// RandomExtensions rolls once, with a fresh generator, so that the result depends on the seed alone.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "Engine/Geometry.h"

class Well512 {
  public:
    explicit Well512(int32_t seed);

    int32_t Next();                            // 0 to 2147483647
    int32_t Next(int32_t end);                 // from 0 to below the end; 0: any
    int32_t Next(int32_t start, int32_t end);  // from the start to below the end
    float NextFloat();                         // 0 to 1, both included
    float NextFloat(float low, float high);
    float NextPercentage() { return NextFloat() * 100.0f; }
    Vec2 NextDirection();                       // a point of the unit disc, evenly spread
    Vec2 NextDirection(float low, float high);  // the same, with another length drawn on top

    static int32_t MakeSeed();              // from the clock
    static int32_t NextSeed(int32_t seed);  // for what rolls again from a seed that it keeps

  private:
    std::array<uint32_t, 16> state;
    uint32_t index = 0;
};

namespace RandomExtensions {

// By weight. The first one when there is nothing to choose from.
int RandomRatio(const std::vector<float>& weights, int32_t seed);

template <class List>
int RandomIndex(const List& list, int32_t seed) {
    return Well512(seed).Next(0, static_cast<int32_t>(list.size()));
}

template <class List>
typename List::value_type Random(const List& list, int32_t seed) {  // an empty value when the list has none
    if (list.empty()) return {};
    return list[static_cast<size_t>(RandomIndex(list, seed))];
}

// Every place draws from the whole list. That is not the usual way, but peers count on this order.
template <class T>
std::vector<T> Shuffle(std::vector<T> list, int32_t seed) {
    Well512 random(seed);
    for (T& place : list)
        std::swap(place, list[static_cast<size_t>(random.Next(0, static_cast<int32_t>(list.size())))]);
    return list;
}

}  // namespace RandomExtensions
