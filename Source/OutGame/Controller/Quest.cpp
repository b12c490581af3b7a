/*
 * Sends quest and achievement commands to the server through the helpers in Requests.h. The
 * methods differ in what follows the reply: Claim waits for the popups, a detached presentation
 * lets the method return at once, and the others only pass the result back. What was granted comes
 * from the reply; the table cells merely go along to the presentation.
 */
#include "OutGame/Controller/Quest.h"

#include "Data/RewardRoll.h"
#include "OutGame/Controller/Requests.h"

namespace Controller {

// A missing row gives an empty list, so the command is still sent and the refusal comes from the
// server.
template <class Row>
static std::vector<Reward> RewardsOf(const Row* row) {  // The server refuses a quest without a row.
    return row ? std::vector{row->Reward_1} : std::vector<Reward>();
}

Task<bool> Quest::DailyReward(EQuest quest) {
    return Claim(Quest_DailyReward{static_cast<int>(quest)}, RewardsOf(Table::DailyQuest::Get(quest)),
                 OnRefusal::ToastAndLogIn);
}

Task<bool> Quest::LiveReward(int tableDataId) {
    return Claim(Quest_LiveQuestReward{tableDataId}, RewardsOf(Table::GameLiveQuest::Get(tableDataId)));
}

Task<bool> Quest::AchievementRewardAll() {
    auto reply = co_await RequestRewards(Quest_AchievementAllReward{});
    if (reply) RewardController::ShowRewardSingle(Rewards::GroupBy(RewardController::Granted(reply->reward))).Detach();
    co_return reply.has_value();
}

Task<bool> Quest::DailyBoxReward(const Table::DailyQuestReward& box) {
    auto reply = co_await RequestRewards(Quest_DailyBoxReward{box.Id});
    // Present puts the rewards into MissedRewards if the player has left the lobby by now.
    if (reply) Present(box.Rewards, reply->reward);
    co_return reply.has_value();
}

Task<std::vector<FixedReward>> Quest::AchievementReward(EQuest achievement) {
    auto reply = co_await Request(Quest_AchievementReward{static_cast<int>(achievement)});
    co_return reply ? RewardController::Granted(reply->reward) : Rewards::List();
}

Task<bool> Quest::SocialQuestReward(int tableDataId) { return Succeeds(Quest_SocialReward{tableDataId}); }
Task<bool> Quest::ShareQuestReward(int tableDataId) { return Succeeds(Quest_ShareQuestReward{tableDataId}); }

// Uses Send directly, without the repeat check and the balance comparison that Request adds.
Task<bool> Quest::SetSocialQuest(OrderedMap<int, int> counters) {
    auto reply = co_await Send(Quest_SetSocialQuest{std::move(counters)});
    if (reply.code > 0) ShowError(reply.error);  // The player didn't ask for this, so a lost connection is no news.
    co_return reply.Ok();
}

}  // namespace Controller
