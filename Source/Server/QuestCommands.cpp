// Commands for quests, the wave pass, the wave road and rankings.
#include <set>

#include "Data/Tables/Progress.h"
#include "Data/Tables/Quests.h"
#include "Data/Tables/Waves.h"
#include "Protocol/Pushes.h"
#include "Server/GameServer.h"
#include "Server/Modules.h"

using enum EErrorCode;

namespace {

// Limits the list only; the player's own rank may lie beyond it.
constexpr int ListedRanks = 200;

// ---- quests ---------------------------------------------------------------------------------------------------------

RespSyncReward ClaimDaily(Player& player, const Quest_DailyReward& command) {
    const auto& row = Demand(Table::DailyQuest::Get(static_cast<EQuest>(command.configId)));
    GDDailyQuest& today = player.role.dailyQuest;
    // Checked before the count, so that a repeated claim is always refused as already rewarded.
    Demand(!today.IsRewarded(row.Id), QUEST_AREALDY_REWARDED);
    Demand(today.CanReward(row.Id), QUEST_NEEDCOUNT);
    FindOrAdd(today.questList, row.Id).isRewarded = true;
    return {.reward = player.Grant({row.Reward_1})};
}

RespSyncReward OpenDailyBox(Player& player, const Quest_DailyBoxReward& command) {
    const auto& row = Demand(Table::DailyQuestReward::Get(command.configId));
    // This may add the box before the checks, which is harmless because a refusal undoes it.
    GDDailyQuestBoxItem& box = FindOrAdd(player.role.dailyQuest.questBoxList, row.Id);
    Demand(!box.isRewarded, QUEST_AREALDY_REWARDED);
    // Points are compared, not spent, so one day's points can open several boxes.
    Demand(player.role.dailyQuest.point >= row.NeedPoint, QUEST_DAILY_BOX_NEEDPOINT);
    box.isRewarded = true;
    return {.reward = player.Grant(row.Rewards)};
}

// Claims one step. The count carries over to the next step.
bool ClaimStep(Player& player, const Table::AchievementQuest& row, Rewards::List& rewards) {
    // Only rolls the reward and leaves granting to the caller, which can then merge several steps
    // into one grant. Returns false, with nothing changed, if no step is due.
    GDAchievementQuest& achievements = player.role.achievementQuest;
    if (!achievements.CanReward(row.Id)) return false;
    ++FindOrAdd(achievements.questList, row.Id).step;
    std::ranges::copy(player.Roll({row.Reward_1}), std::back_inserter(rewards));
    return true;
}

RespSyncReward ClaimAchievement(Player& player, const Quest_AchievementReward& command) {
    const auto& row = Demand(Table::AchievementQuest::Get(static_cast<EQuest>(command.configId)));
    // ClaimStep() reports only that nothing is due, so a finished achievement needs its own check
    // to get its own error.
    Demand(!player.role.achievementQuest.IsEnd(row.Id), QUEST_ACHIEVEMENT_FINISH_STEP);
    Rewards::List rewards;
    Demand(ClaimStep(player, row, rewards), QUEST_NEEDCOUNT);
    return {.reward = player.Grant(rewards)};
}

RespSyncReward ClaimAchievements(Player& player, const Quest_AchievementAllReward&) {
    Rewards::List rewards;
    // Takes every due step of each achievement. The inner loop ends because each claim raises the
    // step that CanReward() judges, until the count no longer suffices.
    for (const Table::AchievementQuest& row : Table::AchievementQuest::Items())
        while (ClaimStep(player, row, rewards)) {
        }
    Demand(!rewards.empty(), QUEST_NEEDCOUNT);
    return {.reward = player.Grant(Rewards::GroupBy(rewards))};
}

RespSyncReward ClaimLive(Player& player, const Quest_LiveQuestReward& command) {
    const auto& row = Demand(Table::GameLiveQuest::Get(command.configId));
    // A quest without an entry has counted nothing yet, so it is refused like one whose count is
    // too low.
    GDLiveQuest& quest = Demand(player.role.liveQuest.Get(row.id), QUEST_NEEDCOUNT);
    Demand(!quest.isRewarded, QUEST_AREALDY_REWARDED);
    Demand(quest.count >= row.needCount, QUEST_NEEDCOUNT);
    quest.isRewarded = true;
    return {.reward = player.Grant({row.Reward_1, row.Reward_2, row.Reward_3})};
}

RespSyncReward ClaimSocial(Player& player, const Quest_SocialReward& command) {
    const auto& row = Demand(Table::SocialQuest::Get(command.configId));
    GDSocialQuest& quest = Demand(player.role.socialQuest.Get(row.Id), QUEST_NEEDCOUNT);
    Demand(!quest.isRewarded, QUEST_AREALDY_REWARDED);
    Demand(player.role.SocialQuestCanReward(row.Id), QUEST_NEEDCOUNT);
    quest.isRewarded = true;
    return {.reward = player.Grant({row.Reward_1})};
}

RespSyncReward ClaimShare(Player& player, const Quest_ShareQuestReward& command) {
    const auto& row = Demand(Table::ShareQuest::Get(command.configId));
    // The claim is kept as a statistic instead of a quest entry: for row 3 it is "share_quest_3",
    // where 0 means unclaimed.
    int64_t& claimed = player.role.statistics[fmt::format("share_quest_{}", row.Id)];
    Demand(claimed == 0, QUEST_AREALDY_REWARDED);
    // Invitations aren't used up, so the same total serves every row.
    Demand(player.role.inviteCount >= row.NeedCount, QUEST_NEEDCOUNT);
    claimed = 1;
    return {.reward = player.Grant({row.Reward_1})};
}

void SetSocial(Player& player, const Quest_SetSocialQuest& command) {
    for (const auto& [id, count] : command.quest) {
        const Table::SocialQuest* row = Table::SocialQuest::Get(id);
        // Unknown ids are skipped, so that the other counts still apply. An existing entry keeps
        // its claimed flag and reset time, and only its count is replaced, even by a lower one.
        // The client's number is limited: with a NeedPoint of 5, 9 is stored as 5 and -1 as 0.
        if (row)
            player.role.socialQuest.emplace(id, 0, false, Now()).first->second.count =
                std::clamp(count, 0, row->NeedPoint);
    }
}

// ---- the wave pass --------------------------------------------------------------------------------------------------

void Boost(Player& player, const WavePass_Boost&) {
    const auto& settings = Table::WavePassConfig::Get();
    GDRole& role = player.role;
    Demand(role.IsWavePassBoostable(), WAVE_PASS_NOT_ENOUGH_BOOST_COUNT);
    // The boost below is set, not added, so a new one during a running boost would waste what is
    // left of it.
    Demand(!role.IsBoost(), WAVE_PASS_ALREADY_BOOST);
    role.IncStatisticsToday("wave_pass_ads");
    role.wavePass.boostTimes = settings.WavePassBoostTimeNew;
    player.CountAd();
}

WavePass_RewardR ClaimPass(Player& player, const WavePass_Reward&) {  // Claims everything that is due.
    WavePass_RewardR reply;
    // Marks the levels as claimed and fills reply.configId in the same call, so it must run just
    // once per command. If it returns nothing, the command is refused.
    std::vector<Reward> rewards = player.TakePassRewards(reply.configId);
    Demand(!rewards.empty(), WAVE_PASS_ALREADY_REWARDED);
    reply.reward = player.Grant(Rewards::GroupBy(player.Roll(rewards)));
    return reply;
}

RespSyncReward ClaimRoad(Player& player, const WavePass_RoadReward& command) {
    const auto& row = Demand(Table::WaveRoad::Get(command.configId));
    GDRole& role = player.role;
    // Wave group 2 has its own list of claimed stops; all other groups share one.
    auto& road = row.WaveGroup == 2 ? role.waveRoadHardRewarded : role.waveRoadRewarded;
    GDWaveRoadItem& stop = FindOrAdd(road, row.Id, &GDWaveRoadItem::configId);
    Demand(!stop.isRewarded, WAVE_ROAD_ALREADY_REWARDED);
    // Reaching the wave is enough: a stop at wave 30 opens with a best wave of 30, but not with
    // 29.
    Demand(role.GetOrNewWaveGroup(row.WaveGroup).bestWave >= row.Wave, WAVE_ROAD_NOT_ARRIVED_WAVE);
    stop.isRewarded = true;
    return {.reward = player.Grant({row.WaveReward})};
}

// ---- rankings -------------------------------------------------------------------------------------------------------

// Names and looks may have changed since the battle. The computer keeps its own.
void ShowAsNow(const GameServer& server, GDRankingPlayerData& entry) {
    const Player* player = server.Look(entry.roleId);
    // Entries without a player on this server keep the name and look stored with the battle.
    if (!player) return;
    GDSimpleRole now = player->Summary();
    entry.nickname = now.name;
    entry.avatarUrl = now.avatar;
    entry.profileId = now.profileId;
    entry.frameId = now.frameId;
    entry.level = now.lv;
    entry.hasVIP = now.vIP;
    entry.hasVVIP = now.vVIP;
}

// Each team is listed once, with its best battle.
Rank_ScoreListR Rank(Player& player, const Rank_ScoreList& command) {
    // Points into the players' records, which stay unchanged while this runs. Team-mates may each
    // hold an entry for the same battle, so a team can occur several times here.
    std::vector<const GDRankingData*> best;
    for (const auto& [id, other] : player.server.Players()) {
        if (const auto* entry = other.file.best.Get(command.rankType)) best.push_back(entry);
    }
    // Equal scores keep the order of Players().
    std::ranges::stable_sort(best, std::greater(), &GDRankingData::score);

    Rank_ScoreListR reply;
    std::set<std::set<int64_t>> teams;
    for (const GDRankingData* entry : best) {
        // A set, so that the order of the players within an entry doesn't matter.
        std::set<int64_t> team;
        for (const GDRankingPlayerData& one : entry->players) team.insert(one.roleId);
        // Scores are falling, so a team's first entry is its best one and later ones are dropped.
        if (!teams.insert(team).second) continue;
        // `teams` already includes this team, so its size is the rank. With scores of 90 for
        // players 1 and 2, 90 for 2 and 1, and 70 for 1 alone, the ranks are 1, none and 2. A team
        // in place 250 is not listed, but its members still get it as myRank. Only the first match
        // counts as the player's own, which is their best team.
        bool isListed = std::ssize(teams) <= ListedRanks, isMine = !reply.myRank && team.contains(player.role.id);
        if (!isListed && !isMine) continue;
        // A copy, because the rank and the current names must not get into another player's
        // record.
        GDRankingData ranked = *entry;
        ranked.rank = static_cast<int>(teams.size());
        for (GDRankingPlayerData& one : ranked.players) ShowAsNow(player.server, one);
        // Must come before the list entry, which moves `ranked` away.
        if (isMine) reply.myRank = ranked;
        if (isListed) reply.rankList.push_back(std::move(ranked));
    }
    return reply;
}

}  // namespace

// Connects each command type to its handler. The handlers refuse by throwing from Demand(), so
// they return only on success.
void AddQuestCommands(GameServer& server) {
    server.On<Quest_DailyReward>(ClaimDaily);
    server.On<Quest_DailyBoxReward>(OpenDailyBox);
    server.On<Quest_AchievementReward>(ClaimAchievement);
    server.On<Quest_AchievementAllReward>(ClaimAchievements);
    server.On<Quest_LiveQuestReward>(ClaimLive);
    server.On<Quest_SocialReward>(ClaimSocial);
    server.On<Quest_ShareQuestReward>(ClaimShare);
    server.On<Quest_SetSocialQuest>(SetSocial);
    server.On<Quest_TestNotify>([](Player& player, const Quest_TestNotify& command) {
        // Lets a client trigger this notification for itself, on development servers only. It
        // changes no quest.
        Demand(player.server.settings.development, UNKOWN_ERROR);
        player.server.Push(player.role.id, AchievementNotify{command.configId, command.step});
    });
    server.On<WavePass_Boost>(Boost);
    server.On<WavePass_Reward>(ClaimPass);
    server.On<WavePass_RoadReward>(ClaimRoad);
    server.On<Rank_ScoreList>(Rank);
}
