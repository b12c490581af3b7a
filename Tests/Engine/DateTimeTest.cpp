/*
 * Checks calendar arithmetic, time zones, parsing and the JSON form of DateTime by comparing texts
 * and moments. The tests of zones set the clock of the main loop to a fixed moment and switch the
 * local zone with TimeZone objects, so they don't depend on the machine.
 */
#include <gtest/gtest.h>

#include <cstdlib>
#include <ctime>

#include "Engine/DateTime.h"
#include "Engine/Json.h"
#include "Engine/MainLoop.h"
#include "TimeZone.h"

struct Occasion {
    DateTime start;
};

namespace {

// Reports a text that can't be parsed as a failure of the calling test and then returns what Parse
// left in the moment.
DateTime At(std::string_view text) {
    DateTime moment;
    EXPECT_TRUE(moment.Parse(text)) << text;
    return moment;
}

}  // namespace

TEST(DateTime, ComputesCalendarFields) {
    DateTime leap = *DateTime::Of(2024, 2, 29, 13, 30);
    EXPECT_EQ(leap.DayOfWeek(), 4);
    EXPECT_EQ(At("2024-03-03").DayOfWeek(), 0);
    EXPECT_EQ(leap.AddDays(1), At("2024-03-01 13:30:00"));
    // The day is cut to the length of the target month: February 29 becomes the 28th in 2025,
    // while November has a 29th.
    EXPECT_EQ(leap.AddMonths(12), At("2025-02-28 13:30:00"));
    EXPECT_EQ(leap.AddMonths(-3), At("2023-11-29 13:30:00"));
    EXPECT_EQ(leap.Midnight(), At("2024-02-29"));
    // A century is a leap year only if 400 divides it.
    EXPECT_EQ(DateTime::DaysInMonth(1900, 2), 28);
    EXPECT_FALSE(DateTime::Of(2023, 2, 29));
    EXPECT_FALSE(DateTime::Of(2023, 1, 1, 24));
    EXPECT_EQ(DateTime().Text("yyyy-MM-dd"), "0001-01-01");
    // Moments beyond either end of the range are held at that end instead of wrapping.
    EXPECT_EQ(DateTime::FromUnixMs(INT64_MAX).Text(), "9999-12-31T23:59:59.999Z");
    EXPECT_EQ(DateTime() - TimeSpan::Days(3), DateTime());
}

TEST(DateTime, ConvertsBetweenTimeZones) {
    MainLoop loop;
    loop.SetUtcMicroseconds(1'709'213'400'123'456);  // 2024-02-29 13:30 UTC
    {
        // In this notation the sign is reversed: CST-8 lies eight hours east of UTC. The block
        // ends this zone before the next one is set.
        TimeZone china("CST-8");
        EXPECT_EQ(DateTime::Now().Text(), "2024-02-29T21:30:00.123456+08:00");
        EXPECT_EQ(DateTime::Now().ToUtc(), DateTime::UtcNow());
        EXPECT_EQ(DateTime::Of(1970, 1, 1, 8)->UnixMs(), 0);
    }
    TimeZone newYork("EST5EDT,M3.2.0,M11.1.0");
    EXPECT_EQ(DateTime::Now().ToChina().Text(), "2024-02-29T21:30:00.123456+08:00");
    EXPECT_EQ(DateTime::Now().ToChina().ToLocal(), DateTime::Now());
    EXPECT_EQ(DateTime::Now().ToChina().UnixMs(), DateTime::Now().UnixMs());
    // Times on both sides of the two clock changes. In March 01:59 is followed by 03:00, so the
    // offset must come from the moment itself and not from today's.
    for (const char* text : {"2024-03-10T01:59:00-05:00", "2024-03-10T03:00:00-04:00", "2024-11-03T03:00:00-05:00",
                             "2024-07-01T00:00:00-04:00"}) {
        EXPECT_EQ(At(text).Text(), text);
        EXPECT_EQ(At(text).ToUtc().ToLocal(), At(text));
    }
    DateTime evening = At("2024-03-09T20:00:00-05:00");  // the clock changes in the night
    // A day is added on the calendar: it is 20:00 again, though only 23 hours have passed.
    EXPECT_EQ(evening.AddDays(1).Text(), "2024-03-10T20:00:00-04:00");
}

TEST(DateTime, ParsesStrictly) {
    auto shown = [](std::string_view text, std::string_view format) {
        auto moment = DateTime::ParseExact(text, format);
        return moment ? moment->Text("yyyy-MM-dd HH:mm:ss") : "none";
    };
    EXPECT_EQ(shown("19990131", "yyyyMMdd"), "1999-01-31 00:00:00");
    // Single letters accept one or two digits, and 12 PM is noon and not 24:00.
    EXPECT_EQ(shown("2024年3月5日 PM 12:07", "yyyy年M月d日 tt h:mm"), "2024-03-05 12:07:00");
    EXPECT_EQ(shown("19990231", "yyyyMMdd"), "none");
    EXPECT_EQ(shown("1999-1-31", "yyyy-MM-dd"), "none");
    EXPECT_EQ(shown("1999-01-31 ", "yyyy-MM-dd"), "none");
    EXPECT_EQ(shown("", "yyyy"), "none");
}

TEST(DateTime, IsSerialisedAsAJsonString) {
    Occasion event{At("2024-03-05T01:02:03.5Z")};
    EXPECT_EQ(ToJson(event), R"({"start":"2024-03-05T01:02:03.5Z"})");
    EXPECT_EQ(FromJson<Occasion>(ToJson(event)).start, event.start);
    // Neither a lone year, an unfinished time, a short offset, month 13 nor too many decimals is
    // accepted.
    for (const char* bad : {"", "2024", "2024-03-05T", "2024-03-05T01:02:03+8", "2024-13-05T01:02:03Z",
                            "2024-03-05T01:02:03.99999999999999Z"}) {
        EXPECT_FALSE(DateTime().Parse(bad)) << bad;
    }
}
