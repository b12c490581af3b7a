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
    } catch (const std::system_error& error) {
        if (error.code() != std::errc::address_in_use) throw;
        Log::Info("another client hosts the servers: {}", error.what());
        life.Start(TakeOver(folder, gamePort, relayPort));
    }
    Settings<ServerSettings>().address = url;
    Service<Device>().serverIsHere = true;
    std::string key = SharedKey(folder / "publisher.key");
    SDK::Connect(Make<DesktopSdk>(PublisherBackend{
        .login = [key](std::string player) -> Task<PublisherLogin> {
            co_return PublisherLogin{player, Publisher::SignLogin(player, key), DateTime::UtcNow().UnixSeconds()};
        },
        .pay = [url, key](std::string order) -> Task<> {
            co_await PostToPublisher(url + "/publisher/paid", Publisher::SignPayment(order, key));
        },
    }));
}

Task<> Backstage::TakeOver(std::filesystem::path folder, uint16_t gamePort, uint16_t relayPort) {
    while (!servers) {
        co_await Delay(RealSeconds(2));
        try {
            servers.emplace(folder, gamePort, relayPort);
            Log::Info("this client now hosts the servers");
        } catch (const std::exception&) {  // The other client still holds the ports.
        }
    }
}
