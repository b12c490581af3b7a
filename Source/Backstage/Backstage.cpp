#include "Backstage/Backstage.h"

#include "Client/GameFramework.h"
#include "Engine/Device.h"
#include "Engine/Log.h"
#include "Engine/Web/Http.h"
#include "Framework/Settings.h"
#include "Platform/DesktopSdk.h"

Backstage::Backstage(const std::filesystem::path& folder, uint16_t gamePort, uint16_t relayPort) {
    std::string url = fmt::format("http://127.0.0.1:{}", gamePort);
    try {
        servers.emplace(folder, gamePort, relayPort);
        url = Server().Url();
    } catch (const std::exception& error) {
        if (!gamePort) throw;
        Log::Info("another client has the servers: {}", error.what());
    }
    Settings<ServerSettings>().address = url;
    Service<Device>().serverIsHere = true;
    std::string key = SharedKey(folder / "publisher.key");
    SDK::Connect(Make<DesktopSdk>(PublisherLink{
        .login = [key](const std::string& player) {
            return PublisherLogin{player, Publisher::SignLogin(player, key), DateTime::UtcNow().UnixSeconds()};
        },
        .paid = [url, key](const std::string& order) {
            Http::Post(url + "/publisher/paid", Publisher::SignPayment(order, key)).Detach();
        },
    }));
}
