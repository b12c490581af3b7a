/*
 * Builds the query strings for shared invitations, sends them through the platform and reports on
 * the share quests. The two TryShareToWx_ functions supply the fixed ids for TryShareToWx, which
 * does the sharing; the daily task then also tells the server. A share that fails throws through
 * these functions, and a caller that only needs a yes or no wraps the task in Completes().
 */
#include "OutGame/ShareToNewPlayerManager.h"

#include "Data/Tables/Quests.h"
#include "Framework/Constants.h"
#include "Framework/Settings.h"
#include "Framework/TimeHelper.h"
#include "Framework/Ui/Toast.h"
#include "OutGame/EventLogger.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/PlatformController.h"
#include "Platform/Platform.h"
#include "Protocol/Commands.h"
#include "Rpc/Sender.h"

namespace ShareToNewPlayerManager {

bool isAllComplete() {
    auto isRewarded = [](const Table::ShareQuest& row) { return OutGameClient::Role().ShareQuestIsRewarded(row.Id); };
    // Logged out counts as complete, and so does an empty quest table. The login test comes first,
    // so the role isn't read without one.
    return !OutGameClient::IsLoggedIn() || std::ranges::all_of(Table::ShareQuest::Items(), isRewarded);
}

bool hasAnyReward() {
    auto canReward = [](const Table::ShareQuest& row) { return OutGameClient::Role().ShareQuestCanReward(row.Id); };
    return OutGameClient::IsLoggedIn() && std::ranges::any_of(Table::ShareQuest::Items(), canReward);
}

std::string GetShareParams(std::string_view activityType, std::string_view shType) {
    std::string roleId = OutGameClient::IsLoggedIn() ? OutGameClient::UserId() : "";
    // Logged out, the role id is left empty, as in activityType=A&roleId=&shType=B. The values go
    // in as they are, so they must not contain & or =.
    return fmt::format("activityType={}&roleId={}&shType={}", activityType, roleId, shType);
}

std::string GetShareParamsWithRoomCode(std::string_view roomCode, std::string_view shType) {
    // Wave group 1 stands in when nobody is logged in.
    int waveGroup = OutGameClient::IsLoggedIn() ? OutGameClient::Role().currentWaveGroup : 1;
    return fmt::format("{}&roomId={}&roomTime={}&shType={}&wg={}",
                       GetShareParams(Constants::Invite_ActivityType, "ThreeDot"), roomCode,
                       TimeHelper::CurrentTime().UnixSeconds(), shType, waveGroup);
}

std::string GetShareIdFromWaveGroup() {
    // Groups other than Normal and Hard fall to the default, which logs an error but still gives a
    // usable id.
    switch (OutGameClient::IsLoggedIn() ? OutGameClient::Role().currentWaveGroup : 0) {
        case static_cast<int>(EWaveGroup::Normal): return "share_normal";
        case static_cast<int>(EWaveGroup::Hard): return "share_hard";
        default: Log::Error("没有找到对应的分享id, 使用通用id: share"); return "share";
    }
}

// The strings are taken by value because the coroutine may outlive the caller's own.
Task<> TryShareToWx(std::string id, std::string shType, std::string activityType) {
    using AppType = Vemmel::WXMicroAppType;
    // Logged before the share opens, so the event counts attempts and not completed shares.
    EventLogger::ShareSender(shType);
    Log::Info("start TryShareToWx,,,");
    co_await Platform::ShareMsg(
        {.id = std::move(id),
         .query = GetShareParams(activityType, shType),
         .wechatId = Settings<PublisherSettings>().chatAccount,
         .desc = LocalizationManager::GetText("share_headline"),
         .miniprogramType = PlatformController::IsProd ? AppType::Release : AppType::Experience});
    Log::Info("end TryShareToWx,,,");
}

Task<> TryShareToWx_DailyTask() {
    co_await TryShareToWx("share-mission", "DailyTask", std::string(Constants::Invite_ByDailyQuest));
    // Reached only if the share didn't throw, so a failed one isn't reported to the server. The
    // toast in turn depends on the server's reply.
    auto reply = co_await Send(Role_ShareCallback{});
    if (reply.Ok())
        Toast::Show(LocalizationManager::GetText("toast_shared"));
    else
        Log::Error("RoleService.ShareCallback failed: {} {}", reply.code, reply.error);
}

Task<> TryShareToWx_NewerGift() {
    return TryShareToWx("invite-friend", "InviteGift", std::string(Constants::Invite_ByNewGift));
}

// Turns a failed share into false, so that the caller needs no try block. Only exceptions derived
// from std::exception are caught; others pass through.
Task<bool> Completes(Task<> share) {
    try {
        co_await std::move(share);  // It ends with the caller.
        co_return true;
    } catch (const std::exception& error) {
        Log::Info("nothing was shared: {}", error.what());
        co_return false;
    }
}

}  // namespace ShareToNewPlayerManager
