// What time it is for the game: the server's time once the player has logged in, whatever the device's clock says. With
// the texts that say how long something still takes.
#pragma once

#include <string>
#include <string_view>

#include "Engine/DateTime.h"

namespace TimeHelper {

DateTime CurrentTime();            // local
void Initialize(DateTime server);  // at the login; goes on from there with the steady clock
void SyncServer(DateTime server);  // the same, but only after a login
int ClientTimestamp();             // its seconds since 1970

DateTime ConvertLongToDateTime(int64_t seconds);  // since 1970; local
inline int64_t ConvertDateTimeToLong(DateTime time) { return time.UnixSeconds(); }

bool IsToDay(DateTime time);
bool IsToWeek(DateTime time);  // weeks begin on Monday, local time
inline bool IsToDayByTimestamp(int64_t seconds) { return IsToDay(ConvertLongToDateTime(seconds)); }
inline bool IsToWeekByTimestamp(int64_t seconds) { return IsToWeek(ConvertLongToDateTime(seconds)); }
bool IsSameWeek(int64_t seconds1, int64_t seconds2);  // the server's weeks: in UTC
DateTime GetWeekFirstDay(DateTime time);

// "mm\:ss" gives 02:03
std::string GetRemainTimeText(float seconds, std::string_view format);
// Short: "1天 2小时", "2小时 3分", "3分 4秒". Long: "25小时 03分 04秒", and with days "1天 1小时 3分 ". The words are
// texts of the table.
std::string ToLocalText(TimeSpan remaining, bool isLong = false, bool isDay = false);
std::string ToLocalTextFull(TimeSpan remaining);  // 1天 02:03:04
std::string ToSingleLocalText(TimeSpan span);     // its largest unit alone
std::string ToHoursAndMinutes(int64_t seconds);   // 25时3分
std::string GetLimitTimeString(int64_t seconds);  // 1天1时3分, without what is 0

}  // namespace TimeHelper
