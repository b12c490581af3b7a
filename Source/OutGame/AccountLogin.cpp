/*
 * Gathers what a login needs from the downloaded settings or, in local mode, from the server
 * table, and judges its result. Outside local mode, AppDataController must have loaded its
 * settings first, or the address and versions are still defaults.
 */
#include "OutGame/AccountLogin.h"

#include "Data/Split.h"
#include "Data/TableConfig.h"
#include "Engine/Device.h"
#include "Engine/Numbers.h"
#include "OutGame/AppDataController.h"
#include "OutGame/GameErrorHandler.h"
#include "OutGame/OutGameNotiHandler.h"

std::string Table::OutGameServerConfig::GetAddress(const std::string& key) const {
    const NetServerAddress* address = addressDict.Get(key);
    // An unknown key must not fall back to the default address of NetServerAddress, which would
    // look like a valid server.
    return address ? address->ToAddress() : "";
}

bool& AccountLogin::IsRequestWithdwal() {
    struct Request {
        bool withdraw = false;
    };
    // The local type gives this flag its own service entry. Callers receive a reference, through
    // which they both read and set it.
    return Service<Request>().withdraw;
}

std::string AccountLogin::GetAddress() {
    if (!AppDataController::IsLocalMode()) return AppDataController::AppSetting().Address;
    auto servers = TableConfig<Table::OutGameServerConfig>::Load();
    // A table that fails to load gives the same empty address as an unknown key.
    return servers ? servers->CurrentAddress() : "";
}

PlatformType AccountLogin::ToPlatformType(std::string_view text) {
    constexpr std::string_view prefix = "SignInWith";
    text = Trim(text);
    if (text.starts_with(prefix)) text.remove_prefix(prefix.size());
    // Guest is missing here because it is the fallback. The prefix is already gone, so
    // "SignInWithApple" matches by name and "2" by value.
    for (auto type : {PlatformType::Google, PlatformType::Apple, PlatformType::PartnerGames}) {
        if (text == EnumName(type) || ParseNumber<int>(text) == static_cast<int>(type)) return type;
    }
    return PlatformType::Guest;
}

bool AccountLogin::IsLoginSuccess(const AccountManager::LoginResult& result) {
    return result.Success && !AppDataController::IsMainternenceNoticeNotInternalOpen();
}

LoginOption AccountLogin::CreateLoginOption(std::optional<PlatformType> type) {
    struct LoginArgs {
        std::string TableVersion, AppVersion;
    };
    LoginArgs versions{AppDataController::TableSetting().Version,
                       std::to_string(AppDataController::AppSetting().Version)};
    return {
        .callback = {OutGameNotiHandler::OnNotify, GameErrorHandler::OnDisconnect, GameErrorHandler::OnReconnect},
        .country = Device::Region(),
        .host = GetAddress(),
        .reconnectTryCount = 5,
        .targetPlatform = type,
        .timeoutSec = 15,
        .userData = ToJson(versions),
    };
}
