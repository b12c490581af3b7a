/*
 * Answers when a timed reset is due, on one shared clock that can be replaced. Now() shifts the
 * clock's time to China and adds both offsets, and the checks compare it with an end derived from
 * the last reset. The Try functions also move the last reset to now when it is due.
 */
#include "Data/ResetCalculator.h"

#include <algorithm>
#include <cmath>

#include "Engine/MainLoop.h"
#include "Engine/Numbers.h"

namespace {

DateTime AddSeconds(DateTime moment, float seconds) {  // Rounds to whole milliseconds.
    constexpr double allYears = 4e14;
    double milliseconds = std::clamp(std::round(static_cast<double>(seconds) * 1000), -allYears, allYears);
    return moment + TimeSpan{ToWhole<int64_t>(milliseconds) * (TimeSpan::PerSecond / 1000)};
}

}  // namespace

void ResetCalculator::Initialize(std::function<DateTime()> getNow, float timeOffset) {
    Clock& clock = Service<Clock>();
    clock.getNow = std::move(getNow);
    clock.timeOffset = timeOffset;
}
float& ResetCalculator::AddTimeOffset() { return Service<Clock>().addTimeOffset; }
// The new clock starts with an added offset of 0, so a developer's offset doesn't apply inside the
// scope. Nested scopes must end in reverse order, since each puts back the clock it found.
ResetCalculator::ClockScope::ClockScope(std::function<DateTime()> getNow, float timeOffset)
    : before(std::exchange(Service<Clock>(), {std::move(getNow), timeOffset})) {}
ResetCalculator::ClockScope::~ClockScope() { Service<Clock>() = std::move(before); }

DateTime ResetCalculator::Now() {
    const Clock& clock = Service<Clock>();
    DateTime now = clock.getNow ? clock.getNow() : DateTime::UtcNow();
    return AddSeconds(now.ToChina(), clock.timeOffset + clock.addTimeOffset);
}
DateTime ResetCalculator::NextDay() { return Now().AddDays(1).Midnight(); }
TimeSpan ResetCalculator::GetRemainThisDay() { return NextDay() - Now(); }

bool ResetCalculator::CanDailyReset(DateTime lastReset, int days) {
    return Now() >= lastReset.AddDays(days).Midnight();
}
bool ResetCalculator::CanResetCooltime(DateTime lastReset, float cooltime) {
    return Now() >= GetEndDate(lastReset, cooltime);
}
DateTime ResetCalculator::GetEndDate(DateTime lastReset, float cooltime) { return AddSeconds(lastReset, cooltime); }

static bool RestartIf(bool due, DateTime& lastReset) {
    if (due) lastReset = ResetCalculator::Now();
    return due;
}
bool ResetCalculator::TryDailyReset(DateTime& lastReset) { return RestartIf(CanDailyReset(lastReset), lastReset); }
bool ResetCalculator::TryCooltimeReset(DateTime& lastReset, float cooltime) {
    return RestartIf(CanResetCooltime(lastReset, cooltime), lastReset);
}

int ResetCalculator::GetResetCount(DateTime lastReset, float cooltime) {
    return cooltime > 0 ? ToWhole<int>((Now() - lastReset).TotalSeconds() / static_cast<double>(cooltime)) : 0;
}

// A weekday outranks days, and days outrank a cooltime. The weekday sum gives 1 to 7 days: from
// Wednesday (3) to Monday (1) it is (1 - 3 + 6) % 7 + 1 = 5, and from a Monday to the next it is
// 7.
DateTime ResetPeriod::End(DateTime lastReset) const {
    if (weekday >= 0) return lastReset.AddDays((weekday - lastReset.DayOfWeek() + 6) % 7 + 1).Midnight();
    if (days > 0) return lastReset.AddDays(days).Midnight();
    return ResetCalculator::GetEndDate(lastReset, cooltime);
}

// Without this test a period with nothing set would end at the last reset itself and be over at
// once.
bool ResetPeriod::IsOver(DateTime lastReset) const {
    bool ends = weekday >= 0 || days > 0 || cooltime > 0;
    return ends && ResetCalculator::Now() >= End(lastReset);
}
