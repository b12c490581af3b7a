#include "Engine/Format.h"

#include "Engine/Numbers.h"

std::string FormatNumber(double value, std::string_view) { return NumberText(value); }

std::string FormatText(std::string_view pattern, std::span<const FormatValue> values) {
    std::string out;
    for (size_t i = 0; i < pattern.size(); ++i) {
        if (pattern[i] != '{' || i + 2 >= pattern.size() || pattern[i + 2] != '}') {
            out += pattern[i];
            continue;
        }
        size_t index = static_cast<size_t>(pattern[i + 1] - '0');
        if (index < values.size()) {
            out += std::visit([]<class T>(const T& value) -> std::string {
                if constexpr (std::is_same_v<T, std::string>) return value;
                else if constexpr (std::is_floating_point_v<T>) return NumberText(value);
                else if constexpr (std::is_integral_v<T>) return std::to_string(value);
                else return {};
            }, values[index]);
        }
        i += 2;
    }
    return out;
}
