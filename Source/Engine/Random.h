// Chance for looks, sounds and ids: which tip, which sound, which way something flies. What two peers must roll alike
// has a generator of its own. A test seeds it; otherwise every start differs.
//     int tip = Service<Random>().Below(tips.size());
#pragma once

#include <random>
#include <span>
#include <string>

#include "Engine/Geometry.h"

class Random {
  public:
    Random();
    void Seed(uint64_t seed) { numbers.seed(seed); }
    uint32_t Next() { return static_cast<uint32_t>(numbers() >> 32); }
    // never the end
    int Range(int low, int end) { return end <= low ? low : std::uniform_int_distribution<int>(low, end - 1)(numbers); }
    int Below(size_t count) { return Range(0, static_cast<int>(count)); }
    // both included
    float Range(float low, float high) { return Lerp(low, high, static_cast<float>(Next()) / 4294967295.0f); }
    Vec2 InCircle();     // anywhere in the circle of radius 1
    std::string Guid();  // "0f8fad5b-d9cb-469f-a165-70867728950e"

    static void Secret(std::span<uint8_t> bytes);  // for keys and tokens; can't be foretold, whatever the seed

  private:
    std::mt19937_64 numbers;
};
