// Times the frames of a whole client, for the lobby's benchmarks.
#pragma once

#include <ctime>
#include <functional>
#include <vector>

#include "Support/TestPlayer.h"

inline double CpuMilliseconds() {  // Other load on the machine hardly affects it.
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) / 1e6;
}

// Runs frames and returns their times in milliseconds. `input` runs on the player's loop, as part of each frame.
inline std::vector<double> TimeFrames(
    TestWorld& world, TestPlayer& player, int count, const std::function<void()>& input = [] {}) {
    std::vector<double> times;
    for (int frame = 0; frame < count; ++frame) {
        double start = CpuMilliseconds();
        player.Do(input);
        world.Run(1.0 / MainLoop::TargetRate);
        times.push_back(CpuMilliseconds() - start);
    }
    return times;
}
