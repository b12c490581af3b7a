/*
 * Produces a repeatable stream of pseudo-random numbers from sixteen state words and an index. The
 * constructor fills the words from the seed, and the integer, float and direction draws all come
 * down to Next(), which changes the state. Two parties therefore stay in step only if they make
 * the same draws in the same order.
 */
#include "Data/Well512.h"

#include <cmath>
#include <numbers>

#include "Engine/DateTime.h"

// Right shifts are arithmetic (they copy the sign bit); all other operations wrap around.
static uint32_t ShiftRight(uint32_t word, int bits) {
    return static_cast<uint32_t>(static_cast<int32_t>(word) >> bits);
}

Well512::Well512(int32_t seed) {
    state[0] = static_cast<uint32_t>(seed);
    for (uint32_t i = 1; i < state.size(); ++i)
        state[i] = 1812433253u * (state[i - 1] ^ ShiftRight(state[i - 1], 30)) + i;
}

int32_t Well512::Next() {
    uint32_t a = state[index];
    uint32_t c = state[(index + 13) & 15];
    uint32_t d = state[(index + 9) & 15];
    uint32_t e = d ^ ShiftRight(d, 11);
    uint32_t n = a ^ c ^ (a << 16) ^ (c << 15) ^ e;
    state[index] = n;
    index = (index - 1) & 15;
    uint32_t z = state[index];
    state[index] = z ^ (z << 2) ^ ((a ^ c) << 18) ^ e ^ (e << 28) ^ ((n << 5) & 0xDA442D24u);
    // The sign bit is cleared in the result but kept in the state, so a draw is never negative and
    // neither is its remainder in Next(end).
    return static_cast<int32_t>(state[index] & 0x7FFFFFFFu);
}

int32_t Well512::Next(int32_t end) {
    int32_t drawn = Next();
    return end ? drawn % end : drawn;
}

int32_t Well512::Next(int32_t start, int32_t end) {
    auto range = static_cast<int32_t>(static_cast<uint32_t>(end) - static_cast<uint32_t>(start));
    return static_cast<int32_t>(static_cast<uint32_t>(start) + static_cast<uint32_t>(Next(range)));
}

// Draws from 2147483584 up round to 2^31 as a float, so the result can be exactly 1.
float Well512::NextFloat() { return static_cast<float>(Next()) * 0x1p-31f; }
float Well512::NextFloat(float low, float high) { return (high - low) * NextFloat() + low; }

Vec2 Well512::NextDirection() {
    float turn = NextFloat();
    double angle = static_cast<double>(turn + turn) * std::numbers::pi;
    // The root spreads the points evenly over the area: a quarter of the draws lie below 0.25,
    // within half the radius.
    float length = std::sqrt(NextFloat());
    return {length * static_cast<float>(std::cos(angle)), length * static_cast<float>(std::sin(angle))};
}

Vec2 Well512::NextDirection(float low, float high) {
    Vec2 direction = NextDirection();
    return direction * NextFloat(low, high);
}

int32_t Well512::MakeSeed() { return NextSeed(static_cast<int32_t>(static_cast<uint32_t>(DateTime::UtcNow().ticks))); }
int32_t Well512::NextSeed(int32_t seed) { return Well512(seed).Next() % INT32_MAX; }

int RandomExtensions::RandomRatio(const std::vector<float>& weights, int32_t seed) {
    double sum = 0;
    for (float weight : weights) sum += static_cast<double>(weight);
    float drawn = static_cast<float>(sum) * Well512(seed).NextFloat();
    float total = 0;
    for (size_t i = 0; i < weights.size(); ++i) {
        // Weights {1, 3} cover [0, 1) and [1, 4), so 2.5 picks index 1. A zero weight covers
        // nothing.
        if (total <= drawn && drawn < total + weights[i]) return static_cast<int>(i);
        total += weights[i];
    }
    return 0;
}
