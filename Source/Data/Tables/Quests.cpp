/*
 * Registers the quest tables and answers lookups on them: an achievement's count at a step, the
 * daily reward with the highest NeedPoint, and a social quest by type.
 */
#include "Data/Tables/Quests.h"

#include "Data/Lists.h"
#include "Data/TableInfo.h"

namespace Table {

REGISTER_TABLE(AchievementQuest);
REGISTER_TABLE(DailyQuest);
REGISTER_TABLE(DailyQuestReward);
REGISTER_TABLE(GameLiveQuest);
REGISTER_TABLE(SocialQuest);
REGISTER_TABLE(ShareQuest);
REGISTER_TABLE(InviteReward);

int AchievementQuest::GetNeedCount(int step) const { return Entry(NeedCount, step); }

const DailyQuestReward* DailyQuestReward::Last() {
    // Equal maxima give the first row; an empty table gives null.
    auto last = std::ranges::max_element(Items(), {}, &DailyQuestReward::NeedPoint);
    return last == Items().end() ? nullptr : &*last;
}

const SocialQuest* SocialQuest::GetByType(int type) {
    auto quest = std::ranges::find(Items(), type, &SocialQuest::Type);
    return quest == Items().end() ? nullptr : &*quest;
}

}  // namespace Table
