// The client's session with the publisher: which features are switched on, who the player is, and what this edition
// offers.
#pragma once

#include "Engine/Task.h"
#include "Platform/Records.h"
#include "Platform/RuntimeEnv.h"

struct PublisherSettings {
    std::string download = "https://tumblewarden.example/download";  // where a newer version is to be had
    std::string shareImage = "https://tumblewarden.example/share.png";
    std::string support = "support@tumblewarden.example";
};

namespace CommonShareConfig {
inline constexpr auto SHARE_TITLE = "\"盐值\"一起来守住防线吧！";
}

class PlatformController {
  public:
    static Task<bool> Initialize();  // starts the publisher's services and asks for the switches
    static Task<> InitSwitches();
    static bool CheckSwitch(const std::string& switchId);    // open; everything is closed until the switches have come
    static Task<std::string> Login(Vemmel::LoginType type);  // as JSON, or empty; never log it

    static constexpr std::string_view GetVersionString() { return RuntimeEnv::APP_VERSION; }
    // the same: 1, then two digits, two, and three for the last
    static constexpr int GetVersionNumber() { return 10115002; }

    static bool& isAudit();  // the server is one for reviewers
    static std::string GetRealtimeEnvKey() { return isAudit() ? "AUDIT" : "PROD"; }

    // Who shared the link that the game was opened with. Here it is opened by itself.
    static std::string GetMiniGameSharedType() { return "-1"; }
    static int64_t GetMiniGameSharedRoleId(std::string_view) { return 0; }
    static bool IsMiniGameSharedRoleIdMine(std::string_view query);

    static constexpr bool IsProd = true, IsPcOrMac = true, IsOnline = true;
    static constexpr bool IsIOSAudit = false, IsAuditOpened = false, IsIos = false;
    static constexpr bool IsChatroomQrAudit = false, IsQRwelfareAudit = false, IsQRCircleAudit = false;
    static constexpr bool IsOpenGameCircle = false, IsOpenWXGroup = false;
    static constexpr bool IsOpenGameQuit = false, IsOpenDelAccount = false;
};
