// Durations on the two clocks of a frame. Game time follows the time scale and stops at scale 0; real time does not.
// They are distinct types so that they can't be mixed up. (Battle ticks are a third clock.)
#pragma once

#include <compare>
#include <cstdint>

template <class Clock>
struct Seconds {
    double value = 0;

    constexpr Seconds() = default;
    constexpr explicit Seconds(double value) : value(value) {}
    constexpr auto operator<=>(const Seconds&) const = default;

    constexpr Seconds operator+(Seconds other) const { return Seconds(value + other.value); }
    constexpr Seconds operator-(Seconds other) const { return Seconds(value - other.value); }
    constexpr Seconds operator*(double factor) const { return Seconds(value * factor); }
    constexpr double operator/(Seconds other) const { return value / other.value; }
    constexpr Seconds& operator+=(Seconds other) { return *this = *this + other; }
    constexpr Seconds& operator-=(Seconds other) { return *this = *this - other; }
};

using GameSeconds = Seconds<struct GameClock>;
using RealSeconds = Seconds<struct RealClock>;

constexpr GameSeconds GameMs(int64_t milliseconds) { return GameSeconds(static_cast<double>(milliseconds) / 1000.0); }
constexpr RealSeconds RealMs(int64_t milliseconds) { return RealSeconds(static_cast<double>(milliseconds) / 1000.0); }

enum class Clock : uint8_t { Real, Game };  // for code whose clock is chosen by data
