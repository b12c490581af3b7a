/*
 * Turns one 64-bit seed into two state words and advances both with each draw. All other methods
 * build on Next, so the same seed repeats its results only if the calls come in the same order.
 */
#include "Framework/XRandom.h"

#include <bit>

#include "Engine/DateTime.h"

static uint64_t Spread(int64_t seed, uint64_t step) {  // SplitMix64 without its final shift.
    uint64_t z = static_cast<uint64_t>(seed) + step * 0x9E3779B97F4A7C15;
    z = (z ^ (z >> 30)) * 0xBF58476D1CE4E5B9;
    return (z ^ (z >> 27)) * 0x94D049BB133111EB;
}

XRandom::XRandom() : XRandom(DateTime::UtcNow().ticks) {}
XRandom::XRandom(int64_t seed) : s0(Spread(seed, 1)), s1(Spread(seed, 2)) {}

int XRandom::Next() {
    uint64_t result = std::rotl(s0 * 5, 7) * 9;
    uint64_t mixed = s0 ^ s1;
    s0 = std::rotl(s0, 24) ^ mixed ^ (mixed << 16);
    s1 = std::rotl(mixed, 37);
    return static_cast<int>(result & 0x7FFFFFFF);
}

int XRandom::Next(int end) { return end ? Next() % end : Next(); }

// For (-5, 5), the unsigned difference is 10, Next(10) gives 0 to 9, and the wrapping sum gives -5
// to 4.
int XRandom::Next(int start, int end) {  // Wraps around on overflow.
    auto first = static_cast<uint32_t>(start);
    return static_cast<int>(first + static_cast<uint32_t>(Next(static_cast<int>(static_cast<uint32_t>(end) - first))));
}

// The shift leaves 24 bits, which a float holds exactly, so the largest result stays below 1.
float XRandom::NextSingle() { return static_cast<float>(Next() >> 7) * 0x1p-24f; }

Vec2 XRandom::GetRandomPointIn(const Rect& bound) {
    // Separate statements fix which draw becomes x; the evaluation order of call arguments is
    // unspecified.
    float x = NextSingle();
    float y = NextSingle();
    return bound.min + bound.size * Vec2(x, y);
}

std::vector<Vec2> XRandom::GetStrewedPoints(Vec2 middle, float range, int count) {
    std::vector<Vec2> points;
    while (std::ssize(points) < count) points.push_back(GetRandomPointIn({middle - range / 2, Vec2(range)}));
    return points;
}
