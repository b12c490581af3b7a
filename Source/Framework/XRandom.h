// A fast generator for what one client rolls by itself and wants to roll again from a seed (xoroshiro128**).
// What peers must agree on takes Data/Well512.h; what needs no seed, Engine/Random.h.
#pragma once

#include <cstdint>
#include <vector>

#include "Engine/Geometry.h"

class XRandom {
  public:
    XRandom();  // seeded by the clock
    explicit XRandom(int64_t seed);

    int Next();                    // 0 to 2147483647
    int Next(int end);             // from 0 to below the end; 0: any
    int Next(int start, int end);  // from the start to below the end
    float NextSingle();            // from 0 to below 1

    Vec2 GetRandomPointIn(const Rect& bound);
    std::vector<Vec2> GetStrewedPoints(Vec2 middle, float range, int count);  // over a square of that side

  private:
    uint64_t s0, s1;
};
