// benchmarks [WORD]   Runs all benchmarks, or those whose name contains WORD.
#include "Benchmark.h"

#include <fmt/format.h>

#include <algorithm>
#include <chrono>
#include <string_view>
#include <vector>

#include "Engine/MainLoop.h"

// A static inside the function is made on first use, so benchmarks can register during static
// initialization, whatever the order of their files.
static std::vector<const Benchmark*>& All() {
    static std::vector<const Benchmark*> all;
    return all;
}

Benchmark::Benchmark(const char* name, double goal, Comparison (*prepare)())
    : name(name), goal(goal), prepare(prepare) {
    All().push_back(this);
}

// Returns the mean seconds of one run. Without cleanUp, the runs are timed in one stretch and the
// clock is read only twice; with it, each run is timed alone and cleanUp falls between the
// stretches.
static double SecondsOf(const std::function<void()>& run, int times, const std::function<void()>& cleanUp) {
    using Clock = std::chrono::steady_clock;
    Clock::duration spent{};
    for (int left = times; left > 0;) {
        int atOnce = cleanUp ? 1 : times;
        auto start = Clock::now();
        for (int i = 0; i < atOnce; ++i) run();
        spent += Clock::now() - start;
        left -= atOnce;
        if (cleanUp) cleanUp();
    }
    return std::chrono::duration<double>(spent).count() / times;
}

int main(int count, char** words) {
    fmt::print("{:<60}{:>12}{:>12}{:>8}{:>8}\n", "", "ours", "theirs", "ratio", "goal");
    for (const Benchmark* benchmark : All()) {
        if (count > 1 && !std::string_view(benchmark->name).contains(words[1])) continue;
        // Declared before the comparison, so that the closures are destroyed while the loop still
        // exists.
        MainLoop loop;
        Comparison comparison = benchmark->prepare();
        // A warm-up whose time is dropped.
        SecondsOf(comparison.ours, 3, comparison.cleanUp);
        // Enough runs for the baseline to fill about 20 ms: at 2 ms each that is 10, while 50 ms
        // gives 0.4, cut to 0 and raised to 1.
        int times = std::max(1, static_cast<int>(0.02 / SecondsOf(comparison.theirs, 3, comparison.cleanUp)));
        std::vector<double> ours, theirs, ratios;
        for (int round = 0; round < 41; ++round) {
            ours.push_back(SecondsOf(comparison.ours, times, comparison.cleanUp));
            theirs.push_back(SecondsOf(comparison.theirs, times, comparison.cleanUp));
            ratios.push_back(ours.back() / theirs.back());
        }
        auto median = [](std::vector<double>& values) {
            // Reorders the values only until the middle one, index 20 of 41, is in place.
            std::ranges::nth_element(values, values.begin() + static_cast<ptrdiff_t>(values.size() / 2));
            return values[values.size() / 2];
        };
        fmt::print("{:<60}{:>9.1f} us{:>9.1f} us{:>8.2f}{:>8.1f}\n", benchmark->name, median(ours) * 1e6,
                   median(theirs) * 1e6, median(ratios), benchmark->goal);
    }
}
