// Small number and string formatters that the battle and the screens share.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

std::string ToShortString(int64_t number);  // 999, 1.5K, 2M, 3B: millions and billions have no decimals.
inline std::string ToShortString(int number) { return ToShortString(int64_t{number}); }
std::string ToShortString(float number);  // Keeps one decimal: 2.5M.
std::string ToColorText(std::string_view text, std::string_view hex);
// Counts characters, not bytes, and clamps to the text's end.
std::string SafeSubString(std::string_view text, int start, int count);
std::string EnsureExtension(std::string path, std::string_view ending);  // Ignores case; an empty path stays empty.
