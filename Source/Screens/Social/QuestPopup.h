// The daily quests and the achievements, opened from the battle tab.
#pragma once

struct QuestParam {
    int CurrentTabIndex = 0;  // 0 is the daily tab, 1 the achievements.
};
