// Moments and spans in ticks of 100 ns, as tables and the server count them.
#pragma once

#include <compare>
#include <cstdint>

struct TimeSpan {
    static constexpr int64_t PerSecond = 10'000'000;
    int64_t ticks = 0;

    static constexpr TimeSpan Seconds(double seconds) { return {static_cast<int64_t>(seconds * PerSecond)}; }
    constexpr double TotalSeconds() const { return static_cast<double>(ticks) / PerSecond; }
    constexpr auto operator<=>(const TimeSpan&) const = default;
};

struct DateTime {
    enum class Kind : uint8_t { Unspecified, Utc, Local };
    int64_t ticks = 0;  // since the first day of the year 1, in its own kind's calendar
    Kind kind = Kind::Unspecified;
};
