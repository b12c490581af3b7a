/*
 * Tests the game clock, the texts for durations and dates, and the countdown timer, with the
 * loop's clock set to a fixed moment. TimeHelper follows that clock until a login supplies the
 * server's time. The timer tests collect callback results in one trace string, in which refresh
 * adds the remaining seconds and complete adds a word, so both the calls and their order are
 * compared at once. Time advances through Pass(), and setting the clock directly moves it without
 * a timer tick.
 */
#include <fmt/format.h>
#include <gtest/gtest.h>

#include "Engine/MainLoop.h"
#include "Framework/DateTimeExtensions.h"
#include "Framework/TimeHelper.h"
#include "Framework/TimerInstance.h"
#include "TextTables.h"

namespace {

// Builds a time in China's zone. The date has to exist, since the result is dereferenced
// unchecked.
DateTime At(int year, int month, int day, int hour = 0, int minute = 0, int second = 0) {
    return *DateTime::Of(year, month, day, hour, minute, second, DateTime::Kind::China);
}

struct TimeTest : testing::Test {
    MainLoop loop;
    std::string trace;
    TimerInstance timer;
    Action<> refresh = [this] { trace += fmt::format("{} ", timer.RemainTime().TotalSeconds()); };
    Action<> complete = [this] { trace += "done "; };

    TimeTest() {
        // The formatted texts take their units from the text table, so it must be filled before a
        // test formats a duration.
        SetTexts({{"days", "天"}, {"hours", "小时"}, {"minutes", "分"}, {"seconds", "秒"}});
        loop.SetUtcMicroseconds(At(2024, 5, 15, 10).UnixMs() * 1000);  // a Wednesday
    }
    void Pass(double seconds) { loop.Step(RealSeconds(seconds)); }
    // Empties the trace as well, so each expectation covers just what happened since the last one.
    std::string TakeTrace() { return std::exchange(trace, {}); }
};

TEST_F(TimeTest, FollowsTheServerOnceLoggedIn) {
    // A sync before Initialize() is ignored, and the time still comes from the device.
    TimeHelper::SyncServer(At(2030, 1, 1));
    EXPECT_EQ(TimeHelper::CurrentTime(), At(2024, 5, 15, 10)) << "nobody has logged in";
    TimeHelper::Initialize(At(2024, 5, 15, 12).ToUtc());
    Pass(10);
    // After login the device's clock no longer counts: setting it to 1970 leaves the server's
    // 12:00 plus the 10 seconds passed.
    loop.SetUtcMicroseconds(0);
    EXPECT_EQ(TimeHelper::CurrentTime(), At(2024, 5, 15, 12, 0, 10));
    EXPECT_EQ(TimeHelper::CurrentTime().kind, DateTime::Kind::China);
    TimeHelper::SyncServer(At(2024, 5, 15, 13));
    EXPECT_EQ(TimeHelper::ClientTimestamp(), At(2024, 5, 15, 13).UnixSeconds());
    EXPECT_EQ(TimeHelper::ConvertLongToDateTime(TimeHelper::ClientTimestamp()), At(2024, 5, 15, 13));
}

TEST_F(TimeTest, DetectsTheCurrentDayAndWeek) {
    EXPECT_TRUE(TimeHelper::IsToDay(At(2024, 5, 15)));
    EXPECT_FALSE(TimeHelper::IsToDay(At(2024, 5, 14, 23, 59, 59)));
    // Weeks begin on Monday, so Sunday the 19th closes the week of the 13th, and Sunday the 12th
    // belongs to the one before.
    EXPECT_TRUE(TimeHelper::IsToWeek(At(2024, 5, 19, 23)));  // Sunday
    EXPECT_FALSE(TimeHelper::IsToWeek(At(2024, 5, 12, 23)));
    EXPECT_EQ(TimeHelper::GetWeekFirstDay(At(2024, 5, 19, 23)), At(2024, 5, 13));
    EXPECT_EQ(TimeHelper::GetWeekFirstDay(At(2024, 5, 13, 1)), At(2024, 5, 13));
    constexpr int64_t monday = 1715529600;  // 2024-05-13 00:00 in China
    // Half an hour on each side of midnight in China. In UTC both moments fall on Sunday the 12th,
    // so a comparison in UTC would wrongly find one week.
    EXPECT_FALSE(TimeHelper::IsSameWeek(monday - 1800, monday + 1800));
    EXPECT_TRUE(TimeHelper::IsSameWeek(monday, monday + 7 * 86400 - 1));
}

TEST_F(TimeTest, FormatsDurations) {
    auto span = [](int hours, int minutes, int seconds) {
        return TimeSpan::Seconds(hours * 3600 + minutes * 60 + seconds);
    };
    EXPECT_EQ(TimeHelper::ToLocalText(span(25, 3, 4), true, false), "25小时 03分 04秒");
    EXPECT_EQ(TimeHelper::ToLocalText(span(5, 3, 4), true, true), "05小时 03分 04秒");
    // With the last flag, a span of a day or more is split into days and loses its seconds; the 5
    // hours above keep the padded form with seconds. Without the first flag just the two largest
    // units remain.
    EXPECT_EQ(TimeHelper::ToLocalText(span(25, 3, 4), true, true), "1天 1小时 3分 ");
    EXPECT_EQ(TimeHelper::ToLocalText(span(26, 3, 4), false, true), "1天 2小时");
    EXPECT_EQ(TimeHelper::ToLocalText(span(26, 3, 4)), "26小时 3分");
    EXPECT_EQ(TimeHelper::ToLocalText(span(0, 59, 7)), "59分 7秒");
    EXPECT_EQ(TimeHelper::ToLocalTextFull(span(26, 3, 4)), "1天 02:03:04");
    EXPECT_EQ(TimeHelper::ToSingleLocalText(span(2, 3, 4)), "2小时 ");
    EXPECT_EQ(TimeHelper::ToSingleLocalText({}), "");
    // 3723 seconds are 1:02:03. The format has no hours, and the minutes don't absorb them.
    EXPECT_EQ(TimeHelper::GetRemainTimeText(3723, "mm\\:ss"), "02:03");
    EXPECT_EQ(TimeHelper::ToHoursAndMinutes(90061), "25时1分");
    // Seconds are cut off, not rounded: 86399 is 23:59:59 and gives 23时59分. Units that are zero
    // are left out after a full day, but less than a minute still gives 0分.
    for (auto [seconds, text] : {std::pair(59, "0分"), {86400, "1天"}, {86399, "23时59分"}, {90061, "1天1时1分"}}) {
        EXPECT_EQ(TimeHelper::GetLimitTimeString(seconds), text);
    }
}

TEST_F(TimeTest, ComputesCalendarValues) {
    using namespace DateTimeExtensions;
    loop.SetUtcMicroseconds(At(2024, 5, 15, 20).UnixMs() * 1000);  // The same day in nearly all time zones.
    // Days are used below a month, months below a year. 15 July to 15 May is exactly 10 months,
    // characters after the eighth are ignored, and a date that doesn't exist gives an empty text.
    for (auto [birthday, age] : {std::pair("20240515", "0天"),
                                 {"20240501", "14天"},
                                 {"20240420", "25天"},
                                 {"20230715", "10个月"},
                                 {"20200314", "4岁2个月"},
                                 {"20000101x", "24岁"},
                                 {"20240230", ""},
                                 {"2024", ""}}) {
        EXPECT_EQ(GetAge(birthday), age) << birthday;
    }
    // The 15th is the third Wednesday of the month, after the 1st and the 8th.
    EXPECT_EQ(WeekDayInstanceOfMonth(At(2024, 5, 15)), 3);
    EXPECT_EQ(DaysOfMonth(2024, 2).size(), 29u);
    EXPECT_EQ(GetDayOfWeek("2024-05-15", "yyyy-MM-dd"), "周三");
    EXPECT_EQ(ToDateTimeFormat("2024-05-15", "yyyy-MM-dd", "M/d"), "5/15");
    EXPECT_EQ(ToDateTimeFormat("soon", "yyyy-MM-dd", "M/d"), "");
    // Ranges that merely touch at one moment don't overlap.
    EXPECT_FALSE(CheckTimeOverlap(At(2024, 1, 1), At(2024, 1, 2), At(2024, 1, 2), At(2024, 1, 3)));
}

TEST_F(TimeTest, CountsDownAndCompletesOnce) {
    timer.Start(At(2024, 5, 15, 10, 0, 2), refresh, complete);
    EXPECT_EQ(TakeTrace(), "0 2 ") << "Start() first reports zero, then the remaining time";
    EXPECT_TRUE(timer.IsRunning());
    EXPECT_EQ(timer.Progress(), 1);
    Pass(0);
    Pass(1);
    EXPECT_EQ(TakeTrace(), "2 1 ");
    // Progress is the share that remains: 1 of 2 seconds.
    EXPECT_EQ(timer.Progress(), 0.5f);
    Pass(1);
    // Another tick after the end must not report or complete again.
    Pass(5);
    EXPECT_EQ(TakeTrace(), "0 done ");
    EXPECT_FALSE(timer.IsRunning());
}

TEST_F(TimeTest, TimerIgnoresPastEndsAndRestartsCleanly) {
    // An end that is already past gives the initial zero and neither a countdown nor a completion.
    timer.Start(At(2024, 5, 15, 9), refresh, complete);
    Pass(2);
    EXPECT_EQ(TakeTrace(), "0 ");
    // Starting with just a time span keeps the callbacks of the previous start. The trace shows
    // one tick, 89, so the 50-second countdown has been replaced.
    timer.Start(TimeSpan::Seconds(50));
    timer.Start(TimeSpan::Seconds(90));
    Pass(1);
    EXPECT_EQ(TakeTrace(), "0 50 0 90 89 ");
    timer.Stop();
    Pass(100);
    // Stop() reports zero once, and nothing follows.
    EXPECT_EQ(TakeTrace(), "0 ");

    Action<> again = [&] { timer.Start(TimeSpan::Seconds(5)); };
    // An end equal to the current time isn't past yet, so it completes on the next tick. The
    // callback restarts the timer from within its own completion, and that new countdown must
    // survive.
    timer.Start(ResetCalculator::Now(), nullptr, again);
    Pass(0);
    EXPECT_EQ(timer.RemainTime(), TimeSpan::Seconds(5)) << "its end may start it again";
}

TEST_F(TimeTest, RedrawBetweenTheEndAndTheNextTickDoesNotLoseTheEnd) {
    const DateTime end = At(2024, 5, 15, 10, 0, 2);
    timer.Start(end, refresh, complete);
    // The end passes without a tick, so the completion is still owed.
    loop.SetUtcMicroseconds(At(2024, 5, 15, 10, 0, 3).UnixMs() * 1000);
    TakeTrace();
    // A repeated start with the same end would normally count as past. It gets a tiny remainder
    // instead, which keeps the timer running until the next tick completes it; the second
    // repetition shows that this holds more than once.
    timer.Start(end, refresh, complete);
    timer.Start(end, refresh, complete);
    Pass(5);
    EXPECT_EQ(TakeTrace(), "0 1e-07 0 1e-07 0 done ");
}

TEST_F(TimeTest, TimerFormatsItsTimeAndCanStopOnStart) {
    TimerInstance timer;
    timer.Start(TimeSpan::Seconds(3723));
    EXPECT_EQ(timer.ToString(), "02:03");
    EXPECT_EQ(timer.ToStringFormat(R"(hh\:mm\:ss)"), "01:02:03");

    // Stops the timer from inside Start(), which must not go on to leave it running.
    timer.started = [&] { timer.Stop(); };
    timer.Start(TimeSpan::Seconds(60));
    loop.Step(RealMs(25));
    EXPECT_FALSE(timer.IsRunning());
}

TEST_F(TimeTest, TimerResetsItsRecordWhenDue) {
    // What the timer needs from a record: the time of its last reset, its period and a function
    // that resets it.
    struct Shop {
        int64_t lastResetTime;
        int bought = 3;
        ResetPeriod Period() const { return ResetPeriod::Daily(); }
        void OnReset() { bought = 0; }
    } shop{At(2024, 5, 14, 9).UnixSeconds()};
    auto find = [&] { return &shop; };
    // The last reset was yesterday at 9:00, so Start() resets the record and completes at once,
    // without a refresh.
    timer.Start(find, refresh, complete);
    EXPECT_EQ(TakeTrace(), "done ") << "it was due";
    EXPECT_EQ(shop.bought, 0);

    shop.bought = 3;
    timer.Start(find, refresh, complete);
    // Not due again, so the first start has stored the new reset time. The next daily reset is at
    // midnight.
    EXPECT_EQ(timer.EndTime(), At(2024, 5, 16));
    // From 10:00, 14 hours lead exactly to midnight, when the record is reset without another
    // Start().
    Pass(14 * 3600);
    Pass(1);
    EXPECT_EQ(shop.bought, 0);
    EXPECT_TRUE(TakeTrace().ends_with("0 done "));
}

}  // namespace
