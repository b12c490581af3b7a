// Ratio benchmarks. Each one times our code against the obvious alternative, alternating between the two in one run,
// and gets a fresh main loop.
//     BENCHMARK_RATIO("reading a record as JSON", 1.2) {
//         return {[] { ours(); }, [] { theirs(); }};
//     }
#pragma once

#include <functional>

struct Comparison {
    std::function<void()> ours, theirs;
    // Runs untimed after every run of either side, for benchmarks that must start from a clean state.
    std::function<void()> cleanUp = {};
};

struct Benchmark {
    const char* name;
    double goal;  // The highest acceptable ratio of our time to the baseline's.
    Comparison (*prepare)();

    Benchmark(const char* name, double goal, Comparison (*prepare)());
};

#define BENCHMARK_JOIN2(a, b) a##b
#define BENCHMARK_JOIN(a, b) BENCHMARK_JOIN2(a, b)
#define BENCHMARK_RATIO(name, goal)                                                                         \
    static Comparison BENCHMARK_JOIN(Prepare, __LINE__)();                                                  \
    static const Benchmark BENCHMARK_JOIN(Ratio, __LINE__)(name, goal, &BENCHMARK_JOIN(Prepare, __LINE__)); \
    static Comparison BENCHMARK_JOIN(Prepare, __LINE__)()
