// What the program needs to know about letters. Texts are UTF-8 everywhere; peers count some of them in UTF-16.
#pragma once

#include <string>
#include <string_view>

namespace Utf8 {

std::string Clean(std::string_view bytes);     // whatever is no UTF-8 becomes U+FFFD
std::u32string Decode(std::string_view text);  // the same, as characters
std::string Encode(std::u32string_view characters);
size_t Utf16Length(std::string_view text);      // 1 for 金, 2 for an emoji
size_t Next(std::string_view text, size_t at);  // where the character after this one begins

std::string Lower(std::string_view text);  // of any language, the same in every locale
bool IsLetter(char32_t character);         // 金 is one
bool IsDigit(char32_t character);
bool IsNumber(char32_t character);  // digits, and such as 〇 and ②

}  // namespace Utf8
