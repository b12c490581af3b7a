#include "OutGame/PlatformController.h"

#include "Engine/Json.h"
#include "OutGame/EventLogger.h"
#include "OutGame/OutGameClient.h"
#include "Platform/Platform.h"

using namespace Vemmel;

namespace {

struct Session {
    bool isAudit = false;
    Switches switches;
};

}  // namespace

bool& PlatformController::isAudit() { return Service<Session>().isAudit; }

Task<bool> PlatformController::Initialize() {
    Log::Info("Platform GameVersion {}", GetVersionString());
    InitResult result = co_await Platform::Init({.gameId = "qpmr_mix", .env = Env::Production, .gameVersion = std::string(GetVersionString())});
    Log::Info("publisher: {}", ToJson(result));
    EventLogger::LoginStep("Platform.Init");
    co_await InitSwitches();
    EventLogger::LoginStep("Switch");
    co_return true;
}

Task<> PlatformController::InitSwitches() {
    constexpr int android = 11;  // what the publisher knows this edition as
    Service<Session>().switches = co_await Platform::CheckSwitches({
        .switchIdList = {"audit_switch", "match_ai", "quck_drop", "room_adjust", "reconnect_order", "rux_log", "disable_qrwelfare", "disable_qrcircle", "disable_qrchat", "forceUpdate"},
        .customOptions = {{"audit", 1}, {"platform", android}, {"version", GetVersionNumber()}},
    });
    Log::Info("InitSwitches {}", ToJson(Service<Session>().switches));
}

bool PlatformController::CheckSwitch(const std::string& switchId) {
    const auto& switches = Service<Session>().switches;
    auto it = switches.find(switchId);
    return it != switches.end() && it->second == SwitchStatus::Opened;
}

Task<std::string> PlatformController::Login(LoginType type) {
    try {
        std::string info = ToJson(co_await Platform::Login(type));
        Log::Info("weak login successful");
        co_return info;
    } catch (const std::exception& error) {
        Log::Info("weak login failed {}", error.what());
        throw;
    }
}

bool PlatformController::IsMiniGameSharedRoleIdMine(std::string_view query) {
    return OutGameClient::IsLoggedIn() && OutGameClient::Role().id == GetMiniGameSharedRoleId(query);
}
