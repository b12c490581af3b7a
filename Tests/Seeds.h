// Seeds for randomized tests.
#pragma once

#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <vector>

#include "Data/Well512.h"

// The seeds that a suite plays. An environment variable such as STORM_SEEDS=100-199 replaces the usual ones.
inline std::vector<uint32_t> Seeds(const char* variable, std::vector<uint32_t> usual) {
    const char* chosen = std::getenv(variable);
    if (!chosen) return usual;
    uint32_t first = 0, last = 0;
    if (std::sscanf(chosen, "%u-%u", &first, &last) < 2) last = first;
    std::vector<uint32_t> all;
    for (uint32_t seed = first; seed <= last; ++seed) all.push_back(seed);
    return all;
}

// For GameServer::newSeed, so that a run can be repeated with its rewards.
inline auto SeededRolls(int32_t seed) {
    return [seed]() mutable { return seed = Well512::NextSeed(seed); };
}
