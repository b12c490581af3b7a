/*
 * Decides whether the device counts as online, first by its adapters and then by a ping. Without
 * an active wireless adapter the ping is skipped.
 */
#include "Framework/NetworkHelper.h"

#include "Engine/Device.h"
#include "Framework/Settings.h"

Task<bool> NetworkHelper::CheckInternetConnectionAsync() {
    return Service<Device>().Ping(Settings<NetworkSettings>().pingHost, RealSeconds(3));
}

Task<NetworkCheck> NetworkHelper::EditorRealNetworkCheck() {
    NetworkCheck check;
    for (const NetworkInterface& adapter : Service<Device>().interfaces()) {
        // Sets only the type, so the search goes on and a wireless adapter found later replaces
        // it. Ethernet alone returns {false, "ethernet"}.
        if (adapter.up && adapter.kind == NetworkInterface::Kind::Ethernet) check.networkType = "ethernet";
        if (adapter.up && adapter.kind == NetworkInterface::Kind::Wireless) check = {true, "wifi"};
        if (check.available) break;
    }
    Log::Info("EditorRealNetworkCheck: isNetworkAvailable: {}, networkType: {};", ToText(check.available),
              check.networkType);
    if (!check.available) co_return check;
    check.available = co_await CheckInternetConnectionAsync();
    Log::Info("EditorRealNetworkCheck: CheckInternetConnectionAsync: {};", ToText(check.available));
    co_return check;
}
