// What the studio's settings service says before the login: whether this version may play, whether a maintenance is
// announced, and which package of content tables goes with it. Usually the client has all that by itself, and nothing
// is asked.
#pragma once

#include "Engine/Action.h"
#include "Platform/SettingProvider.h"

struct AppDataSettings {
    bool local = true;              // nothing is asked for
    std::string folder = "Tables";  // where packages are unpacked, in the data folder
    std::string keySuffix;          // a secret: the end of the key of enciphered tables
    std::string store = "https://tumblewarden.example/store";
};

struct UpdateParam {
    Action<> OnClick;
};  // opens the popup that sends the player to the store

class AppDataController {
  public:
    static Task<bool> LoadAppData();  // false: the start ends here, and a dialog leads on. What has no dialog throws
    static Task<bool> Accept(::AppSetting setting);  // its first half: the same, for a setting that has come

    // What has come; plain ones where nothing is asked.
    static bool IsLocalMode();
    static const ::AppSetting& AppSetting();
    static const ::NoticeSetting& NoticeSetting();
    static const ::TableSetting& TableSetting();

    static bool IsClose() { return AppSetting().ServerState == ::AppSetting::ServerStateType::Close; }
    static bool IsInternalOpen() { return AppSetting().ServerState == ::AppSetting::ServerStateType::InternalOpen; }
    static bool IsAppUpdate() { return IsClose() && AppSetting().WarningCode == ::AppSetting::Flags::Version_ToLower; }
    static bool IsError() { return AppSetting().ErrorCode != ::AppSetting::Flags::None; }
    static bool IsMainternenceNotice();  // the announced time is now
    static bool IsMainternenceNoticeNotInternalOpen() { return IsMainternenceNotice() && !IsInternalOpen(); }

    static std::string GetCryptoKey();  // empty for plain tables; throws when a part of it is missing. Never log it
    static void MoveToStoreForUpdate();

  private:
    static Task<> LoadTablePackage();
};
