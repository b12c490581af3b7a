// Random numbers for visuals, sounds and ids. Rolls that two peers must agree on use their own generators.
// A test seeds it; otherwise every run differs.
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
    // `end` is exclusive.
    int Range(int low, int end) { return end <= low ? low : std::uniform_int_distribution<int>(low, end - 1)(numbers); }
    int Below(size_t count) { return Range(0, static_cast<int>(count)); }
    // Both bounds are inclusive.
    float Range(float low, float high) { return Lerp(low, high, static_cast<float>(Next()) / 4294967295.0f); }
    Vec2 InCircle();     // a point in the unit circle
    std::string Guid();  // "0f8fad5b-d9cb-469f-a165-70867728950e"

    static void Secret(std::span<uint8_t> bytes);  // cryptographically secure, for keys and tokens; ignores the seed

  private:
    std::mt19937_64 numbers;
};
