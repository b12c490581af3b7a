// The game's clock, which follows the server's time after login regardless of the device's clock, and formatting of
// remaining times.
#pragma once

#include <string>
#include <string_view>

#include "Engine/DateTime.h"

namespace TimeHelper {

DateTime CurrentTime();            // In China, like all times of the game; see Data/ResetCalculator.h.
void Initialize(DateTime server);  // Called at login. The steady clock advances it from there.
void SyncServer(DateTime server);  // The same, but ignored before the first login.
int ClientTimestamp();             // The current Unix time in seconds.

DateTime ConvertLongToDateTime(int64_t seconds);
inline int64_t ConvertDateTimeToLong(DateTime time) { return time.UnixSeconds(); }

bool IsToDay(DateTime time);
bool IsToWeek(DateTime time);  // Weeks start on Monday.
inline bool IsToDayByTimestamp(int64_t seconds) { return IsToDay(ConvertLongToDateTime(seconds)); }
inline bool IsToWeekByTimestamp(int64_t seconds) { return IsToWeek(ConvertLongToDateTime(seconds)); }
bool IsSameWeek(int64_t seconds1, int64_t seconds2);
DateTime GetWeekFirstDay(DateTime time);

// "mm\:ss" gives 02:03
std::string GetRemainTimeText(float seconds, std::string_view format);
// Short: "1天 2小时", "2小时 3分", "3分 4秒". Long: "25小时 03分 04秒", or with days "1天 1小时 3分 ". The units
// come from the text table.
std::string ToLocalText(TimeSpan remaining, bool isLong = false, bool isDay = false);
std::string ToLocalTextFull(TimeSpan remaining);  // 1天 02:03:04
std::string ToSingleLocalText(TimeSpan span);     // Only the largest unit.
std::string ToHoursAndMinutes(int64_t seconds);   // 25时3分
std::string GetLimitTimeString(int64_t seconds);  // 1天1时3分; zero units are omitted.

}  // namespace TimeHelper
