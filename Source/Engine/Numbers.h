// Rounding, conversion and parsing that must give bit-identical results on both peers and on the server.
#pragma once

#include <cmath>
#include <cstdint>
#include <limits>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>

// Truncates towards zero. Out-of-range values are clamped, and NaN gives 0.
template <class Int>
constexpr Int ToWhole(double value) {
    static_assert(std::is_integral_v<Int>);
    if (value != value) return 0;
    if (value <= static_cast<double>(std::numeric_limits<Int>::min())) return std::numeric_limits<Int>::min();
    if (value >= static_cast<double>(std::numeric_limits<Int>::max())) return std::numeric_limits<Int>::max();
    return static_cast<Int>(value);
}

template <class Int, class From>
constexpr Int Saturate(From value) {
    static_assert(std::is_integral_v<Int> && std::is_integral_v<From>);
    if (std::cmp_less(value, std::numeric_limits<Int>::min())) return std::numeric_limits<Int>::min();
    if (std::cmp_greater(value, std::numeric_limits<Int>::max())) return std::numeric_limits<Int>::max();
    return static_cast<Int>(value);
}

double RoundHalfEven(double value);              // 0.5 and 2.5 give 0 and 2
double RoundHalfEven(double value, int digits);  // to that many decimal places
float RoundHalfEven(float value);

inline int RoundToInt(double value) { return ToWhole<int>(RoundHalfEven(value)); }

// The shortest text that parses back to the same number, never with an exponent: 0.1, 100000, 2.5.
std::string NumberText(float value);
std::string NumberText(double value);

// Returns nullopt unless the whole text is a number. The decimal point is '.'; surrounding blanks are allowed.
template <class T>
std::optional<T> ParseNumber(std::string_view text);
extern template std::optional<int8_t> ParseNumber(std::string_view);
extern template std::optional<uint8_t> ParseNumber(std::string_view);
extern template std::optional<int16_t> ParseNumber(std::string_view);
extern template std::optional<uint16_t> ParseNumber(std::string_view);
extern template std::optional<int32_t> ParseNumber(std::string_view);
extern template std::optional<uint32_t> ParseNumber(std::string_view);
extern template std::optional<int64_t> ParseNumber(std::string_view);
extern template std::optional<uint64_t> ParseNumber(std::string_view);
extern template std::optional<float> ParseNumber(std::string_view);
extern template std::optional<double> ParseNumber(std::string_view);
