// A player's progress in daily quests, achievements, live-streaming quests, social quests and invitations.
#pragma once

#include <cstdint>
#include <vector>

#include "Data/Enums.h"
#include "Data/Lists.h"
#include "Data/ResetCalculator.h"
#include "Engine/OrderedMap.h"

struct GDDailyQuestItem {
    EQuest id{};
    int count = 0;
    bool isRewarded = false;
};

struct GDDailyQuestBoxItem {
    int id = 0;
    bool isRewarded = false;
};

struct GDDailyQuest {
    int point = 0;
    // Holds only quests with recorded progress. After a reset that is the login quest alone.
    std::vector<GDDailyQuestItem> questList;
    std::vector<GDDailyQuestBoxItem> questBoxList;
    int64_t lastResetTime = 0;

    // The pointer leads into questList, so don't keep it across a change of the list or a call of
    // OnReset. It is null for a quest without an entry.
    const GDDailyQuestItem* GetQuest(EQuest id) const { return Find(questList, &GDDailyQuestItem::id, id); }
    const GDDailyQuestBoxItem* GetQuestBox(int id) const { return Find(questBoxList, &GDDailyQuestBoxItem::id, id); }
    bool IsRewarded(EQuest id) const { return GetQuest(id) && GetQuest(id)->isRewarded; }
    bool CanReward(EQuest id) const;

    ResetPeriod Period() const { return ResetPeriod::Daily(); }
    void OnReset();  // Also counts the new day's login.
};

struct GDAchievementQuestItem {
    EQuest id{};
    // Moves past the table's last step once that is claimed: with a maximum step of 3, a value of
    // 4 means the end.
    int step = 0;  // The step in progress.
    int count = 0;
    int notifiedStep = 0;

    bool IsEnd() const;  // All steps are claimed.
    bool CanReward() const;
};

struct GDAchievementQuest {
    std::vector<GDAchievementQuestItem> questList;

    const GDAchievementQuestItem* GetQuest(EQuest id) const { return Find(questList, &GDAchievementQuestItem::id, id); }
    // An id without a table row also counts as ended, so it is never claimable.
    bool IsEnd(EQuest id) const { return GetOrNew(id).IsEnd(); }
    bool CanReward(EQuest id) const { return GetOrNew(id).CanReward(); }

  private:
    GDAchievementQuestItem GetOrNew(EQuest id) const {
        return GetQuest(id) ? *GetQuest(id) : GDAchievementQuestItem{id};
    }
};

struct GDLiveQuest {
    int id = 0;
    int count = 0;
    bool isRewarded = false;
    int64_t lastResetTime = 0;
};

struct GDSocialQuest {
    int count = 0;
    bool isRewarded = false;
    int64_t lastResetTime = 0;
};

struct GDInviteInfo {
    int inviteTimes = 0;            // Today's count.
    // A key alone proves nothing: an entry with value 0 is still unclaimed, so test the value.
    OrderedMap<int, int> claimIds;  // A value above 0 means claimed.
    int64_t lastResetTime = 0;

    ResetPeriod Period() const { return ResetPeriod::Daily(); }
    // Leaves lastResetTime as it is.
    void OnReset() {
        inviteTimes = 0;
        claimIds.clear();
    }
};
