// Timed resets of player data: daily quests, the weekly shop, the pass season. Client and server both derive them from
// the time of the last reset. Days and weeks begin at midnight in China, whatever the time zones of the two machines:
// all dates here, and those in tables, are Chinese ones. A record that resets has these members; OnReset() is optional:
//     struct GDDailyQuest {
//         int64_t lastResetTime = 0;  // Unix seconds; milliseconds if the record declares InMilliseconds
//         ResetPeriod Period() const { return ResetPeriod::Daily(); }
//         void OnReset() { point = 0; }
//     };
//     if (ResetCalculator::Reset(quests)) ...
#pragma once

#include <functional>

#include "Engine/DateTime.h"

struct ResetPeriod {
    int days = 0;        // Ends at the midnight after this many days.
    int weekday = -1;    // Ends at the next start of this weekday; Sunday is 0.
    float cooltime = 0;  // Ends after this many seconds; never if 0 or below.

    static ResetPeriod Daily(int days = 1) { return {.days = days}; }
    static ResetPeriod Weekly(int weekday) { return {.weekday = weekday}; }
    static ResetPeriod Cooltime(float seconds) { return {.cooltime = seconds}; }

    DateTime End(DateTime lastReset) const;
    bool IsOver(DateTime lastReset) const;
};

namespace ResetCalculator {

struct Clock {
    std::function<DateTime()> getNow;         // The device's time if empty.
    float timeOffset = 0, addTimeOffset = 0;  // Seconds added to it.
};
void Initialize(std::function<DateTime()> getNow, float timeOffset = 0);  // Sets the clock.
float& AddTimeOffset();  // A further offset, with which developers try out timed content.
// Overrides the clock for its lifetime. The game server needs this when it shares a process with a client.
class ClockScope {
  public:
    explicit ClockScope(std::function<DateTime()> getNow, float timeOffset = 0);
    ~ClockScope();
    ClockScope(const ClockScope&) = delete;

  private:
    Clock before;
};
DateTime Now();
DateTime NextDay();  // The coming midnight.
TimeSpan GetRemainThisDay();

bool CanDailyReset(DateTime lastReset, int days = 1);
bool CanResetCooltime(DateTime lastReset, float cooltime);  // A cooltime of 0 is over at once.
bool TryDailyReset(DateTime& lastReset);                    // Sets lastReset to now if the reset is due.
bool TryCooltimeReset(DateTime& lastReset, float cooltime);
int GetResetCount(DateTime lastReset, float cooltime);  // The number of whole cooltimes that have passed.
DateTime GetEndDate(DateTime lastReset, float cooltime);

template <class R>
DateTime LastReset(const R& record) {
    if constexpr (requires { R::InMilliseconds; })
        return DateTime::FromUnixMs(record.lastResetTime).ToChina();
    else
        return DateTime::FromUnixSeconds(record.lastResetTime).ToChina();
}
template <class R>
DateTime GetEndDate(const R& record) {
    return record.Period().End(LastReset(record));
}
template <class R>
float GetRemainTime(const R& record) {
    return static_cast<float>((GetEndDate(record) - Now()).TotalSeconds());
}
template <class R>
bool CanReset(const R& record) {
    return record.Period().IsOver(LastReset(record));
}

template <class R>
bool Reset(R& record) {  // Returns whether the reset was due.
    if (!CanReset(record)) return false;
    if constexpr (requires { R::InMilliseconds; })
        record.lastResetTime = Now().UnixMs();
    else
        record.lastResetTime = Now().UnixSeconds();
    if constexpr (requires { record.OnReset(); }) record.OnReset();
    return true;
}

}  // namespace ResetCalculator
