/*
 * Keeps the progress of a recruit show over its days and plans the timeline of a single day.
 * StartDay raises the running flag and hands out the day's runners, EndDay lowers it and moves on
 * to the next day, and GetPhase derives the phase from these fields. PlanRecruitDay touches none
 * of this state.
 */
#include "Screens/Shop/RecruitShow.h"

#include "Data/Tables/Collection.h"

// With three days and none running, day 0 is Begin, 1 to 3 are Free and 4 is End.
RecruitShow::Phase RecruitShow::GetPhase() const {
    if (IsRunning) return Phase::Running;
    if (CurrentDays < 1) return Phase::Begin;
    return CurrentDays <= GetMaxDays() ? Phase::Free : Phase::End;
}

int RecruitShow::FreeCount() const {
    const auto* row = Table::Recruit::Get(CurrentDays);
    // A day without a row, such as one beyond the table, takes the count of the first row.
    return (row ? *row : Table::Recruit::Items().front()).NeedCount;
}

bool RecruitShow::IsLastDay() const { return CurrentDays >= std::ssize(Table::Recruit::Items()); }

std::vector<FixedReward> RecruitShow::Given() const {
    std::vector<FixedReward> given;
    for (const auto& day : DayFixedRewards) {
        for (const RecruitReward& runner : day)
            if (!runner.IsFake) given.push_back(runner.Fixed());
    }
    return given;
}

const std::vector<RecruitReward>* RecruitShow::StartDay(int day) {
    if (IsRunning || day < 1 || day > GetMaxDays()) return nullptr;
    IsRunning = true;
    CurrentDays = day;
    CurrentArriveCount = 0;
    return &DayFixedRewards[static_cast<size_t>(day - 1)];
}

void RecruitShow::EndDay() {
    // The exchange lets a second call do nothing, so a day is counted only once.
    if (std::exchange(IsRunning, false)) ++CurrentDays;
}

std::vector<RecruitEvent> PlanRecruitDay(const std::vector<RecruitReward>& runners, const RecruitTiming& timing) {
    using enum RecruitEvent::Kind;
    constexpr float ArrivalShare = 1.05f, CloseLead = 0.25f, CloseTime = 0.4f;

    // Ten runners with the default timing close at 3 + 2 - 0.25 = 4.75 s, stop at 5.15 s and end
    // at 6.15 s.
    float close = timing.duration + timing.unitDelay * static_cast<float>(runners.size()) - CloseLead;
    float stop = close + CloseTime;
    std::vector<RecruitEvent> events;
    for (size_t i = 0; i < runners.size(); ++i) {
        float start = timing.unitDelay * static_cast<float>(i);
        events.push_back({start, Start, i});
        if (!runners[i].IsFake) events.push_back({std::min(start + timing.duration * ArrivalShare, stop), Arrive, i});
    }
    events.insert(events.end(), {{close, Close}, {stop, Stop}, {stop + timing.endDuration, End}});
    // An arrival capped to the stop time was inserted before Stop, and the stable sort keeps it
    // there.
    std::ranges::stable_sort(events, {}, &RecruitEvent::time);
    return events;
}
