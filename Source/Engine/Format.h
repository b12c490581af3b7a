// Composite format strings, as tables and translations use them: "第{0}波", "{0:0.#}%", "{0,5}", "{0:hh\:mm\:ss}",
// "{{}}". A malformed pattern is returned unchanged, because patterns come from content and servers.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <variant>

#include "Engine/DateTime.h"

using FormatValue = std::variant<int64_t, uint64_t, float, double, bool, std::string, TimeSpan, DateTime>;

// Returns nullopt for a malformed pattern.
std::optional<std::string> TryFormatText(std::string_view pattern, std::span<const FormatValue> values);
std::string FormatText(std::string_view pattern, std::span<const FormatValue> values);

// Formats one value: "0.#", "00", "0%" (times 100), "#,##0", "N0", "F2", "X2". Halves are rounded away from zero.
std::string FormatOne(const FormatValue& value, std::string_view format);

namespace format {
template <class T>
FormatValue Value(const T& value) {
    if constexpr (std::is_same_v<T, bool> || std::is_floating_point_v<T>)
        return value;
    else if constexpr (std::is_enum_v<T>)
        return static_cast<int64_t>(value);
    else if constexpr (std::is_unsigned_v<T>)
        return static_cast<uint64_t>(value);
    else if constexpr (std::is_integral_v<T>)
        return static_cast<int64_t>(value);
    else if constexpr (std::is_same_v<T, TimeSpan> || std::is_same_v<T, DateTime> || std::is_same_v<T, FormatValue>)
        return value;
    else
        return std::string(value);
}
}  // namespace format

template <class T>
std::string FormatNumber(T value, std::string_view format) {
    return FormatOne(format::Value(value), format);
}

template <class... A>
std::string Format(std::string_view pattern, const A&... values) {
    if constexpr (sizeof...(A) == 0) {
        return FormatText(pattern, {});
    } else {
        const FormatValue list[] = {format::Value(values)...};
        return FormatText(pattern, list);
    }
}
