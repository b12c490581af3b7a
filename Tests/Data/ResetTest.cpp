/*
 * Checks when daily, weekly and cooldown periods end, how a record is reset, and how many whole
 * cooldowns have passed. The tests set the shared variable now, which the clock passed to
 * ResetCalculator::Initialize reads at each call, so time moves without another Initialize.
 */
#include <gtest/gtest.h>

#include "Data/ResetCalculator.h"
#include "Engine/MainLoop.h"

namespace {

// A failed parse is reported with EXPECT because ASSERT can't be used in a function that returns a
// value.
DateTime At(const char* text) {
    DateTime moment;
    EXPECT_TRUE(moment.Parse(text)) << text;
    return moment;
}

DateTime now;

// Has what Reset works with: the last reset time, a period and a callback. The default time asks
// the clock when a record is made, so now must be set before.
struct DailyRecord {
    int64_t lastResetTime = ResetCalculator::Now().UnixSeconds();
    int count = 0;
    ResetPeriod Period() const { return ResetPeriod::Daily(); }
    void OnReset() { count = 0; }
};

}  // namespace

TEST(Reset, IsDueWhenItsPeriodIsOver) {
    MainLoop loop;
    ResetCalculator::Initialize([] { return now; });
    constexpr auto day = ResetPeriod{.days = 1};
    constexpr auto monday = ResetPeriod{.weekday = 1};
    constexpr auto hour = ResetPeriod{.cooltime = 3600};
    const struct {
        ResetPeriod period;
        const char *last, *end;
    } cases[] = {
        {day, "2024-02-28 23:59:59", "2024-02-29 00:00:00"},    {day, "2024-02-29 00:00:00", "2024-03-01 00:00:00"},
        {monday, "2024-03-06 12:00:00", "2024-03-11 00:00:00"},  // a Wednesday
        {monday, "2024-03-10 23:00:00", "2024-03-11 00:00:00"},  // a Sunday
        {monday, "2024-03-11 00:00:00", "2024-03-18 00:00:00"}, {hour, "2024-03-10 23:30:00", "2024-03-11 00:30:00"},
    };
    // The end belongs to the next period: just before it the period isn't over, at the end it is.
    // Days and weeks end at midnight, and a cooldown runs from the last reset.
    for (const auto& [period, last, end] : cases) {
        EXPECT_EQ(period.End(At(last)), At(end)) << last;
        now = At(end) - TimeSpan{10'000};
        EXPECT_FALSE(period.IsOver(At(last))) << last;
        now = At(end);
        EXPECT_TRUE(period.IsOver(At(last))) << last;
    }
    // A cooldown of 0 is never over, however long ago the last reset was.
    EXPECT_FALSE(ResetPeriod::Cooltime(0).IsOver(At("2020-01-01 00:00:00")));
}

TEST(Reset, ClearsARecordOnce) {
    MainLoop loop;
    ResetCalculator::Initialize([] { return now; });
    now = At("2024-03-06 10:00:00");
    DailyRecord record{.count = 5};
    EXPECT_FALSE(ResetCalculator::Reset(record));
    now = At("2024-03-09 08:00:00");
    // Several midnights have passed, but one call catches up: it stores the present time, so the
    // next call finds nothing due.
    EXPECT_TRUE(ResetCalculator::Reset(record));
    EXPECT_EQ(record.count, 0);
    EXPECT_EQ(ResetCalculator::LastReset(record), now);
    EXPECT_FALSE(ResetCalculator::Reset(record));
    EXPECT_EQ(ResetCalculator::NextDay(), At("2024-03-10 00:00:00"));
}

TEST(Reset, CountsWholePeriods) {
    MainLoop loop;
    ResetCalculator::Initialize([] { return now; });
    now = At("2024-03-06 10:25:00");
    // 25 minutes are 1500 seconds, which hold two whole periods of 600.
    EXPECT_EQ(ResetCalculator::GetResetCount(At("2024-03-06 10:00:00"), 600), 2);
    // A last reset in the future counts 0, and so does a period of 0. A count too large for an int
    // stops at INT32_MAX.
    EXPECT_EQ(ResetCalculator::GetResetCount(At("2024-03-06 10:30:00"), 600), 0);
    EXPECT_EQ(ResetCalculator::GetResetCount(At("2024-03-06 10:00:00"), 0), 0);
    EXPECT_EQ(ResetCalculator::GetResetCount(DateTime(), 1e-9f), INT32_MAX);
    EXPECT_TRUE(ResetCalculator::CanResetCooltime(now, 0));
    EXPECT_FALSE(ResetCalculator::CanResetCooltime(now, 1e30f));  // beyond the calendar
}
