// Dates and time spans in ticks of 100 ns, as tables, records and the server store them. "Now" comes from the main
// loop's clock, so a test can set it.
#pragma once

#include <compare>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

struct TimeSpan {
    static constexpr int64_t PerSecond = 10'000'000;
    int64_t ticks = 0;

    static constexpr TimeSpan Days(int64_t days) { return {days * 86400 * PerSecond}; }
    static constexpr TimeSpan Hours(int64_t hours) { return {hours * 3600 * PerSecond}; }
    static TimeSpan Seconds(double seconds);  // rounded to the nearest tick
    double TotalSeconds() const { return static_cast<double>(ticks) / PerSecond; }

    // The components: 1 day, 2 hours, 3 minutes, 4 seconds. All are zero or negative in a negative span.
    constexpr int DayPart() const { return static_cast<int>(ticks / PerSecond / 86400); }
    constexpr int HourPart() const { return static_cast<int>(ticks / PerSecond / 3600 % 24); }
    constexpr int MinutePart() const { return static_cast<int>(ticks / PerSecond / 60 % 60); }
    constexpr int SecondPart() const { return static_cast<int>(ticks / PerSecond % 60); }

    std::string Text() const;  // 1.02:03:04, or 02:03:04
    // Formats as in "hh\:mm\:ss", with the hours within the day. Returns nullopt for a bad format.
    std::optional<std::string> Text(std::string_view format) const;

    constexpr TimeSpan operator+(TimeSpan o) const { return {ticks + o.ticks}; }
    constexpr TimeSpan operator-(TimeSpan o) const { return {ticks - o.ticks}; }
    constexpr TimeSpan operator-() const { return {ticks == INT64_MIN ? INT64_MAX : -ticks}; }
    constexpr auto operator<=>(const TimeSpan&) const = default;
};

struct DateTime {
    enum class Kind : uint8_t { Unspecified, Utc, Local, China };
    int64_t ticks = 0;  // since 0001-01-01, in the time zone of `kind`
    Kind kind = Kind::Unspecified;

    static DateTime Now();  // local
    static DateTime UtcNow();
    static DateTime FromUnixMs(int64_t milliseconds);  // UTC
    static DateTime FromUnixSeconds(int64_t seconds);  // UTC
    static std::optional<DateTime> Of(int year, int month, int day, int hour = 0, int minute = 0, int second = 0,
                                      Kind kind = Kind::Unspecified);  // nullopt for an invalid date
    static int DaysInMonth(int year, int month);

    int Year() const;
    int Month() const;
    int Day() const;
    int DayOfWeek() const;  // Sunday is 0
    int Hour() const { return TimeOfDay().HourPart(); }
    int Minute() const { return TimeOfDay().MinutePart(); }
    int Second() const { return TimeOfDay().SecondPart(); }
    TimeSpan TimeOfDay() const { return {ticks % TimeSpan::Days(1).ticks}; }
    DateTime Midnight() const { return *this - TimeOfDay(); }
    DateTime AddDays(int days) const { return *this + TimeSpan::Days(days); }  // keeps the time of day
    DateTime AddMonths(int months) const;                                      // clamps to the month's last day

    DateTime ToUtc() const;    // Unspecified counts as local
    DateTime ToLocal() const;  // Unspecified counts as UTC
    DateTime ToChina() const;  // UTC+8, which has no daylight saving time; Unspecified counts as China's
    int64_t UnixMs() const;
    int64_t UnixSeconds() const { return UnixMs() / 1000; }  // truncated towards 1970

    std::string Text() const;                         // ISO 8601, as records write it
    std::string Text(std::string_view format) const;  // "yyyy年M月d日 tt h:mm"; unknown letters are copied
    bool Parse(std::string_view text);                // ISO 8601, or the "yyyy-MM-dd HH:mm:ss" of tables
    static std::optional<DateTime> ParseExact(std::string_view text, std::string_view format);

    // Results are clamped to the years 1 to 9999.
    DateTime operator+(TimeSpan span) const;
    DateTime operator-(TimeSpan span) const { return *this + -span; }
    TimeSpan operator-(const DateTime& o) const { return {ticks - o.ticks}; }
    constexpr auto operator<=>(const DateTime& o) const { return ticks <=> o.ticks; }
    constexpr bool operator==(const DateTime& o) const { return ticks == o.ticks; }
};
