// Figures that matter, each as a ratio to what one would use instead, measured by turns in one run.
// Each has a main loop of its own.
//     BENCHMARK_RATIO("reading a record as JSON", 1.2) {
//         return {[] { ours(); }, [] { theirs(); }};
//     }
#pragma once

#include <functional>

struct Contest {
    std::function<void()> ours, theirs;
    // after every run of either, outside the time; for runs that must start from nothing
    std::function<void()> tidy = {};
};

struct Benchmark {
    const char* name;
    double goal;  // how many times longer ours may take
    Contest (*prepare)();

    Benchmark(const char* name, double goal, Contest (*prepare)());
};

#define BENCHMARK_JOIN2(a, b) a##b
#define BENCHMARK_JOIN(a, b) BENCHMARK_JOIN2(a, b)
#define BENCHMARK_RATIO(name, goal)                                                                         \
    static Contest BENCHMARK_JOIN(Prepare, __LINE__)();                                                     \
    static const Benchmark BENCHMARK_JOIN(Ratio, __LINE__)(name, goal, &BENCHMARK_JOIN(Prepare, __LINE__)); \
    static Contest BENCHMARK_JOIN(Prepare, __LINE__)()
