/*
 * Turns values into text by composite patterns. TryFormatText splits a pattern into literal text
 * and items in braces, ValueText picks the conversion for the type that the value holds, and Align
 * pads the result. Numbers with a format go through NumberIn, which chooses between the letter
 * formats and a picture of digits; decimal output of both kinds works on a Decimal, so that
 * rounding happens on digits and not on binary values. A nullopt from a lower level means a
 * malformed format, and the two outermost functions then fall back to the pattern or format
 * itself.
 */
#include "Engine/Format.h"

#include <charconv>
#include <cmath>

#include "Engine/Numbers.h"

namespace {

// A number as decimal digits: 0.DIGITS x 10^point. Rounding is done in decimal, so that 1.005 becomes 1.01 although its
// binary value is slightly lower.
struct Decimal {
    bool negative = false;
    std::string digits = {};
    int point = 0;

    // Positions outside the stored digits count as zeros, so callers can read leading and trailing
    // zeros without padding the digits first.
    char At(int index) const {
        return index >= 0 && index < std::ssize(digits) ? digits[static_cast<size_t>(index)] : '0';
    }

    void Round(int places) {  // halves away from zero
        // The number of digits that stay. 1.005 is "1005" with point 1, so two places keep 3
        // digits, the next is 5, and "100" becomes "101". It is negative if the first digit lies
        // far behind the last place, and then the number becomes zero.
        int keep = point + places;
        if (keep >= std::ssize(digits)) return;
        bool up = At(keep) >= '5';
        // Nines that overflow are dropped, since At reads them as zeros: 1.996 goes from "199" to
        // "1" to "2", which is 2.00. If none is left, as for 9.99 with one place, a single 1 moves
        // up a position, which gives 10.
        digits.resize(static_cast<size_t>(std::max(keep, 0)));
        while (up && !digits.empty() && digits.back() == '9') digits.pop_back();
        if (up && digits.empty()) {
            digits = "1";
            ++point;
        } else if (up) {
            ++digits.back();
        }
        // A number that rounds to zero loses its sign as well, so that -0.04 with one place shows
        // as 0.0 and not as -0.0.
        if (digits.find_first_not_of('0') == std::string::npos) *this = {};
    }
};

template <class T>
Decimal ToDecimal(T value) {
    Decimal result{.negative = value < 0};
    char buffer[64];
    if constexpr (std::is_integral_v<T>) {
        // The minus sign is cut from the text instead of negating the value, because the lowest
        // integer has no positive counterpart.
        result.digits = std::to_string(value).substr(result.negative);
        result.point = static_cast<int>(result.digits.size());
    } else {  // only the type's significant digits
        constexpr int sure = std::is_same_v<T, float> ? 7 : 15;
        auto end =
            std::to_chars(buffer, std::end(buffer), std::abs(value), std::chars_format::scientific, sure - 1).ptr;
        std::string_view text(buffer, end);
        size_t e = text.find('e');
        // The text has the form d.ddde+XX. The digits before and after the dot are joined, and the
        // exponent grows by one because the point of a Decimal stands before its first digit.
        result.digits = text.substr(0, 1);
        result.digits += text.substr(2, e - 2);
        result.point = ParseNumber<int>(text.substr(e + 1)).value_or(0) + 1;
    }
    // Zero has no digits and point 0, so it adds no whole digit of its own: "0" shows it as 0, and
    // "#" shows nothing.
    if (value == 0) return {};
    return result;
}

void Group(std::string& whole) {
    // Goes from right to left, so that an insertion doesn't shift the places still to come:
    // 1234567 becomes 1234,567 and then 1,234,567. Stopping above 0 keeps a comma from the front.
    for (auto i = std::ssize(whole) - 3; i > 0; i -= 3) whole.insert(static_cast<size_t>(i), ",");
}

// "F2" and "N0"
std::string FixedText(Decimal number, int places, bool grouped) {
    number.Round(places);
    std::string text;
    for (int i = 0; i < number.point; ++i) text += number.At(i);
    if (text.empty()) text = "0";
    if (grouped) Group(text);
    if (places > 0) text += '.';
    // For 0.05, point is -1, so the first decimal reads index -1 as a zero and the second reads
    // the 5.
    for (int i = 0; i < places; ++i) text += number.At(number.point + i);
    return number.negative ? "-" + text : text;
}

// Calls placeholder('0', '#', '.', ',' or '%') and literal(text) in order. Returns false for an unterminated escape or
// quotation.
template <class P, class L>
bool ReadPicture(std::string_view format, P&& placeholder, L&& literal) {
    for (size_t i = 0; i < format.size(); ++i) {
        char c = format[i];
        if (std::string_view("0#.,%").contains(c)) {
            placeholder(c);
        } else if (c == '\'' || c == '"') {
            size_t end = format.find(c, i + 1);
            if (end == std::string_view::npos) return false;
            literal(format.substr(i + 1, end - i - 1));
            i = end;
        } else {
            if (c == '\\' && ++i == format.size()) return false;
            literal(format.substr(i, 1));
        }
    }
    return true;
}

// Custom formats such as "0.##": '0' is a mandatory digit, '#' an optional one.
std::optional<std::string> PictureText(Decimal number, std::string_view format) {
    // The first pass counts the placeholders and the second writes. They can't be one, because a
    // percent sign at the end changes the digits before it, and rounding needs the number of
    // decimals.
    int wholes = 0, fractions = 0, leastWhole = 0, leastFraction = 0;
    bool behind = false, grouped = false;
    bool fine = ReadPicture(
        format,
        [&](char c) {
            if (c == '.') behind = true;
            if (c == '%') number.point += 2;
            if (c == ',') grouped = true;
            if (c != '0' && c != '#') return;
            ++(behind ? fractions : wholes);
            if (behind && c == '0') leastFraction = fractions;
            // Counts from the first mandatory digit on, so "0##" demands three digits and "#,##0"
            // one.
            if (!behind && (c == '0' || leastWhole)) ++leastWhole;
        },
        [](std::string_view) {});
    if (!fine) return std::nullopt;

    // Must come before the whole digits are counted, since rounding can add one: 99.99 with "0.#"
    // becomes 100.
    number.Round(fractions);
    int whole = std::max(number.point, leastWhole);
    // Optional decimals are written up to the last one that isn't zero: 1.5 with "0.##" has
    // fraction 1 and shows as 1.5, but with "0.00" it has 2.
    int fraction = leastFraction;
    for (int i = fraction; i < fractions; ++i)
        if (number.At(number.point + i) != '0') fraction = i + 1;

    std::string out = number.negative ? "-" : "";
    int left = whole, place = wholes, shown = 0;  // integer digits and placeholders left; decimals written
    auto writeWhole = [&](int until) {
        // Writes integer digits until only the given number is left. With "#,##0", 1234567 has 7
        // digits for 4 placeholders, so the first writes four, 1,234, and the others one each. If
        // the number is shorter, optional placeholders write nothing.
        for (; left > until; --left) {
            out += number.At(number.point - left);
            if (grouped && left > 1 && left % 3 == 1) out += ',';
        }
    };
    behind = false;
    ReadPicture(
        format,
        [&](char c) {
            if (c == '%') out += '%';
            if (c == '.' && !behind) {
                behind = true;
                writeWhole(0);
                if (fraction > 0) out += '.';
            }
            if (c != '0' && c != '#') return;
            if (!behind)
                writeWhole(--place);  // the first placeholder takes all surplus digits
            else if (shown < fraction)
                out += number.At(number.point + shown++);
        },
        [&](std::string_view text) { out += text; });
    return out;
}

template <class T>
std::optional<std::string> NumberIn(T value, std::string_view format) {
    if constexpr (std::is_floating_point_v<T>)
        if (!std::isfinite(value)) return NumberText(value);
    bool letter = !format.empty() && std::isalpha(static_cast<unsigned char>(format[0]));
    auto places = ParseNumber<uint8_t>(format.substr(letter ? 1 : 0));
    // A letter format is a letter with at most two digits, such as "N0". Anything else is a
    // picture, even if it begins with a letter.
    if (!letter || (format.size() > 1 && !places) || format.size() > 3) return PictureText(ToDecimal(value), format);
    switch (format[0]) {
        case 'F':
        case 'N': return FixedText(ToDecimal(value), places.value_or(2), format[0] == 'N');
        case 'X':
        case 'x':
            if constexpr (std::is_integral_v<T>) {
                auto pattern = fmt::runtime(format[0] == 'X' ? "{:0{}X}" : "{:0{}x}");
                // A negative number shows as its 64-bit two's complement, so -1 gives sixteen Fs.
                return fmt::format(pattern, static_cast<uint64_t>(value), places.value_or(0));
            }
            return std::nullopt;
        default: return std::nullopt;
    }
}

std::optional<std::string> ValueText(const FormatValue& any, std::string_view format) {
    return std::visit(
        [&]<class T>(const T& value) -> std::optional<std::string> {
            if constexpr (std::is_same_v<T, std::string>)
                return value;
            else if constexpr (std::is_same_v<T, bool>)
                return value ? "True" : "False";
            else if constexpr (std::is_same_v<T, TimeSpan>)
                return format.empty() ? value.Text() : value.Text(format);
            else if constexpr (std::is_same_v<T, DateTime>)
                return value.Text(format.empty() ? "yyyy-MM-dd HH:mm:ss" : format);
            else if (!format.empty())
                return NumberIn(value, format);
            else if constexpr (std::is_floating_point_v<T>)  // 11.3f - 10 shows as 1.3
                return std::trunc(value) == value ? NumberText(value) : NumberIn(value, "0.####################");
            else
                return std::to_string(value);
        },
        any);
}

void Align(std::string& text, int width) {  // a negative width pads on the right
    // Counts UTF-8 characters by skipping continuation bytes. "第1" has 4 bytes but 2 characters,
    // so a width of 5 adds 3 blanks.
    auto letters = std::ranges::count_if(text, [](char c) { return (c & 0xC0) != 0x80; });
    auto blanks = std::max<ptrdiff_t>(std::abs(width) - letters, 0);
    text.insert(width < 0 ? text.size() : 0, static_cast<size_t>(blanks), ' ');
}

}  // namespace

std::string FormatOne(const FormatValue& value, std::string_view format) {
    if (auto text = ValueText(value, format)) return *text;
    return std::string(format);
}

std::optional<std::string> TryFormatText(std::string_view pattern, std::span<const FormatValue> values) {
    constexpr int widest = 1000;
    std::string out;
    for (size_t i = 0; i < pattern.size();) {
        char c = pattern[i++];
        bool doubled = i < pattern.size() && pattern[i] == c;
        if (c != '{' && c != '}') {
            out += c;
        } else if (doubled) {
            out += c;
            ++i;
        } else {
            size_t end = pattern.find('}', i);
            if (c == '}' || end == std::string_view::npos) return std::nullopt;
            std::string_view item = pattern.substr(i, end - i), format;
            i = end + 1;
            // The format is split off before the comma is sought, because it may contain commas
            // itself, as in "{0:#,##0}".
            if (size_t colon = item.find(':'); colon != std::string_view::npos) {
                format = item.substr(colon + 1);
                item = item.substr(0, colon);
            }
            size_t comma = item.find(',');
            auto index = ParseNumber<uint32_t>(item.substr(0, comma));
            auto width = comma == std::string_view::npos ? 0 : ParseNumber<int>(item.substr(comma + 1));
            // The bound on the width keeps a pattern such as "{0,2000000000}" from asking for that
            // many blanks.
            if (!index || *index >= values.size() || !width || std::abs(*width) > widest) return std::nullopt;
            auto text = ValueText(values[*index], format);
            if (!text) return std::nullopt;
            Align(*text, *width);
            out += *text;
        }
    }
    return out;
}

std::string FormatText(std::string_view pattern, std::span<const FormatValue> values) {
    return TryFormatText(pattern, values).value_or(std::string(pattern));
}
