/*
 * Starts the publisher's services, then fetches the feature switches and keeps them, with the
 * audit flag, in one shared session. Switch checks read that stored copy and send no request, so
 * they are only as fresh as the last fetch. The publisher login is separate and hands its
 * credential to the caller without storing it here.
 */
#include "OutGame/PlatformController.h"

#include "Data/Split.h"
#include "Engine/Json.h"
#include "Engine/Numbers.h"
#include "Framework/Constants.h"
#include "Framework/Settings.h"
#include "OutGame/EventLogger.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/ShareToNewPlayerManager.h"
#include "Platform/Platform.h"

using namespace Vemmel;

namespace {

struct Session {
    bool isAudit = false;
    Switches switches;
};

// Handed over as a function, so the invitation query can be built when a share happens instead of
// at start.
ShareOption DefaultShare() {
    return {.title = CommonShareConfig::SHARE_TITLE,
            .imageUrl = Settings<PublisherSettings>().shareImage,
            .query = ShareToNewPlayerManager::GetShareParams(Constants::Invite_3dot, "ThreeDot")};
}

}  // namespace

bool& PlatformController::isAudit() { return Service<Session>().isAudit; }

Task<bool> PlatformController::Initialize() {
    Log::Info("Platform GameVersion {}", GetVersionString());
    InitResult result = co_await Platform::Init({
        .gameId = RuntimeEnv::GAME_ID,
        .env = Env::Production,
        .gameVersion = RuntimeEnv::APP_VERSION,
        .defaultShareOptionDelegate = DefaultShare,
        .createUserInfoButtonOption = {.width = 2000, .height = 3000},
    });
    Log::Info("publisher: {}", ToJson(result));
    EventLogger::LoginStep("Platform.Init");
    // Comes after Platform::Init, which sets up the services this request uses. The step logged
    // after each await shows how far a start got.
    co_await InitSwitches();
    EventLogger::LoginStep("Switch");
    co_return true;
}

Task<> PlatformController::InitSwitches() {
    constexpr int android = 11;  // The publisher's platform id for this edition.
    // The reply replaces the whole map, so a switch it leaves out is off, even if it was on
    // before.
    Service<Session>().switches = co_await Platform::CheckSwitches({
        .switchIdList = {"audit_switch", "match_ai", "quck_drop", "room_adjust", "reconnect_order", "rux_log",
                         "disable_qrwelfare", "disable_qrcircle", "disable_qrchat", "forceUpdate"},
        .customOptions = {{"audit", 1}, {"platform", android}, {"version", GetVersionNumber()}},
    });
    Log::Info("InitSwitches {}", ToJson(Service<Session>().switches));
}

bool PlatformController::CheckSwitch(const std::string& switchId) {
    const auto& switches = Service<Session>().switches;
    // find() is used because operator[] would add an entry for each unknown id.
    auto it = switches.find(switchId);
    return it != switches.end() && it->second == SwitchStatus::Opened;
}

// A login can fail in two ways that callers must tell apart: an empty string when the reply has no
// credential, and an exception, logged and passed on, when the call itself fails.
Task<std::string> PlatformController::Login(LoginType type) {
    try {
        LoginResult login = co_await Platform::Login(type);
        if (login.encryptCombUser.empty()) co_return "";
        Log::Info("weak login successful");
        co_return ToJson(login);
    } catch (const std::exception& error) {
        Log::Info("weak login failed {}", error.what());
        throw;
    }
}

int PlatformController::GetVersionNumber() {
    std::string digits = "1";
    auto parts = Split(GetVersionString(), '.');
    // Version 1.4.12 gives 1, 01, 04 and 012, so 10104012. The leading 1 keeps the zeros after it.
    // Newer versions compare higher as long as major and minor stay below 100 and the patch below
    // 1000. Comparing addresses finds the last part even when an earlier one has the same text.
    for (std::string_view& part : parts) digits += fmt::format("{:0>{}}", part, &part == &parts.back() ? 3 : 2);
    return ParseNumber<int>(digits).value();
}

bool PlatformController::IsMiniGameSharedRoleIdMine(std::string_view query) {
    // The login check comes first because Role() throws without one.
    return OutGameClient::IsLoggedIn() && OutGameClient::Role().id == GetMiniGameSharedRoleId(query);
}
