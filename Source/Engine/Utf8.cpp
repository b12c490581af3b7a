/*
 * Checks, repairs and converts UTF-8 on top of GLib. Decode() passes its input through Clean(),
 * and Utf16Length() and Lower() build on Decode(), so they accept malformed bytes as well. Next()
 * works on the raw bytes and expects valid text.
 */
#include "Engine/Utf8.h"

#include <glib.h>

#include <cstdint>
#include <cstring>

// Fast path for ASCII and three-byte CJK characters. False means that the text needs full validation.
static bool IsPlain(std::string_view bytes) {
    const char* end = bytes.data() + bytes.size();
    for (const char* at = bytes.data(); at != end;) {
        auto first = static_cast<unsigned char>(*at);
        // All ones stands for "fewer than eight bytes left", which makes the step below a single
        // byte. Otherwise eight bytes are skipped at once if none has its high bit set.
        uint64_t eight = ~uint64_t{0};
        if (first < 0x80) {
            if (end - at >= 8) std::memcpy(&eight, at, 8);
            at += eight & 0x8080808080808080 ? 1 : 8;
            continue;
        }
        bool leadsThree = first >= 0xE1 && first <= 0xEF && first != 0xED;  // no overlong form, no surrogate
        if (!leadsThree || end - at < 3 || (at[1] & 0xC0) != 0x80 || (at[2] & 0xC0) != 0x80) return false;
        at += 3;
    }
    return true;
}

// Copies the valid run before each bad byte, then replaces that one byte. A character cut short
// after two of its three bytes thus becomes two U+FFFD.
std::string Utf8::Clean(std::string_view bytes) {
    if (IsPlain(bytes) || g_utf8_validate_len(bytes.data(), bytes.size(), nullptr)) return std::string(bytes);
    std::string clean;
    while (!bytes.empty()) {
        const char* bad = nullptr;
        g_utf8_validate_len(bytes.data(), bytes.size(), &bad);
        clean.append(bytes.data(), bad);
        bytes.remove_prefix(static_cast<size_t>(bad - bytes.data()));
        if (bytes.empty()) break;
        if (bytes[0] == '\0')
            clean += '\0';  // valid UTF-8, although GLib stops at it
        else
            clean += "\uFFFD";
        bytes.remove_prefix(1);
    }
    return clean;
}

std::u32string Utf8::Decode(std::string_view text) {
    std::string clean = Clean(text);
    std::u32string characters;
    // Stepping by the first byte of each character needs valid UTF-8, hence the cleaned copy.
    for (const char* at = clean.data(); at < clean.data() + clean.size(); at = g_utf8_next_char(at))
        characters += g_utf8_get_char(at);
    return characters;
}

std::string Utf8::Encode(std::u32string_view characters) {
    std::string text;
    for (char32_t character : characters) {
        // g_unichar_to_utf8() may write up to six bytes.
        char buffer[6];
        bool valid = g_unichar_validate(character);
        text.append(buffer, static_cast<size_t>(g_unichar_to_utf8(valid ? character : 0xFFFD, buffer)));
    }
    return text;
}

// Skips continuation bytes: in "金a", offset 0 leads to 3. From the last character it returns the
// text's size.
size_t Utf8::Next(std::string_view text, size_t at) {
    do ++at;
    while (at < text.size() && (static_cast<unsigned char>(text[at]) & 0xC0) == 0x80);
    return at;
}

size_t Utf8::Utf16Length(std::string_view text) {
    size_t length = 0;
    for (char32_t character : Decode(text)) length += character > 0xFFFF ? 2 : 1;
    return length;
}

// Maps one character to one character, but the byte length may change: the Kelvin sign has three
// bytes, its lower case "k" one.
std::string Utf8::Lower(std::string_view text) {
    std::u32string characters = Decode(text);
    for (char32_t& character : characters) character = g_unichar_tolower(character);
    return Encode(characters);
}

bool Utf8::IsLetter(char32_t character) { return g_unichar_isalpha(character); }
bool Utf8::IsDigit(char32_t character) { return g_unichar_isdigit(character); }

bool Utf8::IsNumber(char32_t character) {
    GUnicodeType type = g_unichar_type(character);
    return type == G_UNICODE_DECIMAL_NUMBER || type == G_UNICODE_LETTER_NUMBER || type == G_UNICODE_OTHER_NUMBER;
}
