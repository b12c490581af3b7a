// The client's session with the publisher: which features are switched on, who the player is, and what this edition offers.
#pragma once

#include "Engine/Task.h"
#include "Platform/Records.h"

struct PublisherSettings {
    std::string download = "https://tumblewarden.example/download";  // where a newer version is to be had
};

class PlatformController {
  public:
    static Task<bool> Initialize();                       // starts the publisher's services and asks for the switches
    static Task<> InitSwitches();
    static bool CheckSwitch(const std::string& switchId);  // open; everything is closed until the switches have come
    static Task<std::string> Login(Vemmel::LoginType type);  // what the game server wants to see, as JSON; never log it

    static constexpr std::string_view GetVersionString() { return "1.15.2"; }
    static constexpr int GetVersionNumber() { return 10115002; }  // the same: 1, then two digits, two, and three for the last

    static bool& isAudit();  // the server is one for reviewers
    static std::string GetRealtimeEnvKey() { return isAudit() ? "AUDIT" : "PROD"; }

    // Who shared the link that the game was opened with. Here it is opened by itself.
    static std::string GetMiniGameSharedType() { return "-1"; }
    static int64_t GetMiniGameSharedRoleId(std::string_view) { return 0; }
    static bool IsMiniGameSharedRoleIdMine(std::string_view query);

    static constexpr bool IsProd = true, IsPcOrMac = true, IsOnline = true;
    static constexpr bool IsIOSAudit = false, IsAuditOpened = false, IsIos = false, IsChatroomQrAudit = false, IsQRwelfareAudit = false,
                          IsQRCircleAudit = false, IsOpenGameCircle = false, IsOpenWXGroup = false, IsOpenGameQuit = false, IsOpenDelAccount = false;
};
