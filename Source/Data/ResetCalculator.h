// When something of a player renews itself: quests every day, a shop every Monday, a pass after its season. Server and
// client decide alike from the time of the last reset. A record that renews itself has these members, and OnReset() if
// it clears anything; Reset() does the rest:
//     struct GDDailyQuest {
//         int64_t lastResetTime = 0;  // seconds since 1970. Milliseconds with: static constexpr bool InMilliseconds =
//         true; ResetPeriod Period() const { return ResetPeriod::Daily(); } void OnReset() { point = 0; }
//     };
//     if (ResetCalculator::Reset(quests)) ...
#pragma once

#include <functional>

#include "Engine/DateTime.h"

struct ResetPeriod {
    int days = 0;        // to the midnight after so many days
    int weekday = -1;    // to the next one, from Sunday 0 on
    float cooltime = 0;  // seconds; 0 or below: never

    static ResetPeriod Daily(int days = 1) { return {.days = days}; }
    static ResetPeriod Weekly(int weekday) { return {.weekday = weekday}; }
    static ResetPeriod Cooltime(float seconds) { return {.cooltime = seconds}; }

    DateTime End(DateTime lastReset) const;
    bool IsOver(DateTime lastReset) const;
};

namespace ResetCalculator {

void Initialize(std::function<DateTime()> getNow);  // before that, the device's clock counts
// for as long as it lives another clock counts: the game server's, where it shares a process with a client
class ClockScope {
  public:
    explicit ClockScope(std::function<DateTime()> getNow);
    ~ClockScope() { Initialize(std::move(before)); }
    ClockScope(const ClockScope&) = delete;

  private:
    std::function<DateTime()> before;
};
DateTime Now();
DateTime NextDay();  // the coming midnight
TimeSpan GetRemainThisDay();

bool CanDailyReset(DateTime lastReset, int days = 1);
bool CanResetCooltime(DateTime lastReset, float cooltime);  // a cool time of 0 is over at once
bool TryDailyReset(DateTime& lastReset);                    // when it is time, that becomes now
bool TryCooltimeReset(DateTime& lastReset, float cooltime);
int GetResetCount(DateTime lastReset, float cooltime);  // whole cool times since then
DateTime GetEndDate(DateTime lastReset, float cooltime);

template <class R>
DateTime LastReset(const R& record) {
    if constexpr (requires { R::InMilliseconds; })
        return DateTime::FromUnixMs(record.lastResetTime).ToLocal();
    else
        return DateTime::FromUnixSeconds(record.lastResetTime).ToLocal();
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
bool Reset(R& record) {  // whether it was time
    if (!CanReset(record)) return false;
    if constexpr (requires { R::InMilliseconds; })
        record.lastResetTime = Now().UnixMs();
    else
        record.lastResetTime = Now().UnixSeconds();
    if constexpr (requires { record.OnReset(); }) record.OnReset();
    return true;
}

}  // namespace ResetCalculator
