// A countdown for screens: until an offer ends, a quest resets or stamina recovers. It ticks once per second,
// recomputes the remaining time from the game's clock, and stops when its owner is destroyed.
//     timer.Start(offer.GetEndDate(), {this, &Offer::ShowRemaining}, {this, &Offer::Reload});
#pragma once

#include "Data/ResetCalculator.h"
#include "Engine/Scope.h"

class TimerInstance {
  public:
    // Calls `refresh` twice: first with zero time left, then with the new time. If `end` has passed, the timer does not
    // start and `complete` is not called, unless it was still running to that end.
    void Start(DateTime end, Action<> refresh, Action<> complete = {});
    void Start(DateTime end);  // Keeps the current callbacks.
    void Start(TimeSpan span) { Start(ResetCalculator::Now() + span); }

    // Counts down to a record's next reset, then resets it and calls `complete`; immediately if the reset is due.
    // The record is looked up on demand: timer.Start([] { return &Role().weekShop; }, ...)
    template <std::invocable Find>
    void Start(Find record, Action<> refresh, Action<> complete) {
        auto renew = [record, complete] {
            if (auto* found = record()) ResetCalculator::Reset(*found);
            complete();
        };
        auto* found = record();
        DateTime end = found ? ResetCalculator::GetEndDate(*found) : DateTime();
        if (ResetCalculator::Now() >= end)
            renew();
        else
            Start(end, std::move(refresh), renew);
    }

    void Stop();      // Calls `refresh` and `stopped`, even if the timer is not running.
    void Complete();  // Ends the countdown as if it had expired.

    DateTime StartTime() const { return start; }
    DateTime EndTime() const { return end; }
    TimeSpan RemainTime() const { return remain; }
    TimeSpan TotalTime() const { return end - start; }
    bool IsRunning() const { return remain > TimeSpan(); }
    float Progress() const;                                     // The remaining fraction, 0 to 1.
    std::string ToStringFormat(std::string_view format) const;  // Formats the remaining time: R"(hh\:mm\:ss)"
    std::string ToString() const { return ToStringFormat(R"(mm\:ss)"); }

    Action<> started, stopped;

  private:
    Task<> Run();

    DateTime start, end;
    TimeSpan remain;
    Action<> refresh, complete;
    Scope running;
};
