/*
 * Does calendar arithmetic, time zone conversion and text conversion on ticks of 100 ns, counted
 * from 0001-01-01. Calendar() and At() translate between ticks and dates through chrono's days
 * since 1970, and Of() and AddMonths() build on them. Formatting and exact parsing share
 * ForEachToken(), which cuts a format into pieces for a visitor. A moment carries a kind that says
 * which clock its ticks follow, and the conversions differ in how they read an unspecified kind.
 */
#include "Engine/DateTime.h"

#include <algorithm>
#include <chrono>
#include <ctime>

#include "Engine/MainLoop.h"
#include "Engine/Numbers.h"

namespace {

using namespace std::chrono;
constexpr int64_t Day = TimeSpan::Days(1).ticks;
// Negative, -719162, because chrono counts from 1970 and ticks from year 1. UnixEpoch is the same
// distance in ticks, 621355968000000000.
constexpr int64_t FirstDay = sys_days(year(1) / 1 / 1).time_since_epoch().count();  // days relative to 1970
constexpr int64_t Last = (sys_days(year(10000) / 1 / 1).time_since_epoch().count() - FirstDay) * Day - 1;
constexpr int64_t UnixEpoch = -FirstDay * Day;
constexpr TimeSpan ChinaOffset = TimeSpan::Hours(8);

// Clamps first, so that ticks outside the years 1 to 9999 still give a valid date.
year_month_day Calendar(const DateTime& moment) {
    return sys_days(days(std::clamp(moment.ticks, int64_t{0}, Last) / Day + FirstDay));
}

DateTime At(year_month_day date, TimeSpan time, DateTime::Kind kind) {
    return {(sys_days(date).time_since_epoch().count() - FirstDay) * Day + time.ticks, kind};
}

// The local time zone's offset from UTC at that moment.
TimeSpan LocalOffset(const DateTime& utc) {
    std::time_t seconds = utc.UnixSeconds();
    std::tm local{};
    // tm_gmtoff is in seconds east of UTC and includes daylight saving time if it applies at that
    // moment.
    localtime_r(&seconds, &local);
    return TimeSpan::Seconds(static_cast<double>(local.tm_gmtoff));
}

// ---- format strings: runs of letters, and literal characters --------------------------------------------------------

struct Token {
    char letter = 0;  // 0: plain text
    size_t count = 0;
    std::string_view text;
    bool quoted = false;
};

// Returns false for an unterminated escape or quotation.
template <class F>
bool ForEachToken(std::string_view format, std::string_view letters, F&& visit) {
    for (size_t i = 0; i < format.size();) {
        char c = format[i];
        // Letters outside the set count as plain text. "HH:mm" gives a run of two H, a colon and a
        // run of two m; the T in "ddTHH" is a literal.
        if (letters.contains(c)) {
            size_t end = std::min(format.find_first_not_of(c, i), format.size());
            if (!visit(Token{c, end - i, format.substr(i, end - i)})) return false;
            i = end;
        } else if (c == '\'' || c == '"') {
            size_t end = format.find(c, i + 1);
            if (end == std::string_view::npos ||
                !visit(Token{.text = format.substr(i + 1, end - i - 1), .quoted = true}))
                return false;
            i = end + 1;
        } else {
            bool quoted = c == '\\';
            // Steps over the backslash, so that the character behind it is taken literally even if
            // it is a format letter.
            if (quoted && ++i == format.size()) return false;
            if (!visit(Token{.text = format.substr(i, 1), .quoted = quoted})) return false;
            ++i;
        }
    }
    return true;
}

// The width is a minimum: 7 with width 2 gives 07, but 2024 with width 1 stays 2024.
std::string Padded(int64_t value, size_t width) { return fmt::format("{:0{}}", value, width); }

// Cuts off, doesn't round. The padding keeps leading zeros: 500000 ticks are 0500000, of which two
// digits are 05. Callers with negative ticks must pass the absolute value.
std::string Fraction(int64_t ticks, size_t digits) { return Padded(ticks % TimeSpan::PerSecond, 7).substr(0, digits); }

// Consumes a number of `least` to `most` digits from the front of the text.
std::optional<int> TakeNumber(std::string_view& text, size_t least, size_t most) {
    auto isDigit = [](char c) { return c >= '0' && c <= '9'; };
    size_t count = 0;
    int value = 0;
    // Nine digits always fit an int. If there are too few digits, the text stays as it was.
    for (; count < std::min({most, text.size(), size_t{9}}) && isDigit(text[count]); ++count)
        value = value * 10 + (text[count] - '0');
    if (count < least) return std::nullopt;
    text.remove_prefix(count);
    return value;
}

bool TakeText(std::string_view& text, std::string_view expected) {
    if (!text.starts_with(expected)) return false;
    text.remove_prefix(expected.size());
    return true;
}

}  // namespace

// ---- spans ----------------------------------------------------------------------------------------------------------

TimeSpan TimeSpan::Seconds(double seconds) { return {ToWhole<int64_t>(std::round(seconds * PerSecond))}; }

std::string TimeSpan::Text() const {
    // The format below yields neither sign, days nor fraction, so they are added around it: minus
    // one day, two hours and 3.5 seconds gives -1.02:00:03.5000000.
    std::string text = ticks < 0 ? "-" : "";
    if (DayPart()) text += fmt::format("{}.", std::abs(DayPart()));
    text += *Text("hh\\:mm\\:ss");
    return ticks % PerSecond ? text + "." + Fraction(std::abs(ticks), 7) : text;
}

std::optional<std::string> TimeSpan::Text(std::string_view format) const {
    std::string out;
    // Too long a run or an unquoted literal voids the whole result: hh:mm gives nothing, hh\:mm
    // works. The sign is not written, so callers add it.
    bool fine = ForEachToken(format, "dhmsf", [&](const Token& token) {
        switch (token.letter) {
            case 'd': out += Padded(std::abs(DayPart()), token.count); return token.count <= 8;
            case 'h': out += Padded(std::abs(HourPart()), token.count); return token.count <= 2;
            case 'm': out += Padded(std::abs(MinutePart()), token.count); return token.count <= 2;
            case 's': out += Padded(std::abs(SecondPart()), token.count); return token.count <= 2;
            case 'f': out += Fraction(std::abs(ticks), token.count); return token.count <= 7;
            default: out += token.text; return token.quoted;  // literals must be quoted in a span's format
        }
    });
    return fine ? std::optional(out) : std::nullopt;
}

// ---- dates ----------------------------------------------------------------------------------------------------------

DateTime DateTime::UtcNow() { return {UnixEpoch + Loop().UtcMicroseconds() * 10, Kind::Utc}; }
DateTime DateTime::Now() { return UtcNow().ToLocal(); }

DateTime DateTime::FromUnixMs(int64_t milliseconds) {
    constexpr int64_t perMs = TimeSpan::PerSecond / 1000;
    // Clamping before the multiplication prevents an overflow and keeps the result within the
    // years 1 to 9999.
    return {std::clamp(milliseconds, -UnixEpoch / perMs, (Last - UnixEpoch) / perMs) * perMs + UnixEpoch, Kind::Utc};
}

DateTime DateTime::FromUnixSeconds(int64_t seconds) {
    constexpr int64_t tenThousandYears = 315'576'000'000;
    // This coarse limit only protects the multiplication by 1000; FromUnixMs() applies the exact
    // one.
    return FromUnixMs(std::clamp(seconds, -tenThousandYears, tenThousandYears) * 1000);
}

std::optional<DateTime> DateTime::Of(int y, int m, int d, int hour, int minute, int second, Kind kind) {
    // The order matters: DaysInMonth() is reached only with a valid year and month.
    if (y < 1 || y > 9999 || m < 1 || m > 12 || d < 1 || d > DaysInMonth(y, m)) return std::nullopt;
    if (hour < 0 || hour > 23 || minute < 0 || minute > 59 || second < 0 || second > 59) return std::nullopt;
    return At(year(y) / m / d, {(hour * 3600 + minute * 60 + second) * TimeSpan::PerSecond}, kind);
}

int DateTime::DaysInMonth(int y, int m) { return static_cast<int>(static_cast<unsigned>((year(y) / m / last).day())); }

int DateTime::Year() const { return static_cast<int>(Calendar(*this).year()); }
int DateTime::Month() const { return static_cast<int>(static_cast<unsigned>(Calendar(*this).month())); }
int DateTime::Day() const { return static_cast<int>(static_cast<unsigned>(Calendar(*this).day())); }
// 0001-01-01 was a Monday.
int DateTime::DayOfWeek() const { return static_cast<int>((ticks / ::Day + 1) % 7); }

DateTime DateTime::AddMonths(int months) const {
    // Counts months from year 0, limited to January of year 1 and December 9999. For 2024-01-31
    // plus one month the count is 24289, so year 2024 and month 2, and the day drops from 31 to
    // 29.
    int count = std::clamp(Year() * 12 + Month() - 1 + months, 12, 9999 * 12 + 11);
    int y = count / 12, m = count % 12 + 1;
    return At(year(y) / m / std::min(Day(), DaysInMonth(y, m)), TimeOfDay(), kind);
}

DateTime DateTime::operator+(TimeSpan span) const {
    int64_t sum = 0;
    // On overflow, the sign of the span tells which end of the range was passed.
    if (__builtin_add_overflow(ticks, span.ticks, &sum)) sum = span.ticks < 0 ? 0 : Last;
    return {std::clamp(sum, int64_t{0}, Last), kind};
}

DateTime DateTime::ToUtc() const {
    if (kind == Kind::Utc) return *this;
    // Reads the local ticks as UTC to get a first guess at the offset; an unspecified moment
    // counts as local here. Say a zone goes from -5 to -4 hours at 07:00 UTC: local 03:30 first
    // gets -5, is looked up again at 08:30 UTC, gets -4 and becomes 07:30 UTC.
    DateTime utc{ticks, Kind::Utc};
    if (kind == Kind::China) return utc - ChinaOffset;
    TimeSpan offset = LocalOffset(utc - LocalOffset(utc));  // the second look-up handles daylight saving changes
    return utc - offset;
}

DateTime DateTime::ToLocal() const {
    if (kind == Kind::Local) return *this;
    // Here an unspecified moment counts as UTC, unlike in ToUtc().
    DateTime utc = kind == Kind::China ? ToUtc() : DateTime{ticks, Kind::Utc};
    return DateTime{utc.ticks, Kind::Local} + LocalOffset(utc);
}

DateTime DateTime::ToChina() const {
    // An unspecified moment is taken to be China time already, so only its kind changes.
    if (kind == Kind::China || kind == Kind::Unspecified) return {ticks, Kind::China};
    return DateTime{ToUtc().ticks, Kind::China} + ChinaOffset;
}

int64_t DateTime::UnixMs() const { return (ToUtc().ticks - UnixEpoch) / (TimeSpan::PerSecond / 1000); }

// ---- dates as text --------------------------------------------------------------------------------------------------

std::string DateTime::Text() const {
    std::string text = Text("yyyy-MM-ddTHH:mm:ss");
    if (int64_t rest = ticks % TimeSpan::PerSecond) {
        text += "." + Padded(rest, 7);
        // Drops trailing zeros: 1200000 ticks become .12. The rest isn't 0, so at least one digit
        // remains.
        text.erase(text.find_last_not_of('0') + 1);
    }
    if (kind == Kind::Utc) text += 'Z';
    if (kind == Kind::Local || kind == Kind::China) {
        TimeSpan offset = *this - ToUtc();
        text += (offset.ticks < 0 ? "-" : "+") + *offset.Text("hh\\:mm");
    }
    return text;
}

std::string DateTime::Text(std::string_view format) const {
    std::string out;
    ForEachToken(format, "yMdHhmsft", [&](const Token& token) {
        // Hours on a 12-hour clock: 0 and 12 give 12, 13 gives 1.
        int halfDay = (Hour() + 11) % 12 + 1;
        switch (token.letter) {
            case 'y': out += Padded(token.count <= 2 ? Year() % 100 : Year(), token.count); break;
            case 'M': out += Padded(Month(), token.count); break;
            case 'd': out += Padded(Day(), token.count); break;
            case 'H': out += Padded(Hour(), token.count); break;
            case 'h': out += Padded(halfDay, token.count); break;
            case 'm': out += Padded(Minute(), token.count); break;
            case 's': out += Padded(Second(), token.count); break;
            case 'f': out += Fraction(ticks, token.count); break;
            case 't': out += std::string_view(Hour() < 12 ? "AM" : "PM").substr(0, token.count); break;
            default: out += token.text;
        }
        return true;
    });
    return out;
}

std::optional<DateTime> DateTime::ParseExact(std::string_view text, std::string_view format) {
    int y = 1, m = 1, d = 1, hour = 0, minute = 0, second = 0;
    int64_t fraction = 0;
    bool halves = false, afternoon = false;
    bool fine = ForEachToken(format, "yMdHhmsft", [&](const Token& token) {
        auto take = [&](int& value) {  // "M" takes one digit or two, "MM" exactly two
            auto number = TakeNumber(text, token.count, std::max<size_t>(token.count, 2));
            if (number) value = *number;
            return number.has_value();
        };
        switch (token.letter) {
            // Two-digit years up to 49 fall in the 2000s, so 49 is 2049 and 50 is 1950. The sum is
            // never 0 and so counts as success.
            case 'y': return take(y) && (token.count > 2 || (y += y < 50 ? 2000 : 1900));
            case 'M': return take(m);
            case 'd': return take(d);
            case 'h': halves = true; return take(hour) && hour >= 1 && hour <= 12;
            case 'H': return take(hour);
            case 'm': return take(minute);
            case 's': return take(second);
            case 'f': {
                auto number = TakeNumber(text, token.count, token.count);
                fraction = number.value_or(0);
                // Scales the digits to ticks: "25" becomes 2500000, a quarter of a second.
                for (size_t i = token.count; i < 7; ++i) fraction *= 10;
                return number && token.count <= 7;
            }
            case 't':
                afternoon = text.starts_with('P');
                return TakeText(text, std::string_view(afternoon ? "PM" : "AM").substr(0, token.count));
            default: return TakeText(text, token.text);
        }
    });
    if (!fine || !text.empty()) return std::nullopt;
    // 12 AM becomes 0 and 12 PM stays 12. Without an h in the format, AM or PM doesn't change the
    // hour.
    if (halves) hour = hour % 12 + (afternoon ? 12 : 0);
    auto moment = Of(y, m, d, hour, minute, second);
    if (moment) moment->ticks += fraction;
    return moment;
}

bool DateTime::Parse(std::string_view text) {
    Kind kind = Kind::Unspecified;
    TimeSpan offset;
    size_t time = text.find_first_of("T ");
    // Searches from the time onwards, because the date has hyphens of its own.
    size_t zone = time == std::string_view::npos ? time : text.find_first_of("Z+-", time);
    if (zone != std::string_view::npos) {
        std::string_view rest = text.substr(zone);
        text = text.substr(0, zone);
        // Offsets other than Z and +08:00 have no kind of their own; such a moment is converted to
        // this machine's local time below.
        kind = rest == "Z" ? Kind::Utc : rest == "+08:00" ? Kind::China : Kind::Local;
        if (kind == Kind::Local) {
            auto clock = ParseExact(rest.substr(1), "HH:mm");
            if (!clock) return false;
            offset = rest[0] == '-' ? -clock->TimeOfDay() : clock->TimeOfDay();
        }
    }
    std::string format = "yyyy-MM-dd";
    if (time != std::string_view::npos) format += text[time] + std::string("HH:mm:ss");
    size_t point = text.find('.');
    // Asks for as many digits as the text has after the point; ParseExact() refuses more than
    // seven.
    if (point != std::string_view::npos) format += "." + std::string(text.size() - point - 1, 'f');
    auto moment = ParseExact(text, format);
    // A failure leaves this moment unchanged.
    if (!moment) return false;
    moment->kind = kind;
    // 07:08:09+02:00 less its offset is 05:08:09 UTC, which ToLocal() then moves to the local
    // zone.
    if (kind == Kind::Local) *moment = DateTime{(*moment - offset).ticks, Kind::Utc}.ToLocal();
    *this = *moment;
    return true;
}
