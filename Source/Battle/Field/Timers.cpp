/*
 * Converts game seconds to ticks and back for the tick timers, and accumulates seconds for
 * TavrinTimer. A tick timer is a start tick plus a duration, and a target of 0 means that it is
 * not running; creating one without a running runner gives that state. NetTickTimer applies the
 * battle speed on creation, LocalTickTimer whenever its target is read.
 */
#include "Battle/Field/Timers.h"

#include <algorithm>
#include <cmath>

#include "Battle/World.h"
#include "Engine/Numbers.h"

namespace {

struct BattleSpeed {
    float factor = 1;  // Relative to the default speed.
};

float TimeScale() { return static_cast<float>(Loop().TimeScale()); }
int Ticks(float seconds, float factor) {
    constexpr int Longest = 1 << 24;  // About three days. The seconds may come from the other peer.
    // Rounds up so that a timer does not end early: 62 ticks at FastSpeed, a factor of about 1.67,
    // become 37.2 and then 38.
    return std::clamp(ToWhole<int>(std::ceil(seconds / Runner::TickSeconds() / factor)), -Longest, Longest);
}

}  // namespace

void NetTickTimer::SetTimeScale(float scale) { Service<BattleSpeed>().factor = scale > 0 ? scale / DefaultSpeed : 1; }

NetTickTimer NetTickTimer::CreateFromSeconds(const Runner& runner, float seconds) {
    if (!runner.Running()) return {};
    return {runner.Tick(), Ticks(seconds, Service<BattleSpeed>().factor)};
}

std::optional<int> NetTickTimer::RemainingTicks(const Runner& runner) const {
    if (!runner.Running() || !IsRunning()) return {};
    return std::max(0, Target() - runner.Tick());
}

std::optional<float> NetTickTimer::RemainingTime(const Runner& runner) const {
    auto ticks = RemainingTicks(runner);
    if (!ticks) return {};
    return static_cast<float>(*ticks) * runner.TickSeconds() * Service<BattleSpeed>().factor;
}

void NetTickTimer::ChangeTimeScale(const Runner& runner, bool faster) {
    // A timer that is expired or not running has 0 ticks left and therefore stays unchanged.
    auto left = static_cast<float>(RemainingTicks(runner).value_or(0));
    float ratio = FastSpeed / DefaultSpeed;
    plus += faster ? -ToWhole<int>(left / (ratio + 0.6f)) : ToWhole<int>((ratio - 1) * left);
}

LocalTickTimer LocalTickTimer::CreateFromSeconds(const Runner& runner, float seconds) {
    if (!runner.Running()) return {};
    return {runner.Tick(), Ticks(seconds, 1)};
}

int LocalTickTimer::Target() const {
    float scale = TimeScale();
    // With `plus` at 60, the timer ends 40 ticks after its start at scale 1.5, and 24 ticks after
    // it at 2.5.
    return scale > 0 ? start + ToWhole<int>(static_cast<float>(plus) / scale) : 0;  // It never expires while paused.
}

bool TavrinTimer::UpdateOrExpired(const Runner& runner) {
    if (!IsRunning()) return false;
    // The count keeps growing past the target, so later calls also return true until the timer is
    // replaced.
    Count += NetworkRunnerExtensions::DeltaTime(runner);
    return Count >= TargetCount;
}
