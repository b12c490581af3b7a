/*
 * Decides from a player's progress and the quest tables which rewards can be claimed, and starts a
 * new day of daily quests.
 */
#include "Protocol/Quests.h"

#include "Data/Tables/Quests.h"

bool GDDailyQuest::CanReward(EQuest id) const {
    const auto* row = Table::DailyQuest::Get(id);
    const auto* quest = GetQuest(id);
    // Without an entry the progress counts as zero, so only a quest that needs nothing is
    // claimable.
    return row && (quest ? quest->count >= row->NeedCount && !quest->isRewarded : row->NeedCount <= 0);
}

void GDDailyQuest::OnReset() {
    questBoxList.clear();
    questList = {{.id = EQuest::Login, .count = 1}};
    point = 0;
}

bool GDAchievementQuestItem::IsEnd() const {
    const auto* row = Table::AchievementQuest::Get(id);
    return !row || step > row->GetMaxStep();
}
bool GDAchievementQuestItem::CanReward() const {
    // IsEnd comes first because it also rules out a missing row, which would be dereferenced here.
    return !IsEnd() && count >= Table::AchievementQuest::Get(id)->GetNeedCount(step);
}
