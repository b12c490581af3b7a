// The client's session with the publisher: feature switches, the publisher login, and the features of this edition.
#pragma once

#include "Engine/Task.h"
#include "Platform/Records.h"
#include "Platform/RuntimeEnv.h"

struct PublisherSettings {
    std::string download = "https://tumblewarden.example/download";  // The download page for updates.
    std::string shareImage = "https://tumblewarden.example/share.png";
    std::string support = "support@tumblewarden.example";
    std::string chatAccount;  // The game's account in the chat app, for invitation cards.
};

namespace CommonShareConfig {
inline constexpr auto SHARE_TITLE = "一起来守住防线吧！";
}

class PlatformController {
  public:
    static Task<bool> Initialize();  // Starts the publisher's services and fetches the switches.
    static Task<> InitSwitches();
    static bool CheckSwitch(const std::string& switchId);    // True if it is on. All are off until they are fetched.
    static Task<std::string> Login(Vemmel::LoginType type);  // The credential as JSON, or empty. Never log it.

    static constexpr std::string_view GetVersionString() { return RuntimeEnv::APP_VERSION; }
    // The version as a number: 1, then two digits each for major and minor, and three for the patch.
    static int GetVersionNumber();

    static bool& isAudit();  // True on the server for store reviewers.
    static std::string GetRealtimeEnvKey() { return isAudit() ? "AUDIT" : "PROD"; }

    // Details of the share link that opened the game. This edition is never opened by one.
    static std::string GetMiniGameSharedType() { return "-1"; }
    static int64_t GetMiniGameSharedRoleId(std::string_view) { return 0; }
    static bool IsMiniGameSharedRoleIdMine(std::string_view query);

    static constexpr bool IsProd = true, IsPcOrMac = true, IsOnline = true;
    static constexpr bool IsIOSAudit = false, IsAuditOpened = false, IsIos = false;
    static constexpr bool IsChatroomQrAudit = false, IsQRwelfareAudit = false, IsQRCircleAudit = false;
    static constexpr bool IsOpenGameCircle = false, IsOpenWXGroup = false;
    static constexpr bool IsOpenGameQuit = false, IsOpenDelAccount = false;
};
