/*
 * Shortens numbers for display, wraps text in color tags, cuts UTF-8 text by characters and
 * completes file names, in functions that share no state.
 */
#include "Data/ShortTexts.h"

#include <fmt/format.h>

#include "Engine/Format.h"
#include "Engine/Utf8.h"

// The limits are exclusive and the division truncates: 1'000'000'000 gives 1000M, and 2'900'000
// gives 2M. Negative numbers match no limit and are printed in full.
std::string ToShortString(int64_t number) {
    if (number > 1'000'000'000) return fmt::format("{}B", number / 1'000'000'000);
    if (number > 1'000'000) return fmt::format("{}M", number / 1'000'000);
    if (number > 1'000) return Format("{0:0.#}K", static_cast<float>(number) * 0.001f);
    return std::to_string(number);
}

std::string ToShortString(float number) {
    if (number > 1e9f) return Format("{0:0.#}B", number / 1e9f);
    if (number > 1e6f) return Format("{0:0.#}M", number / 1e6f);
    if (number > 1e3f) return Format("{0:0.#}K", number * 0.001f);
    return Format("{0:0.#}", number);
}

std::string ToColorText(std::string_view text, std::string_view hex) {
    return fmt::format("<color=#{}>{}</color>", hex, text);
}

std::string SafeSubString(std::string_view text, int start, int count) {
    auto skip = [&](size_t at, int characters) {
        for (; characters > 0 && at < text.size(); --characters) at = Utf8::Next(text, at);
        return at;
    };
    // A negative start or count skips nothing. A start past the end stops at the end and yields an
    // empty string.
    size_t from = skip(0, start);
    return std::string(text.substr(from, skip(from, count) - from));
}

std::string EnsureExtension(std::string path, std::string_view ending) {
    if (!path.empty() && !Utf8::Lower(path).ends_with(Utf8::Lower(ending))) path += ending;
    return path;
}
