// Commands for the player's account: login, name and avatar, stamina, tutorials and one-time rewards.
#include "Data/ResetCalculator.h"
#include "Data/Tables/Battle.h"
#include "Data/Tables/Collection.h"
#include "Data/Tables/Items.h"
#include "Data/Tables/Players.h"
#include "Data/Tables/Progress.h"
#include "Data/Tables/Quests.h"
#include "Data/Tables/Shops.h"
#include "Engine/Utf8.h"
#include "Server/GameServer.h"
#include "Server/Modules.h"
#include "Server/SamplePlayer.h"

using enum EErrorCode;

namespace {

constexpr size_t MaxTextBytes = 2000;  // For any text from a client.
// A record is copied for each command and saved whole, so these bounds stay close to what the client stores.
constexpr size_t MaxConfigBytes = 16'000;
// Together these bound customData at 100 * 100 = 10,000 bytes of keys and values.
constexpr size_t MaxCustomEntries = 100, MaxCustomEntryBytes = 100;
constexpr size_t MaxReasonBytes = 600;
constexpr size_t MaxSummaries = 100;  // Per reply.
constexpr size_t MaxReports = 100;    // Per reported player.
constexpr int64_t ReportSeconds = 7 * 86400;

// HasLoggedIn is read before player.LogIn, which changes its answer. The sample is therefore made
// on the first login alone, and only if the server's settings ask for it.
void LogIn(Player& player, const Role_Login& command) {
    Demand(command.platform.size() <= MaxTextBytes, LOADUSER_FAILED);
    bool isNew = !player.HasLoggedIn();
    player.LogIn(command);
    if (isNew && player.server.settings.samplePlayers) MakeSample(player);
}

// ---- stamina, name and avatar ---------------------------------------------------------------------------------------

void BuyStamina(Player& player, const Role_BuyStamina& command) {
    const auto& stamina = Table::StaminaConfig::Get();
    GDRole& role = player.role;
    if (command.isPaid) {
        // Read before the increment, because it is the index of the price: the day's first paid
        // purchase takes entry 0, the third takes entry 2. Incrementing first would pass over the
        // first entry.
        auto before = static_cast<int>(role.GetStatisticsByToday("paid_stamina"));
        player.Pay(ItemType::Diamond, EntryOrLast(Table::CostConfig::Get().BuyStaminaCostNew, before));
        role.IncStatisticsToday("paid_stamina");
    } else {
        Demand(role.adsStaminaCount < stamina.StaminaAdsCount, STAMINA_FULL_ADS_COUNT);
        ++role.adsStaminaCount;
        role.IncStatisticsToday("ads_stamina");
        player.CountAd();
    }
    player.role.AddItem(ItemType::Stamina, command.isPaid ? stamina.PaidStaminaGiveCount : stamina.AdsStaminaGiveCount);
}

// All checks come before the payment, so a refused name costs nothing. The player's current name
// is compared ahead of the loop over the server's players, which would otherwise meet this player
// too and report the name as a duplicate.
void ChangeName(Player& player, const Role_ChangeNickName& command) {
    const auto& rules = Table::NicknameConfig::Get();
    std::string& name = player.role.userInfo.name;
    // The length is in UTF-16 units, so a character outside the Basic Multilingual Plane, such as
    // many emoji, counts as two.
    auto letters = static_cast<int>(Utf8::Utf16Length(command.nickName));
    Demand(letters >= rules.MinLength && letters <= rules.MaxLength, NICKNAME_INVALID_LENGTH);
    Demand(!Table::NicknameConfig::HasInvalidCharacter(command.nickName), NICKNAME_INVALID_CHARACTER);
    Demand(!Table::BanWord::IsBanned(command.nickName), NICKNAME_INVALID_WORD);
    Demand(command.nickName != name, NICKNAME_SAME_NAME);
    for (const auto& [id, other] : player.server.Players()) {
        Demand(other.role.userInfo.name != command.nickName, NICKNAME_DUPLICATE);
    }
    // A first name is free, since the old one is still empty. After that, the lifetime count of
    // paid renames picks the price, so the first paid rename takes entry 0.
    if (!name.empty()) {
        auto before = static_cast<int>(player.role.GetStatistics("paid_rename"));
        player.Pay(ItemType::Diamond, EntryOrLast(Table::CostConfig::Get().ChangeNickNameCostNew, before));
        player.role.IncStatistics("paid_rename");
    }
    name = command.nickName;
}

// Serves both profileList and frameList. An entry that is present but not yet rewarded does not
// count.
template <class List>
bool HasWon(const List& list, int id) {
    return std::ranges::any_of(list, [id](const auto& one) { return one.id == id && one.isRewarded; });
}

// Profile 0 needs no reward, so a player can always go back to it. Choosing a profile also clears
// the flag that Role_UseSyncAvatar sets, so the later of the two choices wins.
void ChangeProfile(Player& player, const Role_ChangeProfile& command) {
    Demand(command.profileId == 0 || HasWon(player.role.profileList, command.profileId), PROFILE_NOT_REWARDED);
    player.role.currentProfileId = command.profileId;
    player.role.statistics["sync_avatar"] = 0;
}

void ChangeFrame(Player& player, const Role_ChangeFrame& command) {
    Demand(command.frameId == -1 || HasWon(player.role.frameList, command.frameId), PROFILE_NOT_REWARDED);
    player.role.currentFrameId = command.frameId;
}

// Changes nothing on the player. The text passes exactly when masking leaves it as it was;
// otherwise the reply carries the masked version.
Role_CheckContentR CheckContent(Player&, const Role_CheckContent& command) {
    Demand(command.content.size() <= MaxTextBytes, UNKOWN_ERROR);
    std::string masked = Table::BanWord::Masked(command.content);
    return {.pass = masked == command.content, .content = masked};
}

// ---- tutorials ------------------------------------------------------------------------------------------------------

RespSyncReward CompleteTutorial(Player& player, const Role_CompleteTutorial& command) {
    const auto& tutorial = Demand(Table::Tutorial::Get(static_cast<ETutorial>(command.tutorialId)));
    auto& done = player.role.tutorialList;
    Demand(std::ranges::count(done, tutorial.Id) == 0, TUTORIAL_ALEADY_COMPLETED);
    bool endsASkip = tutorial.Id == ETutorial::TutorialStep_5_2;  // A skip in plan B completes its last step at once.
    Demand(endsASkip || !tutorial.Prev || std::ranges::count(done, tutorial.Prev->Id), TUTORIAL_NOT_COMPLETE_PREV);
    done.push_back(tutorial.Id);
    RespSyncReward reply{.reward = player.Grant(tutorial.Rewards)};
    for (GDRewardData& reward : reply.reward) {
        if (reward.type == ItemType::Unit) reward.ext = 1;  // So far, the player had it only for the tutorials.
    }
    return reply;
}

// Marks the configured steps as done without granting their rewards. CompleteTutorial refuses them
// from then on, so those rewards are given up. Steps already done are passed over, which avoids
// duplicates in tutorialList.
void SkipTutorial(Player& player, const Role_SkipTutorial&) {
    auto& done = player.role.tutorialList;
    for (ETutorial id : Table::TutorialConfig::Get().SkipTutorialIds)
        if (std::ranges::count(done, id) == 0) done.push_back(id);
}

// ---- one-time rewards -----------------------------------------------------------------------------------------------

RespSyncReward DrawLuck(Player& player, const Role_DailyLuck&) {
    Demand(player.role.GetStatisticsByToday("daily_lucky") == 0, QUEST_AREALDY_REWARDED);
    const auto& luck = Demand(Table::DailyLuck::RandomOne(player.server.newSeed()));
    player.role.dailyLuckId = luck.Id;
    player.role.isDailyLuckRewarded = true;
    player.role.IncStatisticsToday("daily_lucky");
    player.CountAd();
    return {.reward = player.Grant({luck.Reward_1})};
}

// The shop's PayFor raises totalIAPCount when it uses up a paid order, so a single delivered money
// purchase opens this reward.
RespSyncReward ClaimFirstPurchase(Player& player, const Role_FirstPurchaseBonus&) {
    Demand(!player.role.isFirstPurchaseRewarded, USER_ALREADY_FIRST_PURCHASE_REWARDED);
    Demand(player.role.totalIAPCount >= 1, USER_FIRST_PURCHASE_NOT_BUY_IAP);
    player.role.isFirstPurchaseRewarded = true;
    return {.reward = player.Grant({Table::ShopConfig::Get().FirstPurchaseReward})};
}

// A row's position in the table is its threshold, whatever its id. The slot counts from 0, so the
// third row has slot 2 and needs inviteTimes of at least 3. claimIds then limits each row to one
// claim.
RespSyncReward ClaimInvitation(Player& player, const Role_ClaimInviteReward& command) {
    const auto& row = Demand(Table::InviteReward::Get(command.configId));
    const auto& rows = Table::InviteReward::Items();
    auto slot = std::ranges::find(rows, row.Id, &Table::InviteReward::Id) - rows.begin();
    GDInviteInfo& invited = player.role.inviteInfo;
    Demand(invited.inviteTimes > slot, QUEST_NEEDCOUNT);
    Demand(!invited.claimIds.contains(row.Id), QUEST_AREALDY_REWARDED);
    invited.claimIds[row.Id] = 1;
    return {.reward = player.Grant({row.Reward_1})};
}

// The settings map a code to its reward as text, which Parse reads. A used code is noted in the
// player's own file, so each player can redeem it once and nobody uses it up for others.
RespSyncReward Redeem(Player& player, const Role_Redeem& command) {
    const std::string* gift = player.server.settings.codes.Get(command.code);
    if (!gift) throw Refusal::WithText(TABLE_DATA_NOT_EXISTS, "refusal_unknown_code");
    Demand(std::ranges::count(player.file.codes, command.code) == 0, QUEST_AREALDY_REWARDED);
    player.file.codes.push_back(command.code);
    Reward reward;
    reward.Parse(*gift);
    return {.reward = player.Grant({reward})};
}

// ---- data stored for the client -------------------------------------------------------------------------------------

void SaveConfig(Player& player, const Role_SaveConfig& command) {
    Demand(KivUtils::O2D(command.config).size() <= MaxConfigBytes, UNKOWN_ERROR);
    player.SetConfig(command.config);
}

// An existing key may be overwritten even when all 100 entries are taken; only a new key needs a
// free place.
void SetCustomData(Player& player, const Role_SetCustomData& command) {
    auto& data = player.role.customData;
    Demand(command.key.size() + command.value.size() <= MaxCustomEntryBytes, UNKOWN_ERROR);
    Demand(data.contains(command.key) || data.size() < MaxCustomEntries, UNKOWN_ERROR);
    data[command.key] = command.value;
}

// Group 1 is always open. Group 2 requires that the whole wave road of group 1 has been claimed,
// and other numbers are refused.
void MoveMode(Player& player, const Role_MoveMode& command) {
    Demand(command.waveGroup == 1 || command.waveGroup == 2, TABLE_DATA_NOT_EXISTS);
    Demand(command.waveGroup == 1 || player.role.IsWaveRoadAllRewarded(1), USER_NOT_CLEAR_NORMAL);
    player.role.currentWaveGroup = command.waveGroup;
    player.role.isActiveDeror = true;
}

// ---- live streaming and other players -------------------------------------------------------------------------------

void CountStreamingDay(Player& player) {
    if (player.role.GetStatisticsByToday("live_day") > 0) return;
    player.role.SetStatisticsToday("live_day", 1);
    player.CountLive(Table::QuestType::StreamingDays, 1);
}

// A repeated start keeps the old liveSince, so the time streamed so far is not lost.
void StartLive(Player& player, const Role_StartLive&) {
    if (!player.IsStreaming()) player.file.liveSince = Now();
    CountStreamingDay(player);
}

// "live_times" counts seconds, and the quests count its whole minutes.
void StopLive(Player& player, const Role_StopLive&) {
    // Asked before the exchange below zeroes liveSince. Without the early return, a stop with no
    // start would count all seconds since time 0.
    bool wasStreaming = player.IsStreaming();
    int64_t seconds = std::max<int64_t>(0, Now() - std::exchange(player.file.liveSince, 0));
    if (!wasStreaming) return;
    CountStreamingDay(player);
    int64_t before = player.role.GetStatisticsByToday("live_times");
    player.role.IncStatisticsToday("live_times", seconds);
    // Subtracting totals in whole minutes carries the remainder from one stream to the next. With
    // 50 seconds before and 80 now, this counts 130 / 60 - 50 / 60 = 2 minutes, where 80 / 60
    // would give 1.
    player.CountLive(Table::QuestType::StreamingDuration, (before + seconds) / 60 - before / 60);
}

// Unknown ids are left out without an error, and so is everything beyond the first 100 found.
// Positions in the reply therefore need not match those in the request.
Role_GetOtherRoleInfoR GetSummaries(Player& player, const Role_GetOtherRoleInfo& command) {
    Role_GetOtherRoleInfoR reply;
    for (int64_t id : command.roleIds) {
        const Player* other = player.server.Look(id);
        if (other && reply.roles.size() < MaxSummaries) reply.roles.push_back(other->Summary());
    }
    return reply;
}

// Reports are kept in the reported player's file, and a player can report the same one again only
// after seven days. This is checked before the pushes, because one command adds an entry for each
// of its types.
void Report(Player& player, const Role_TipOff& command) {
    Demand(!command.tipOffType.empty(), REPORT_EMPTY);
    if (command.reason.size() > MaxReasonBytes) throw Refusal::WithText(UNKOWN_ERROR, "refusal_text_too_long");
    auto& reports = Demand(player.server.Find(command.roleId)).file.reports;
    auto isOver = [](const GDTipOffInfo& report) { return Now() >= report.timeAt + ReportSeconds; };
    Demand(std::ranges::none_of(
               reports,
               [&](const GDTipOffInfo& report) { return report.whistleBlower == player.role.id && !isOver(report); }),
           REPORT_ALREADY_REPORTED);
    std::erase_if(reports, isOver);
    for (const auto& [number, name] : EnumOf<EMTipOff>().values) {
        auto type = static_cast<EMTipOff>(number);
        if (Has(command.tipOffType, type)) reports.push_back({type, command.reason, player.role.id, Now()});
    }
    // New entries are at the back, so this drops the oldest: of 103 entries, the first three go.
    if (reports.size() > MaxReports) reports.erase(reports.begin(), reports.end() - MaxReports);
}

}  // namespace

void AddRoleCommands(GameServer& server) {
    server.On<Role_Login>(LogIn);
    server.On<Role_Ping>([](Player&, const Role_Ping&) {});
    server.On<Role_Disconnect>(
        [](Player& player, const Role_Disconnect&) { player.server.End(player.role.id, "kick"); });
    server.On<Role_BuyStamina>(BuyStamina);
    server.On<Role_ChangeNickName>(ChangeName);
    server.On<Role_ChangeProfile>(ChangeProfile);
    server.On<Role_ChangeFrame>(ChangeFrame);
    server.On<Role_UseSyncAvatar>(
        [](Player& player, const Role_UseSyncAvatar&) { player.role.statistics["sync_avatar"] = 1; });
    server.On<Role_CheckContent>(CheckContent);
    server.On<Role_CompleteTutorial>(CompleteTutorial);
    server.On<Role_SkipTutorial>(SkipTutorial);
    server.On<Role_DailyLuck>(DrawLuck);
    server.On<Role_FirstPurchaseBonus>(ClaimFirstPurchase);
    server.On<Role_ClaimInviteReward>(ClaimInvitation);
    server.On<Role_Redeem>(Redeem);
    server.On<Role_SaveConfig>(SaveConfig);
    server.On<Role_SetCustomData>(SetCustomData);
    server.On<Role_MoveMode>(MoveMode);
    server.On<Role_ShareCallback>([](Player& player, const Role_ShareCallback&) { player.Count(EQuest::TryShare); });
    server.On<Role_StartLive>(StartLive);
    server.On<Role_StopLive>(StopLive);
    server.On<Role_GetOtherRoleInfo>(GetSummaries);
    server.On<Role_TipOff>(Report);
}
