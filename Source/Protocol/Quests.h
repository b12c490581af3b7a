// How far a player is with the tasks of the day, achievements, live streaming, social tasks and invitations.
#pragma once

#include <cstdint>
#include <vector>

#include "Data/Enums.h"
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
    std::vector<GDDailyQuestItem> questList;
    std::vector<GDDailyQuestBoxItem> questBoxList;
    int64_t lastResetTime = 0;
};

struct GDAchievementQuestItem {
    EQuest id{};
    int step = 0;  // the one in progress
    int count = 0;
    int notifiedStep = 0;
};

struct GDAchievementQuest {
    std::vector<GDAchievementQuestItem> questList;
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
    int inviteTimes = 0;           // today
    OrderedMap<int, int> claimIds;  // above 0: claimed
    int64_t lastResetTime = 0;
};
