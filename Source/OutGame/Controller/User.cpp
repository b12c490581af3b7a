/*
 * Carries out the account's server actions and brings the local state in line with the answers.
 * Most methods await one request and return whether it succeeded, changing the local record or
 * showing rewards only after that. Settings take another path: they change locally first, and a
 * copy stays in the preferences until the server confirms it, so that KeepMarks can merge it into
 * a record loaded later. Changing the wave group is split into a server half and a lobby half, so
 * that joining a room can use the first alone.
 */
#include "OutGame/Controller/User.h"

#include "Engine/Json.h"
#include "Engine/Preferences.h"
#include "Framework/Constants.h"
#include "Framework/DataHelper.h"
#include "Framework/Signals.h"
#include "Framework/Ui/Toast.h"
#include "OutGame/AccountParams.h"
#include "OutGame/AdsController.h"
#include "OutGame/BattleEntry.h"
#include "OutGame/Controller/Ranking.h"
#include "OutGame/Controller/Requests.h"
#include "OutGame/EventLogger.h"
#include "OutGame/GDRoleHelper.h"
#include "OutGame/LobbyHooks.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/RewardParams.h"

namespace Controller {

Task<int> User::LoadUser() {
    constexpr int Banned = -20006;
    auto reply = co_await Send(Role_Login{});
    if (reply.Ok()) Ranking::InitializeRankingData();
    // The code is returned only after this popup, whose closing quits the main loop.
    if (reply.code == Banned) co_await Open(BanParam{.OnClose = [] { Loop().Quit(); }});
    co_return reply.code;
}

// Without a login there is no record to judge, so this is false.
static bool IsFromYesterday() {
    return OutGameClient::IsLoggedIn() && ResetCalculator::CanReset(OutGameClient::Role());
}

Task<> User::BeginDay() {
    if (IsFromYesterday()) co_await Succeeds(Role_Ping{}, OnRefusal::Nothing);
}

// ---- name, avatar and settings --------------------------------------------------------------------------------------

Task<> User::CheckNickName() {
    if (!OutGameClient::Role().userInfo.name.empty()) co_return;
    co_await Open(NickNameParam{});
    Service<LobbyHooks>().refreshProfile();
}

Task<bool> User::SetNickName(std::string nickname) {
    return Succeeds(Role_ChangeNickName{.nickName = std::move(nickname), .isPaid = true});
}

Task<bool> User::ChangeProfile(int profileId) {
    const GDProfileItem* item = OutGameClient::Role().GetProfileItem(profileId);
    // The default avatar needs no item. Any other must exist and be rewarded, or it is refused
    // here without a request.
    if (profileId == 0 || (item && item->isRewarded)) co_return co_await Succeeds(Role_ChangeProfile{profileId});
    ShowError(EErrorCode::PROFILE_NOT_REWARDED);
    co_return false;
}

Task<bool> User::ChangeFrame(int frameId) {
    const GDFrameItem* item = OutGameClient::Role().GetFrameItem(frameId);
    if (frameId == -1 || (item && item->isRewarded)) co_return co_await Succeeds(Role_ChangeFrame{frameId});
    Toast::Show(LocalizationManager::GetText("popup_frame_tips_2"));
    co_return false;
}

// Marks that the server hasn't confirmed. They are kept on this device, because the player may quit while offline.
static std::string UnsavedMarks() { return OutGameClient::AccountKey("unsaved_marks"); }

// Takes a copy, because the coroutine is detached and outlives the caller's reference.
static Task<> SaveConfig(GDConfig config) {
    auto& preferences = Service<Preferences>();
    // The key is fixed before the wait, so the check after the reply concerns the same entry.
    const std::string key = UnsavedMarks(), marks = ToJson(config);
    preferences.SetText(key, marks);
    auto reply = co_await Send(Role_SaveConfig{std::move(config)});
    // A later save may have replaced the text while this one was under way. Its marks then stay
    // stored until its own reply confirms them.
    if (reply.Ok() && preferences.GetText(key) == marks) preferences.Delete(key);
}

void User::TrySaveConfig(const std::function<bool(GDConfig&)>& change) {
    GDConfig& config = OutGameClient::Config();
    if (change(config)) SaveConfig(config).Detach();
}

// Merging only ever sets a mark, so an older record can't clear one.
static void Add(bool& mark, bool earlier) { mark |= earlier; }
// Appends what is missing and keeps the existing order: [1, 2] merged with [2, 3, 3] becomes [1,
// 2, 3], since each check also sees the marks just added.
template <class T>
static void Add(std::vector<T>& marks, const std::vector<T>& earlier) {
    std::ranges::copy_if(earlier, std::back_inserter(marks), [&](const T& mark) { return !Has(marks, mark); });
}

void User::KeepMarks(const GDConfig& earlier) {
    GDConfig unsaved;
    // Read before TrySaveConfig, which overwrites this entry with the merged settings.
    if (std::string text = Service<Preferences>().GetText(UnsavedMarks()); !text.empty())
        Log::Guard("reading the unsaved marks", [&] { unsaved = FromJson<GDConfig>(text); });
    TrySaveConfig([&](GDConfig& config) {
        const GDConfig loaded = config;
        for (const GDConfig& source : {earlier, unsaved}) {
            // Pairs the fields of both records by position. Each field must be a bool or a vector,
            // as Add has no other overload.
            boost::pfr::for_each_field(source, [&]<size_t I>(const auto& marks, std::integral_constant<size_t, I>) {
                Add(boost::pfr::get<I>(config), marks);
            });
        }
        // If the loaded record already had all the marks, no request is sent.
        return !Equal(config, loaded);
    });
}

// ---- tutorials ------------------------------------------------------------------------------------------------------

Task<bool> User::CompleteTutorial(ETutorial tutorial) {
    auto reply = co_await Send(Role_CompleteTutorial{static_cast<int>(tutorial)});
    if (!reply.Ok()) {
        Log::Error("CompleteTutorial failed {} {}, {}", EnumName(tutorial), reply.code, reply.error);
        co_return false;
    }
    // Rewards of plan B add up over several tutorials; otherwise only those of this one remain. A
    // failed request returns earlier and leaves the list untouched.
    auto& rewards = Service<DataHelper>().TutorialRewards;
    // The lobby shows those of plan B's battles together. The result popup has shown those of plan A's.
    if (!GDRoleHelper::IsTutorialPlanB()) rewards.clear();
    std::ranges::copy(RewardController::Granted(reply.data.reward), std::back_inserter(rewards));
    std::ranges::copy(Service<BattleEntry>().tutorialFakeRewards(tutorial), std::back_inserter(rewards));
    EventLogger::Tutorial(static_cast<int>(tutorial));
    co_return true;
}

Task<bool> User::SkipTutorial() {
    if (!co_await Succeeds(Role_SkipTutorial{}, OnRefusal::Nothing)) co_return false;
    for (ETutorial id : Table::TutorialConfig::Get().SkipTutorialIds) EventLogger::Tutorial(static_cast<int>(id));
    co_return true;
}

// ---- stamina and gifts ----------------------------------------------------------------------------------------------

Task<bool> User::BuyStamina(bool isPaid) {
    // A video that wasn't watched to success ends the purchase before anything is sent.
    if (!isPaid && !co_await WatchVideo(SAdvertPlacement::Stamina)) co_return false;
    // The price rises with the purchase, so the next one must not begin before the reply.
    if (!co_await BlockUntilAnswered(Succeeds(Role_BuyStamina{isPaid}))) co_return false;
    const auto& config = Table::StaminaConfig::Get();
    // The amount shown comes from the config table, not from the reply.
    FixedReward stamina{ItemType::Stamina, 0, isPaid ? config.PaidStaminaGiveCount : config.AdsStaminaGiveCount};
    co_await RewardController::ShowRewardSingle({stamina});
    EventManager::emit(GlobalSignal::Event_Goods_Changed, ItemType::Stamina);  // Popups below have counters, too.
    co_return true;
}

bool User::IsRemainStaminaAdCount() {
    // A record from yesterday still holds that day's count, so it counts as 0. With a limit of 3,
    // a count of 3 means none left today, but three left if the record is old.
    int watched = IsFromYesterday() ? 0 : OutGameClient::Role().adsStaminaCount;
    return watched < Table::StaminaConfig::Get().StaminaAdsCount;
}

Task<bool> User::FirstPurchaseBonus() {
    if (!co_await Claim(Role_FirstPurchaseBonus{}, {Table::ShopConfig::Get().FirstPurchaseReward})) co_return false;
    // Updated by hand after a successful claim; a refused one leaves the bonus open.
    OutGameClient::Role().isFirstPurchaseRewarded = true;
    co_return true;
}

Task<bool> User::Redeem(std::string code) {
    auto reply = co_await RequestRewards(Role_Redeem{std::move(code)});
    // The rewards depend on the code, so they are taken from the reply instead of a table.
    if (reply) co_await Open(RewardResultParam{RewardController::Granted(reply->reward)});
    co_return reply.has_value();
}

Task<bool> User::OpenDailyLuck() { return BlockUntilAnswered(Succeeds(Role_DailyLuck{})); }

// ---- the wave group -------------------------------------------------------------------------------------------------

Task<bool> User::ChangeWaveGroupBackend(int waveGroup) {
    if (!co_await Succeeds(Role_MoveMode{waveGroup})) co_return false;
    Role_SetCustomData mark{std::string(Constants::has_changed_difficult), std::string(Constants::Key_true)};
    if (!co_await Succeeds(mark)) co_return false;
    // The local record changes only after both requests have succeeded, and before the lobby is
    // preloaded.
    OutGameClient::Role().isActiveDeror = true;
    OutGameClient::Role().currentWaveGroup = waveGroup;
    co_await Service<BattleEntry>().preloadLobby();
    co_return true;
}

static Task<> RebuildLobby() {
    EventManager::emit(GlobalSignal::Event_Refresh_Lobby);
    co_await Service<LobbyHooks>().refreshWaveRoad();
}

Task<bool> User::ChangeWaveGroup(int waveGroup) {
    if (!co_await BlockUntilAnswered(ChangeWaveGroupBackend(waveGroup))) co_return false;
    // The curtain gets the rebuild as a callback, and the player is moved only once it has
    // finished.
    co_await Service<LobbyHooks>().playModeCurtain(RebuildLobby);
    Service<LobbyHooks>().moveLobbyPlayer();
    co_return true;
}

Task<bool> User::TryChangeWaveGroup(EWaveGroup wanted) {
    int waveGroup = static_cast<int>(wanted);
    // This holds until Normal is cleared: every group but Hard may be played, and no change is
    // sent.
    bool mayPlay = wanted != EWaveGroup::Hard;
    // After that, the current group needs no request, and for another one the server's answer
    // decides. Hard before Normal is cleared thus gives false and the toast.
    if (GDRoleHelper::HadCleanWaveGroup(static_cast<int>(EWaveGroup::Normal)))
        mayPlay = waveGroup == GDRoleHelper::GetCurrentWaveGroup() || co_await ChangeWaveGroupBackend(waveGroup);
    if (!mayPlay && wanted == EWaveGroup::Hard) Toast::Show(LocalizationManager::GetText("popup_matching_room_tips_5"));
    co_return mayPlay;
}

}  // namespace Controller
