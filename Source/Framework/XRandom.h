// A fast seeded generator (xoroshiro128**) for reproducible rolls on one client. Use Data/Well512.h for rolls that
// peers must agree on, and Engine/Random.h where no seed is needed.
#pragma once

#include <cstdint>
#include <vector>

#include "Engine/Geometry.h"

class XRandom {
  public:
    XRandom();  // Seeded from the clock.
    explicit XRandom(int64_t seed);

    int Next();                    // [0, 2147483647]
    int Next(int end);             // [0, end); the full range if `end` is 0.
    int Next(int start, int end);  // [start, end)
    float NextSingle();            // [0, 1)

    Vec2 GetRandomPointIn(const Rect& bound);
    std::vector<Vec2> GetStrewedPoints(Vec2 middle, float range, int count);  // In a square of side `range`.

  private:
    uint64_t s0, s1;
};
