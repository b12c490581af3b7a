/*
 * Runs the controllers of the current match and converts between game seconds and ticks. The
 * constructor registers the match and hooks it to the main loop, Add takes in controllers as they
 * are first requested, Pump calls their frame hooks, and OnEnd takes everything down.
 */
#include "Battle/World.h"

#include <cmath>
#include <limits>
#include <ranges>

#include "Engine/Log.h"
#include "Engine/Numbers.h"

namespace {
struct Match {
    BattleWorld* current = nullptr;
    BattleScreens* screens = nullptr;
};
}  // namespace

BattleScreens& BattleScreens::None() {
    static BattleScreens none;
    return none;
}

BattleScreens*& BattleScreens::OfClient() { return Service<Match>().screens; }

BattleWorld* BattleWorld::Current() { return HasLoop() ? Service<Match>().current : nullptr; }

BattleWorld::BattleWorld(::Runner& runner, BattleScreens* screens)
    : runner(runner), screens(screens ? *screens : BattleScreens::None()) {
    if (Current()) throw std::logic_error("a match is already running");
    Service<Match>().current = this;
    update = Loop().On(Phase::Update, [this] { Pump(&Controllers::Controller::OnUpdate); });
    late = Loop().On(Phase::Late, [this] { Pump(&Controllers::Controller::OnLateUpdate); });
}

// All controllers are released before the first is destroyed, so OnRelease can still look up the
// others and the match. It must not create a controller, as that would change entries during the
// loop. Each place is cleared before its controller is destroyed, so no lookup finds a dead one.
void BattleWorld::OnEnd() {
    updated.clear();
    for (const Entry& entry : std::views::reverse(entries)) {
        Log::Guard("releasing a controller", [&] { entry.controller->OnRelease(); });
    }
    for (; !entries.empty(); entries.pop_back()) *entries.back().place = nullptr;
    Service<Match>().current = nullptr;
}

void BattleWorld::Add(Own<Controllers::Controller> made, Controllers::Controller*& place) {
    Controllers::Controller& controller = *made;
    // Set before OnCreate, so that a lookup from inside it finds this controller instead of making
    // a second one.
    place = &controller;
    entries.push_back({std::move(made), &place});
    if (controller.CanUpdate()) updated.push_back(&controller);
    controller.OnCreate();
}

void BattleWorld::Pump(void (Controllers::Controller::*hook)()) {
    // Goes by index because a hook may create controllers and so grow the list; new ones still run
    // in this pass.
    for (size_t i = 0; i < updated.size(); ++i) (updated[i]->*hook)();
}

namespace NetworkRunnerExtensions {

float DeltaTime(const Runner& runner) { return runner.TickSeconds() * static_cast<float>(Loop().TimeScale()); }

int GetTick(const Runner& runner, float seconds) {
    // At 30 ticks per second and a time scale of 1.5, 2 game seconds are 30 / 1.5 * 2 = 40 ticks.
    float ticks = static_cast<float>(runner.TickRate) / static_cast<float>(Loop().TimeScale()) * seconds;
    return std::isinf(ticks) ? std::numeric_limits<int>::min() : ToWhole<int>(ticks);  // Infinite while paused.
}

bool IsTickInterval(const Runner& runner, float seconds, float offsetSec, int tickOffset) {
    int period = GetTick(runner, seconds);
    if (period == 0) return false;
    int64_t shift = int64_t{tickOffset} + GetTick(runner, offsetSec);
    // With a period of 40 and a shift of 10 this holds at ticks 10, 50 and 90; a shift of 50 gives
    // the same ticks.
    return runner.Tick() % period == shift % period;
}

}  // namespace NetworkRunnerExtensions

TickTimer NetTimer::CreateFromSeconds(const Runner& runner, float seconds) {
    auto scale = static_cast<float>(Loop().TimeScale());
    // A timer created during a pause must still expire.
    return TickTimer::After(runner, scale > 0 ? seconds / scale : seconds);
}

std::optional<float> TickTimerExtensions::RemainingSecond(const TickTimer& timer, const Runner& runner) {
    auto ticks = timer.Remaining(runner);
    if (!ticks) return std::nullopt;
    return static_cast<float>(*ticks) * NetworkRunnerExtensions::DeltaTime(runner);
}
