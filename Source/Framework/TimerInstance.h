// A count-down that a screen shows: until an offer ends, a quest renews itself, stamina is back. It ticks once a second
// and always counts anew from the game's clock. It ends with its owner.
//     timer.Start(offer.GetEndDate(), {this, &Offer::ShowRemaining}, {this, &Offer::Reload});
#pragma once

#include "Data/ResetCalculator.h"
#include "Engine/Scope.h"

class TimerInstance {
  public:
    // The first call of `refresh` still sees no time left, the next one the new time. Towards a moment that has passed
    // the timer doesn't start, and `complete` isn't called.
    void Start(DateTime end, Action<> refresh, Action<> complete = {});
    void Start(DateTime end);  // with the calls that it has
    void Start(TimeSpan span) { Start(ResetCalculator::Now() + span); }

    // Until a record renews itself, which it then does. If that is due, it does so at once, and `complete` is called.
    // The record is looked up when it is needed: timer.Start([] { return &Role().weekShop; }, ...)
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

    void Stop();      // `refresh` and `stopped` are called, also when it doesn't run
    void Complete();  // as if the time were over

    DateTime StartTime() const { return start; }
    DateTime EndTime() const { return end; }
    TimeSpan RemainTime() const { return remain; }
    TimeSpan TotalTime() const { return end - start; }
    bool IsRunning() const { return remain > TimeSpan(); }
    float Progress() const;                                     // the part that is left, 0 to 1
    std::string ToStringFormat(std::string_view format) const;  // the time that is left: R"(hh\:mm\:ss)"
    std::string ToString() const { return ToStringFormat(R"(mm\:ss)"); }

    Action<> started, stopped;

  private:
    Task<> Run();

    DateTime start, end;
    TimeSpan remain;
    Action<> refresh, complete;
    Scope running;
};
