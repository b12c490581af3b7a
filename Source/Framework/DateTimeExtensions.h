// Calendar questions beyond those that a DateTime answers itself.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "Engine/DateTime.h"

namespace DateTimeExtensions {

// midnight of the latest such day, from Sunday 0 on; today counts
DateTime StartOfWeek(DateTime time, int startOfWeek);
DateTime ToDayEnd(DateTime time);  // its last millisecond
std::vector<DateTime> DaysOfMonth(int year, int month);
int WeekDayInstanceOfMonth(DateTime time);  // 2: the second Friday, say
DateTime TrimMilliseconds(DateTime time);
bool CheckTimeOverlap(DateTime start1, DateTime end1, DateTime start2, DateTime end2);

// These take texts, and give an empty one when they make no sense.
std::string ToDateTimeFormat(std::string_view text, std::string_view format, std::string_view targetFormat);
std::string GetDayOfWeek(std::string_view text, std::string_view format);  // 周五
std::string GetAge(std::string_view birthday);                             // yyyyMMdd: 3岁2个月, 12岁, 5天

}  // namespace DateTimeExtensions
