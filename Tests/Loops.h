// Main loops for tests: further ones beside the current one, and waiting for what happens over real sockets.
#pragma once

#include <functional>
#include <memory>
#include <stdexcept>

#include "Engine/MainLoop.h"

inline std::unique_ptr<MainLoop> NewLoop() {  // Doesn't become the current one; see UseLoop.
    UseLoop none(nullptr);
    return std::make_unique<MainLoop>();
}

inline bool StepUntil(const std::function<bool()>& test, RealSeconds frame = RealMs(1)) {
    for (int i = 0; i < 20'000 && !test(); ++i) Loop().Step(frame);
    return test();
}

template <class T>
T Wait(Task<T> task) {
    if (!StepUntil([&] { return task.Finished(); })) throw std::runtime_error("the task doesn't finish");
    T result{};
    Start([&]() -> Task<> { result = co_await std::move(task); }).Detach();
    return result;
}
