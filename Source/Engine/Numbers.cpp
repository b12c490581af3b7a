/*
 * Rounds halves to the even neighbour and converts numbers to text and back. The text functions
 * use charconv, so the result doesn't depend on the locale, and the shortest text that restores
 * the same value is written.
 */
#include "Engine/Numbers.h"

#include <array>
#include <charconv>

double RoundHalfEven(double value) {
    double whole = std::floor(value);
    double rest = value - whole;
    // 2.5 becomes 2 and 3.5 becomes 4; -2.5 has the floor -3, which is odd, and becomes -2.
    if (rest > 0.5 || (rest == 0.5 && std::fmod(whole, 2.0) != 0.0)) whole += 1.0;
    // Keeps the sign of a result of zero: -0.3 gives -0.
    return std::copysign(whole, value);
}

float RoundHalfEven(float value) { return static_cast<float>(RoundHalfEven(static_cast<double>(value))); }

double RoundHalfEven(double value, int digits) {
    double scale = std::pow(10.0, digits);
    double scaled = value * scale;
    // If scaling overflows, the value is returned unchanged. Negative digits round before the
    // point: 1234 with -2 gives 1200.
    return std::isfinite(scaled) ? RoundHalfEven(scaled) / scale : value;
}

namespace {

template <class T>
std::string ShortestFixed(T value) {
    if (std::isnan(value)) return "NaN";
    if (std::isinf(value)) return value > 0 ? "Infinity" : "-Infinity";
    // Negative zero also compares equal and loses its sign.
    if (value == 0) return "0";
    // Fixed notation has no exponent, so the smallest doubles need over 300 characters.
    std::array<char, 512> buffer;
    auto end = std::to_chars(buffer.data(), buffer.data() + buffer.size(), value, std::chars_format::fixed).ptr;
    return {buffer.data(), end};
}

bool IsBlank(char c) { return c == ' ' || c == '\t' || c == '\r' || c == '\n'; }

}  // namespace

std::string NumberText(float value) { return ShortestFixed(value); }
std::string NumberText(double value) { return ShortestFixed(value); }

template <class T>
std::optional<T> ParseNumber(std::string_view text) {
    while (!text.empty() && IsBlank(text.front())) text.remove_prefix(1);
    while (!text.empty() && IsBlank(text.back())) text.remove_suffix(1);
    // from_chars rejects a leading plus, so one is removed. "+-5" keeps it and fails, instead of
    // being read as -5.
    if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
    T value{};
    auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    // The whole text must be used: "12px" fails, as does "300" for uint8_t.
    if (text.empty() || error != std::errc() || end != text.data() + text.size()) return std::nullopt;
    return value;
}
// The template's body is visible only here, so each supported type needs an instantiation.
template std::optional<int8_t> ParseNumber(std::string_view);
template std::optional<uint8_t> ParseNumber(std::string_view);
template std::optional<int16_t> ParseNumber(std::string_view);
template std::optional<uint16_t> ParseNumber(std::string_view);
template std::optional<int32_t> ParseNumber(std::string_view);
template std::optional<uint32_t> ParseNumber(std::string_view);
template std::optional<int64_t> ParseNumber(std::string_view);
template std::optional<uint64_t> ParseNumber(std::string_view);
template std::optional<float> ParseNumber(std::string_view);
template std::optional<double> ParseNumber(std::string_view);
