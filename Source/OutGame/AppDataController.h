// Queries the studio's settings service before login: whether this version may play, whether maintenance is announced,
// and which table package to use. In local mode, the default, the client uses its own data and sends no request.
#pragma once

#include "Engine/Action.h"
#include "Platform/SettingProvider.h"

struct AppDataSettings {
    bool local = true;              // Skips the settings service.
    std::string folder = "Tables";  // Where packages are unpacked, inside the data folder.
    std::string keySuffix;          // Secret: the suffix of the key for encrypted tables.
    std::string store = "https://tumblewarden.example/store";
};

struct UpdateParam {  // Opens the popup that sends the player to the store.
    Action<> OnClick;
};

class AppDataController {
  public:
    static Task<bool> LoadAppData();                 // False if a dialog has stopped the start-up. Other errors throw.
    static Task<bool> Accept(::AppSetting setting);  // Its first half, for a setting that was already downloaded.

    // The downloaded settings, or defaults in local mode.
    static bool IsLocalMode();
    static const ::AppSetting& AppSetting();
    static const ::NoticeSetting& NoticeSetting();
    static const ::TableSetting& TableSetting();

    static bool IsClose() { return AppSetting().ServerState == ::AppSetting::ServerStateType::Close; }
    static bool IsInternalOpen() { return AppSetting().ServerState == ::AppSetting::ServerStateType::InternalOpen; }
    static bool IsAppUpdate() { return IsClose() && AppSetting().WarningCode == ::AppSetting::Flags::Version_ToLower; }
    static bool IsError() { return AppSetting().ErrorCode != ::AppSetting::Flags::None; }
    static bool IsMainternenceNotice();  // True during the announced maintenance.
    static bool IsMainternenceNoticeNotInternalOpen() { return IsMainternenceNotice() && !IsInternalOpen(); }

    static std::string GetCryptoKey();  // Empty for unencrypted tables; throws if a part is missing. Never log it.
    static void MoveToStoreForUpdate();

  private:
    static Task<> LoadTablePackage();
};
