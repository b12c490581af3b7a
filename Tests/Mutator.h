// Mutates messages as an attacker might, for fuzz tests. The same seed gives the same mutations.
#pragma once

#include <gtest/gtest.h>

#include <chrono>
#include <random>
#include <string>
#include <vector>

#include "Engine/Log.h"

struct Mutator {
    std::mt19937 random{7};

    size_t Below(size_t bound) { return std::uniform_int_distribution<size_t>(0, bound - 1)(random); }

    std::string Mutate(std::string message, const std::vector<std::string>& corpus) {
        for (size_t edits = Below(4); edits > 0 && !message.empty(); --edits) {
            size_t at = Below(message.size()), size = Below(std::min<size_t>(message.size() - at, 12) + 1);
            switch (Below(5)) {
                case 0: message[at] = static_cast<char>(Below(256)); break;
                case 1: message[at] ^= static_cast<char>(1 << Below(8)); break;
                case 2: message.erase(at, size); break;
                case 3: message.insert(Below(message.size()), message.substr(at, size)); break;
                default: {
                    const std::string& other = corpus[Below(corpus.size())];
                    message = message.substr(0, at) + other.substr(Below(other.size()));
                }
            }
        }
        return message;
    }
};

struct QuietConsole {  // silences the log while errors are expected
    QuietConsole() { Log::SetConsole(LogLevel{static_cast<int>(LogLevel::Error) + 1}); }
    ~QuietConsole() { Log::SetConsole(LogLevel::Info); }
};

// Runs one round per seed: one seed, or as many as fit into FUZZ_SECONDS. FUZZ_SEED is the first seed.
template <class F>
void PlaySeeds(F&& round) {
    const char* seconds = std::getenv("FUZZ_SECONDS");
    auto end = std::chrono::steady_clock::now() + std::chrono::seconds(seconds ? std::atoi(seconds) : 0);
    const char* first = std::getenv("FUZZ_SEED");
    uint32_t seed = first ? static_cast<uint32_t>(std::atoi(first)) : 7;
    do {
        SCOPED_TRACE(testing::Message() << "seed " << seed);
        Mutator mutator;
        mutator.random.seed(seed++);
        round(mutator);
    } while (!testing::Test::HasFailure() && std::chrono::steady_clock::now() < end);
}
