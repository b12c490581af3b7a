// The main loop of the headless programs, `server` and `relay`.
#pragma once

#include <chrono>
#include <csignal>
#include <thread>
#include <utility>

#include "Engine/Files.h"
#include "Engine/MainLoop.h"

// Steps the loop in real time. On SIGTERM or SIGINT it finishes the frame and returns, so that destructors can save.
inline void RunUntilSignalled(MainLoop& loop) {
    RaiseFileLimit();
    static volatile std::sig_atomic_t signalled = 0;
    for (int signal : {SIGTERM, SIGINT}) std::signal(signal, [](int) { signalled = 1; });
    for (auto last = std::chrono::steady_clock::now(); !signalled;) {
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
        auto now = std::chrono::steady_clock::now();
        loop.Step(RealSeconds(std::chrono::duration<double>(now - std::exchange(last, now)).count()));
    }
}
