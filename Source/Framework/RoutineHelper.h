// Global timed callbacks. They outlive their caller and scene changes, and can be replaced or stopped by key.
//     RoutineHelper::WaitCallEvent("Matching", RealSeconds(30), [] { GiveUp(); });
//     RoutineHelper::Stop("Matching");
// A wait that belongs to a screen or unit should use that object's Scope or a member coroutine instead.
#pragma once

#include <string>

#include "Engine/Action.h"
#include "Engine/Task.h"

class RoutineHelper {
  public:
    // Waits for `delay`, then calls `progress` every frame, starting with the current one. The last value is above 1
    // and `end` follows a frame later. With no duration and no delay, `end` is called before this returns. With
    // RealSeconds it keeps running while the game is paused.
    template <class Time>
    static void WaitCallEvent(Time duration, Action<> end, Action<float> progress = {}, Time delay = {}) {
        WaitCallEvent(std::string(), duration, std::move(end), std::move(progress), delay);
    }
    // The same with a key. An earlier wait with that key is stopped without calling its `end`.
    static void WaitCallEvent(std::string key, GameSeconds duration, Action<> end, Action<float> progress = {},
                              GameSeconds delay = {});
    static void WaitCallEvent(std::string key, RealSeconds duration, Action<> end, Action<float> progress = {},
                              RealSeconds delay = {});

    static void MyStartRoutine(std::string key, Task<> routine);  // The key stays in use until Stop().
    static void WaitForNextFrame(Action<> end);

    static bool IsStarted(const std::string& key);
    static void Stop(const std::string& key);
    static void AllStop();  // Includes the waits without a key.
};
