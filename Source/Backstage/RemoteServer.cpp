/*
 * Connects the client to a hosted server instead of starting one. It normalizes the address in the
 * settings, finds or creates the player's secret for that host and port, and connects an SDK whose
 * logins and payments go to the server's guest paths.
 */
#include "Backstage/RemoteServer.h"

#include "Client/GameFramework.h"
#include "Engine/Device.h"
#include "Engine/Utf8.h"
#include "Framework/Settings.h"
#include "Platform/DesktopSdk.h"
#include "Server/LocalServers.h"
#include "Server/ServerAddress.h"

void UseRemoteServer(const std::filesystem::path& accounts) {
    std::string& url = Settings<ServerSettings>().address;
    ServerAddress server = ServerAddress::Parse(url, "ServerSettings.address");
    // The parsed form replaces what the player wrote, so the invitation and the requests below use
    // the same address.
    url = server.url;
    Service<Device>().serverIsHere = server.IsLoopback();
    Settings<DesktopSdkSettings>().invitation += " " + url;

    // Each server gets its own secret, so that one host can't log in as the player on another's server.
    std::filesystem::path file = accounts / fmt::format("{}_{}.key", server.host, server.port);
    // Where file names are case-sensitive, a key saved as "Example_80.key" is thus found again for
    // the host "example". Otherwise the player would get a new secret, and with it another
    // account.
    if (!std::filesystem::exists(file) && std::filesystem::exists(accounts)) {
        for (const std::filesystem::path& other : std::filesystem::directory_iterator(accounts)) {
            // The player may have written the server's name with other capital letters before.
            if (Utf8::Lower(other.filename().native()) == Utf8::Lower(file.filename().native())) file = other;
        }
    }
    std::string secret = SharedKey(file);
    if (!Publisher::IsSecret(secret))
        throw std::runtime_error(file.string() + " is damaged. It is your account, so restore it from a copy");
    SDK::Connect(Make<DesktopSdk>(PublisherBackend{
        .login = [url, secret](std::string) -> Task<PublisherLogin> {
            // The player name passed in is ignored; the server names the user in its reply to the
            // secret.
            std::string reply = co_await PostToPublisher(url + Publisher::GuestLoginPath, secret);
            auto [user, sign] = FromJson<Publisher::GuestLogin>(reply);
            co_return PublisherLogin{user, sign, DateTime::UtcNow().UnixSeconds()};
        },
        .pay = [url](std::string order) { return ReportPayment(url + Publisher::GuestPayPath, order); },
    }));
}
