// Durations in a battle, in game seconds. They count ticks, so all peers agree on them, and follow the battle's speed.
//     MovingTimer = NetTickTimer::CreateFromSeconds(Runner(), 0.4f);      a fixed number of ticks from now on
//     Cooltime.Edit([&](TavrinTimer& t) { t.UpdateOrExpired(Runner()); })  counts up, once a tick at its owner
#pragma once

#include <optional>

#include "Simulation/Runner.h"

// The time scale of a battle; durations below are meant at the default.
constexpr float DefaultSpeed = 1.5f, FastSpeed = 2.5f;

struct NetTickTimer {
    int start = 0, plus = 0;

    static NetTickTimer CreateFromSeconds(const Runner& runner, float seconds);
    static void SetTimeScale(float scale);  // the battle's speed; 0: as if it were the default

    int Target() const { return start + plus; }
    bool IsRunning() const { return Target() > 0; }
    bool Expired(const Runner& runner) const { return runner.Running() && IsRunning() && runner.Tick() >= Target(); }
    bool ExpiredOrNotRunning(const Runner& runner) const {
        return Target() == 0 || !runner.Running() || Expired(runner);
    }
    std::optional<int> RemainingTicks(const Runner& runner) const;
    std::optional<float> RemainingTime(const Runner& runner) const;  // game seconds
    void ChangeTimeScale(const Runner& runner, bool faster);  // keeps a running one in step when the speed changes
    bool operator==(const NetTickTimer&) const = default;
};

struct LocalTickTimer {       // of what exists on one peer only; a change of speed moves its end at once
    int start = 0, plus = 0;  // at time scale 1

    static LocalTickTimer CreateFromSeconds(const Runner& runner, float seconds);
    int Target() const;
    bool IsRunning() const { return Target() > 0; }
    bool Expired(const Runner& runner) const { return runner.Running() && IsRunning() && runner.Tick() >= Target(); }
};

struct TavrinTimer {                         // counts game seconds up to a target
    static constexpr float Interval = 0.1f;  // the target of one that is to end at once

    float Count = 0, TargetCount = 0;

    static TavrinTimer Create(float target) { return {0, target}; }
    bool IsRunning() const { return TargetCount > 0; }
    bool UpdateOrExpired(const Runner& runner);  // once a tick
    bool IsExpired() const { return IsRunning() && Count >= TargetCount; }
    bool IsExpiredOrNotRunning() const { return Count >= TargetCount || !IsRunning(); }
    float GetRemainingTime() const { return TargetCount > Count ? TargetCount - Count : 0; }
};
