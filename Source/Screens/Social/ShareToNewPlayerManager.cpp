/*
 * Tells whether any share quest is still unrewarded, and builds the ids and queries for shared
 * cards. It keeps nothing between calls.
 */
#include "Screens/Social/ShareToNewPlayerManager.h"

#include "Data/Tables/Quests.h"
#include "Framework/Constants.h"
#include "Framework/TimeHelper.h"
#include "OutGame/GDRoleHelper.h"
#include "OutGame/OutGameClient.h"

namespace ShareToNewPlayerManager {

// The login is tested first, so the role isn't read before there is one.
bool isAllComplete() {
    auto isRewarded = [](const Table::ShareQuest& row) { return OutGameClient::Role().ShareQuestIsRewarded(row.Id); };
    return !OutGameClient::IsLoggedIn() || std::ranges::all_of(Table::ShareQuest::Items(), isRewarded);
}

std::string GetShareParams(std::string_view activityType, std::string_view shType) {
    std::string roleId = OutGameClient::IsLoggedIn() ? OutGameClient::UserId() : "";
    return fmt::format("activityType={}&roleId={}&shType={}", activityType, roleId, shType);
}

// roomTime is taken when the string is built, so build it at the moment of sharing and don't keep
// it.
std::string GetShareParamsWithRoomCode(std::string_view roomCode, std::string_view shType) {
    return fmt::format("{}&roomId={}&roomTime={}&shType={}&wg={}",
                       GetShareParams(Constants::Invite_ActivityType, "ThreeDot"), roomCode,
                       TimeHelper::CurrentTime().UnixSeconds(), shType, GDRoleHelper::GetCurrentWaveGroup());
}

// A group other than these two logs an error but still yields the general id, so the caller gets a
// usable one.
std::string GetShareIdFromWaveGroup() {
    switch (OutGameClient::IsLoggedIn() ? OutGameClient::Role().currentWaveGroup : 0) {
        case static_cast<int>(EWaveGroup::Normal): return "share_normal";
        case static_cast<int>(EWaveGroup::Hard): return "share_hard";
        default: Log::Error("没有找到对应的分享id, 使用通用id: share"); return "share";
    }
}

}  // namespace ShareToNewPlayerManager
