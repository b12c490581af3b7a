// The seeds of a randomized test suite. An environment variable such as STORM_SEEDS=100-199 replaces the usual ones.
#pragma once

#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <vector>

inline std::vector<uint32_t> Seeds(const char* variable, std::vector<uint32_t> usual) {
    const char* chosen = std::getenv(variable);
    if (!chosen) return usual;
    uint32_t first = 0, last = 0;
    if (std::sscanf(chosen, "%u-%u", &first, &last) < 2) last = first;
    std::vector<uint32_t> all;
    for (uint32_t seed = first; seed <= last; ++seed) all.push_back(seed);
    return all;
}
