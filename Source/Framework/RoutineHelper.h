// Waits that belong to nobody: they outlast their caller and scene changes, and can be replaced or stopped by a key.
//     RoutineHelper::WaitCallEvent("Matching", RealSeconds(30), [] { GiveUp(); });
//     RoutineHelper::Stop("Matching");
// What belongs to a screen or unit waits with its own Scope or coroutine instead.
#pragma once

#include <string>

#include "Engine/Action.h"
#include "Engine/Task.h"

class RoutineHelper {
  public:
    // Waits for the delay, then reports its progress every frame, this one included; the last report is above 1, and
    // the end comes one frame later. With no duration and no delay the end comes before this returns. In RealSeconds it
    // goes on while the game stands still.
    template <class Time>
    static void WaitCallEvent(Time duration, Action<> end, Action<float> progress = {}, Time delay = {}) {
        WaitCallEvent(std::string(), duration, std::move(end), std::move(progress), delay);
    }
    // The same under a key. Whatever ran under it is stopped, and doesn't call its end.
    static void WaitCallEvent(std::string key, GameSeconds duration, Action<> end, Action<float> progress = {},
                              GameSeconds delay = {});
    static void WaitCallEvent(std::string key, RealSeconds duration, Action<> end, Action<float> progress = {},
                              RealSeconds delay = {});

    static void MyStartRoutine(std::string key, Task<> routine);  // the key stays, also after its end, until Stop()
    static void WaitForNextFrame(Action<> end);

    static bool IsStarted(const std::string& key);
    static void Stop(const std::string& key);
    static void AllStop();  // those without a key too
};
