// The rules of the recruit show, without its widgets: the phase that the show is in, and the timeline of one day.
// The server has already decided every reward; RecruitGivePage only plays them.
#pragma once

#include "Data/RecruitRoll.h"

struct RecruitShow {
    //     Begin -> Running day 1 -> Free -> Running day 2 ... -> End -> Begin
    enum class Phase { Begin, Running, Free, End };

    RecruitDays DayFixedRewards;  // Empty until a recruit is bought.
    int CurrentDays = 0;          // The running day, from 1; between days, the next one.
    int CurrentArriveCount = 0;
    bool IsRunning = false;

    Phase GetPhase() const;
    int GetMaxDays() const { return static_cast<int>(DayFixedRewards.size()); }
    int FreeCount() const;                   // The arrivals that earn the next day.
    bool IsLastDay() const;                  // No day can follow, however many runners arrive.
    std::vector<FixedReward> Given() const;  // The rewards of all days, without the fake ones.

    const std::vector<RecruitReward>* StartDay(int day);  // Returns its runners, or null if it can't start now.
    void EndDay();
};

struct RecruitTiming {       // In seconds.
    float duration = 3;      // A runner's base time.
    float unitDelay = 0.2f;  // Between two starts.
    float endDuration = 1;   // From the runners' stop to their removal.

    float RunTime() const { return duration * 1.15f; }  // To the destination, a little beyond the finish line.
};

struct RecruitEvent {
    enum class Kind { Start, Arrive, Close, Stop, End };  // At Stop the runners halt; at End they are removed.
    float time = 0;
    Kind kind{};
    size_t runner = 0;  // Only for Start and Arrive.
};

// Returns the events in order of time, for runners that start in the given order. Fake runners never arrive, and the
// others always do, whatever the timing.
std::vector<RecruitEvent> PlanRecruitDay(const std::vector<RecruitReward>& runners, const RecruitTiming& timing);
