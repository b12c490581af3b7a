// Unicode helpers. All strings are UTF-8; some length limits of peers are counted in UTF-16 units.
#pragma once

#include <string>
#include <string_view>

namespace Utf8 {

std::string Clean(std::string_view bytes);     // replaces invalid sequences with U+FFFD
std::u32string Decode(std::string_view text);  // invalid sequences become U+FFFD
std::string Encode(std::u32string_view characters);
size_t Utf16Length(std::string_view text);      // 1 for 金, 2 for an emoji
size_t Next(std::string_view text, size_t at);  // the offset of the next character

std::string Lower(std::string_view text);  // for any script, independent of the locale
bool IsLetter(char32_t character);         // includes CJK characters
bool IsDigit(char32_t character);
bool IsNumber(char32_t character);  // digits and other numerals, such as 〇 and ②

}  // namespace Utf8
