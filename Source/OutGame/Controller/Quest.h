// Server actions that claim the rewards of quests and achievements.
#pragma once

#include <vector>

#include "Data/Enums.h"
#include "Data/Reward.h"
#include "Engine/OrderedMap.h"
#include "Engine/Task.h"

namespace Table {
struct DailyQuestReward;
}

namespace Controller {

class Quest {
  public:
    // These wait until the player has closed the rewards. Quest points have no popup.
    static Task<bool> DailyReward(EQuest quest);
    static Task<bool> LiveReward(int tableDataId);

    // These return while their rewards are showing.
    static Task<bool> AchievementRewardAll();
    static Task<bool> DailyBoxReward(const Table::DailyQuestReward& box);

    // These leave the presentation to the caller.
    static Task<std::vector<FixedReward>> AchievementReward(EQuest achievement);  // Empty if refused.
    static Task<bool> SocialQuestReward(int tableDataId);
    static Task<bool> ShareQuestReward(int tableDataId);

    static Task<bool> SetSocialQuest(OrderedMap<int, int> counters);  // Reports the game club's counters.
};

}  // namespace Controller
