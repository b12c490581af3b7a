// Chance for looks and sounds: which tip, which sound, which way something flies. What two peers must roll alike has a
// generator of its own. A test seeds it; otherwise every start differs.
//     int tip = Service<Random>().Below(tips.size());
#pragma once

#include <random>

#include "Engine/Geometry.h"

class Random {
  public:
    void Seed(uint32_t seed) { numbers.seed(seed); }
    uint32_t Next() { return static_cast<uint32_t>(numbers()); }
    int Range(int low, int end) { return end <= low ? low : std::uniform_int_distribution<int>(low, end - 1)(numbers); }  // never the end
    int Below(size_t count) { return Range(0, static_cast<int>(count)); }
    float Range(float low, float high) { return Lerp(low, high, static_cast<float>(Next()) / 4294967295.0f); }  // both included
    Vec2 InCircle();  // anywhere in the circle of radius 1

  private:
    std::mt19937 numbers{std::random_device()()};
};
