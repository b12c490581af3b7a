/*
 * Calculates calendar dates and turns date strings into display text. Only GetAge depends on the
 * current time.
 */
#include "Framework/DateTimeExtensions.h"

#include <fmt/format.h>

DateTime DateTimeExtensions::StartOfWeek(DateTime time, int startOfWeek) {
    // Adding 7 keeps the remainder from being negative: for a Sunday (0) and weeks from Monday
    // (1), it goes back 6 days.
    return time.Midnight().AddDays(-((time.DayOfWeek() - startOfWeek + 7) % 7));
}

DateTime DateTimeExtensions::ToDayEnd(DateTime time) { return time.Midnight().AddDays(1) - TimeSpan::Seconds(0.001); }

std::vector<DateTime> DateTimeExtensions::DaysOfMonth(int year, int month) {
    std::vector<DateTime> days;
    // Ends at the first day that the month doesn't have, where Of returns nothing.
    for (int day = 1; auto date = DateTime::Of(year, month, day); ++day) days.push_back(*date);
    return days;
}

int DateTimeExtensions::WeekDayInstanceOfMonth(DateTime time) { return (time.Day() - 1) / 7 + 1; }

DateTime DateTimeExtensions::TrimMilliseconds(DateTime time) {
    return time - TimeSpan{time.ticks % TimeSpan::PerSecond};
}

bool DateTimeExtensions::CheckTimeOverlap(DateTime start1, DateTime end1, DateTime start2, DateTime end2) {
    // Ranges that only touch don't overlap.
    return start2 < end1 && end2 > start1;
}

std::string DateTimeExtensions::ToDateTimeFormat(std::string_view text, std::string_view format,
                                                 std::string_view targetFormat) {
    auto time = DateTime::ParseExact(text, format);
    return time ? time->Text(targetFormat) : "";
}

std::string DateTimeExtensions::GetDayOfWeek(std::string_view text, std::string_view format) {
    constexpr const char* names[] = {"周日", "周一", "周二", "周三", "周四", "周五", "周六"};
    auto time = DateTime::ParseExact(text, format);
    return time ? names[time->DayOfWeek()] : "";
}

std::string DateTimeExtensions::GetAge(std::string_view birthday) {
    auto birth = DateTime::ParseExact(birthday.substr(0, 8), "yyyyMMdd");
    if (!birth) return {};
    DateTime now = DateTime::Now();
    int days = now.Day() - birth->Day();
    // Borrows a month: from 25 January to 10 March 2023, -15 days become 13 with February's 28,
    // and one month remains.
    if (days < 0) {
        now = now.AddMonths(-1);
        days += DateTime::DaysInMonth(now.Year(), now.Month());
    }
    int months = now.Month() - birth->Month(), years = now.Year() - birth->Year();
    if (months < 0) {
        months += 12;
        --years;
    }
    std::string text;
    if (years > 0) text = fmt::format("{}岁", years);
    // Months appear up to the age of five and days only in the first year. Zero days appear only
    // if the text would otherwise be empty.
    if (months > 0 && years <= 5) text += fmt::format("{}个月", months);
    if (days >= 0 && years <= 0 && (days > 0 || text.empty())) text += fmt::format("{}天", days);
    return text;
}
