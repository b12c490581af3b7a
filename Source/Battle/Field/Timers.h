// Battle timers in game seconds. They count ticks, so all peers agree on them, and they follow the battle speed.
//     MovingTimer = NetTickTimer::CreateFromSeconds(Runner(), 0.4f);        // expires at a fixed tick
//     Cooltime.Edit([&](TavrinTimer& t) { t.UpdateOrExpired(Runner()); });  // the owner advances it every tick
#pragma once

#include <optional>

#include "Simulation/Runner.h"

// The time scales of a battle. Durations are authored for the default speed.
constexpr float DefaultSpeed = 1.5f, FastSpeed = 2.5f;

struct NetTickTimer {
    int start = 0, plus = 0;

    static NetTickTimer CreateFromSeconds(const Runner& runner, float seconds);
    static void SetTimeScale(float scale);  // Sets the battle speed; 0 means the default.

    int Target() const { return start + plus; }
    bool IsRunning() const { return Target() > 0; }
    bool Expired(const Runner& runner) const { return runner.Running() && IsRunning() && runner.Tick() >= Target(); }
    bool ExpiredOrNotRunning(const Runner& runner) const {
        return Target() == 0 || !runner.Running() || Expired(runner);
    }
    std::optional<int> RemainingTicks(const Runner& runner) const;
    std::optional<float> RemainingTime(const Runner& runner) const;  // Game seconds.
    void ChangeTimeScale(const Runner& runner, bool faster);         // Rescales a running timer after a speed change.
    bool operator==(const NetTickTimer&) const = default;
};

struct LocalTickTimer {       // For objects that are not replicated. A speed change moves its end immediately.
    int start = 0, plus = 0;  // In ticks at time scale 1.

    static LocalTickTimer CreateFromSeconds(const Runner& runner, float seconds);
    int Target() const;
    bool IsRunning() const { return Target() > 0; }
    bool Expired(const Runner& runner) const { return runner.Running() && IsRunning() && runner.Tick() >= Target(); }
};

struct TavrinTimer {                         // Accumulates game seconds up to a target.
    static constexpr float Interval = 0.1f;  // The target of a timer that should expire right away.

    float Count = 0, TargetCount = 0;

    static TavrinTimer Create(float target) { return {0, target}; }
    bool IsRunning() const { return TargetCount > 0; }
    bool UpdateOrExpired(const Runner& runner);  // Call it once per tick.
    bool IsExpired() const { return IsRunning() && Count >= TargetCount; }
    bool IsExpiredOrNotRunning() const { return Count >= TargetCount || !IsRunning(); }
    float GetRemainingTime() const { return TargetCount > Count ? TargetCount - Count : 0; }
};
