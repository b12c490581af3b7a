/*
 * Keeps the game's time and turns time spans into text. Initialize() stores the server's time
 * together with the steady clock's reading, and CurrentTime() adds what has passed since then;
 * before that, it falls back to the device's UTC time. The day and week checks build on
 * CurrentTime() and GetWeekFirstDay(), while the text functions don't read the clock.
 */
#include "Framework/TimeHelper.h"

#include <optional>

#include "Engine/MainLoop.h"
#include "Engine/Numbers.h"
#include "Framework/DateTimeExtensions.h"
#include "Framework/LocalizationManager.h"

namespace {

struct ServerTime {
    DateTime time;
    RealSeconds since;
};
struct ServerClock {
    std::optional<ServerTime> synced;
};

std::string Count(std::string_view number, std::string_view unit) {
    return fmt::format("{}{}", number, LocalizationManager::GetText(unit));
}
std::string Count(int64_t number, std::string_view unit) { return Count(std::to_string(number), unit); }
std::string TwoDigits(int64_t number) { return fmt::format("{:02}", number); }
// Includes whole days: a span of 1 day and 2 hours gives 26, where HourPart() gives 2.
int64_t TotalHours(TimeSpan span) { return span.ticks / TimeSpan::Hours(1).ticks; }

}  // namespace

DateTime TimeHelper::CurrentTime() {
    const auto& synced = Service<ServerClock>().synced;
    // If the server's time was 12:00:00 at reading 100 and the reading is now 160, this gives
    // 12:01:00.
    return synced ? synced->time + TimeSpan::Seconds((Loop().RealTime() - synced->since).value)
                  : DateTime::UtcNow().ToChina();
}

void TimeHelper::Initialize(DateTime server) {
    Service<ServerClock>().synced = ServerTime{server.ToChina(), Loop().RealTime()};
}

void TimeHelper::SyncServer(DateTime server) {
    if (Service<ServerClock>().synced) Initialize(server);
}

int TimeHelper::ClientTimestamp() { return Saturate<int>(CurrentTime().UnixSeconds()); }

DateTime TimeHelper::ConvertLongToDateTime(int64_t seconds) { return DateTime::FromUnixSeconds(seconds).ToChina(); }

// Comparing midnights drops the time of day. The argument is not converted here, while
// CurrentTime() is in China time.
bool TimeHelper::IsToDay(DateTime time) { return time.Midnight() == CurrentTime().Midnight(); }
bool TimeHelper::IsToWeek(DateTime time) { return GetWeekFirstDay(time) == GetWeekFirstDay(CurrentTime()); }

bool TimeHelper::IsSameWeek(int64_t seconds1, int64_t seconds2) {
    return GetWeekFirstDay(ConvertLongToDateTime(seconds1)) == GetWeekFirstDay(ConvertLongToDateTime(seconds2));
}

DateTime TimeHelper::GetWeekFirstDay(DateTime time) { return DateTimeExtensions::StartOfWeek(time, 1); }

std::string TimeHelper::GetRemainTimeText(float seconds, std::string_view format) {
    TimeSpan span = TimeSpan::Seconds(seconds);
    // Falls back to the span's default text if the format yields none.
    return span.Text(format).value_or(span.Text());
}

std::string TimeHelper::ToLocalText(TimeSpan t, bool isLong, bool isDay) {
    // A span below one day falls through to the hour formats even if days are wanted.
    if (isDay && t >= TimeSpan::Days(1)) {
        std::string text = Count(t.DayPart(), "days") + " " + Count(t.HourPart(), "hours");
        return isLong ? text + " " + Count(t.MinutePart(), "minutes") + " " : text;
    }
    if (isLong) {
        return Count(TwoDigits(TotalHours(t)), "hours") + " " + Count(TwoDigits(t.MinutePart()), "minutes") + " " +
               Count(TwoDigits(t.SecondPart()), "seconds");
    }
    // Exactly one hour takes the line below, with 1 hour and 0 minutes.
    if (t < TimeSpan::Hours(1)) return Count(t.MinutePart(), "minutes") + " " + Count(t.SecondPart(), "seconds");
    return Count(TotalHours(t), "hours") + " " + Count(t.MinutePart(), "minutes");
}

std::string TimeHelper::ToLocalTextFull(TimeSpan t) {
    return fmt::format("{} {:02}:{:02}:{:02}", Count(t.DayPart(), "days"), t.HourPart(), t.MinutePart(),
                       t.SecondPart());
}

std::string TimeHelper::ToSingleLocalText(TimeSpan t) {
    const std::pair<int, std::string_view> units[] = {
        {t.DayPart(), "days"}, {t.HourPart(), "hours"}, {t.MinutePart(), "minutes"}, {t.SecondPart(), "seconds"}};
    for (const auto& [count, unit] : units) {
        // The units run from largest to smallest, so the first that isn't zero wins. A span below
        // one second gives an empty text.
        if (count >= 1) return Count(count, unit) + " ";
    }
    return {};
}

std::string TimeHelper::ToHoursAndMinutes(int64_t seconds) {
    return fmt::format("{}时{}分", seconds / 3600, seconds / 60 % 60);
}

std::string TimeHelper::GetLimitTimeString(int64_t seconds) {
    std::string text;
    if (int64_t days = seconds / 86400; days > 0) text += fmt::format("{}天", days);
    // The remainder drops what the larger unit has shown: 90180 seconds are 25 hours, so 1 day and
    // 1 hour, and 1503 minutes, so 3 minutes.
    if (int64_t hours = seconds / 3600 % 24; hours > 0) text += fmt::format("{}时", hours);
    if (int64_t minutes = seconds / 60 % 60; minutes > 0) text += fmt::format("{}分", minutes);
    // Reached with less than a minute left, and with a negative number.
    return text.empty() ? "0分" : text;
}
