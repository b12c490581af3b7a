// The login options for the studio's own account service. This edition does not use that service; players log in
// through LoginController.h.
#pragma once

#include "Engine/OrderedMap.h"
#include "Platform/AccountManager.h"

namespace Table {

struct NetServerAddress {
    std::string Ip = "localhost";
    int Port = 50000;
    std::string ToAddress() const { return Ip + ":" + std::to_string(Port); }
};

struct OutGameServerConfig {  // A TableConfig with the server addresses for local mode.
    OrderedMap<std::string, NetServerAddress> addressDict;
    std::string CurrentAddressKey;

    bool HasAddress() const { return !CurrentAddressKey.empty(); }
    std::string GetAddress(const std::string& key) const;  // Empty for an unknown key.
    std::string CurrentAddress() const { return GetAddress(CurrentAddressKey); }
};

}  // namespace Table

namespace AccountLogin {

bool& IsRequestWithdwal();  // The player asked to delete their account, so a kick is expected.

std::string GetAddress();
PlatformType ToPlatformType(std::string_view text);  // "SignInWithApple", "Apple" or "2"; anything else is Guest.
// False during maintenance, unless the server is open internally.
bool IsLoginSuccess(const AccountManager::LoginResult& result);
inline bool CanLoginSilently() { return Service<AccountManager>().HasLoginHistory; }
LoginOption CreateLoginOption(std::optional<PlatformType> type = {});

}  // namespace AccountLogin
