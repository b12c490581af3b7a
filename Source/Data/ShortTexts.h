// Small ways to write numbers and texts that battle and screens share.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

std::string ToShortString(int64_t number);  // 999, 1.5K, 2M, 3B; millions and billions are whole
inline std::string ToShortString(int number) { return ToShortString(int64_t{number}); }
std::string ToShortString(float number);  // 2.5M
std::string ToColorText(std::string_view text, std::string_view hex);
// by characters, and only as far as the text goes
std::string SafeSubString(std::string_view text, int start, int count);
std::string EnsureExtension(std::string path, std::string_view ending);  // unless it is empty or has it, in any case
