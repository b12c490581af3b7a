// Calendar helpers that DateTime itself does not have.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "Engine/DateTime.h"

namespace DateTimeExtensions {

// Midnight of the most recent `startOfWeek` day (0 is Sunday), which may be today.
DateTime StartOfWeek(DateTime time, int startOfWeek);
DateTime ToDayEnd(DateTime time);  // The last millisecond of the day.
std::vector<DateTime> DaysOfMonth(int year, int month);
int WeekDayInstanceOfMonth(DateTime time);  // For example, 2 for the second Friday of the month.
DateTime TrimMilliseconds(DateTime time);
bool CheckTimeOverlap(DateTime start1, DateTime end1, DateTime start2, DateTime end2);

// These parse a string and return an empty string if it is invalid.
std::string ToDateTimeFormat(std::string_view text, std::string_view format, std::string_view targetFormat);
std::string GetDayOfWeek(std::string_view text, std::string_view format);  // 周五
std::string GetAge(std::string_view birthday);                             // yyyyMMdd: 3岁2个月, 12岁, 5天

}  // namespace DateTimeExtensions
