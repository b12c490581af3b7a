// What a login at the studio's own account service would be made of. That service answers nobody in this edition: the
// player's way in is LoginController.h.
#pragma once

#include "Engine/OrderedMap.h"
#include "Platform/Account.h"

namespace Table {

struct NetServerAddress {
    std::string Ip = "localhost";
    int Port = 50000;
    std::string ToAddress() const { return Ip + ":" + std::to_string(Port); }
};

struct OutGameServerConfig {  // a TableConfig: its addresses, for a client that asks no settings service
    OrderedMap<std::string, NetServerAddress> addressDict;
    std::string CurrentAddressKey;

    bool HasAddress() const { return !CurrentAddressKey.empty(); }
    std::string GetAddress(const std::string& key) const;  // empty when there is none
    std::string CurrentAddress() const { return GetAddress(CurrentAddressKey); }
};

}  // namespace Table

namespace AccountLogin {

bool& IsRequestWithdwal();  // the player has asked to close his account: being thrown out is no news

std::string GetAddress();
PlatformType ToPlatformType(std::string_view text);  // "SignInWithApple", "Apple" or "2"; anything else is a guest
bool IsLoginSuccess(bool accepted);                  // during a maintenance only where the server is open to insiders
LoginOption CreateLoginOption(std::optional<PlatformType> type = {});

}  // namespace AccountLogin
