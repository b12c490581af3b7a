/*
 * Runs the game's servers inside the client, or joins those of another process that uses the same
 * folder. The constructor looks for servers until it has an address, starts TakeOver if they
 * belong to somebody else, and then connects the SDK with a local publisher. FindServers does the
 * work for both the constructor and TakeOver: it fills `servers` on success and keeps the client's
 * address setting and its Sender in step with whoever serves.
 */
#include "Backstage/Backstage.h"

#include <thread>

#include "Client/GameFramework.h"
#include "Engine/Device.h"
#include "Engine/Files.h"
#include "Engine/Log.h"
#include "Engine/Random.h"
#include "Framework/Settings.h"
#include "Platform/DesktopSdk.h"
#include "Rpc/Sender.h"

namespace fs = std::filesystem;

namespace {

constexpr int MostLooks = 250;  // For the servers of a client that is just starting them.
constexpr auto LookPause = std::chrono::milliseconds(20);

// ---- the account of a player without a name -------------------------------------------------------------------------

bool IsAccount(std::string_view text) {
    // Accepts the text form of a GUID in lower case: 36 characters, hexadecimal digits and dashes.
    // The position of the dashes isn't checked.
    return text.size() == 36 && text.find_first_not_of("0123456789abcdef-") == text.npos;
}

// Older versions kept the account among the settings, where a damaged file lost it. Empty if there is none.
std::string AccountInSettings(const fs::path& data) {
    constexpr std::string_view Key = R"("DesktopPlayer":")";
    for (const char* name : {"preferences.json", "preferences.json.broken"}) {
        std::string text = TryReadFile(data / name).value_or("");
        size_t key = text.find(Key);
        // A file that was cut off within the account gives fewer than 36 characters here, which
        // IsAccount rejects, so the search goes on with the next file.
        std::string account = key == text.npos ? "" : text.substr(key + Key.size(), 36);
        if (IsAccount(account)) return account;
    }
    return "";
}

std::string LocalAccount(const fs::path& data) {
    fs::path file = data / "Accounts" / "local.key";
    // An existing key file is never replaced, even if it is damaged: a new account in its place
    // would silently cost the player the old one.
    if (!fs::exists(file)) {
        std::string account = AccountInSettings(data);
        fs::create_directories(file.parent_path());
        CreateFile(file, account.empty() ? Service<Random>().Guid() : account);
    }
    std::string account = ReadFile(file);
    if (IsAccount(account)) return account;
    throw std::runtime_error(file.string() + " is damaged. It is your account, so restore it from a copy");
}

}  // namespace

Backstage::Backstage(const fs::path& folder, uint16_t gamePort, uint16_t relayPort)
    : folder(folder), gamePort(gamePort), relayPort(relayPort) {
    // Blocks the thread for at most 249 pauses of 20 ms, about 5 seconds, and then passes the
    // exception on. Other errors end the constructor at once.
    for (int looks = 1;; ++looks) {
        try {
            FindServers();
            break;
        } catch (const FolderInUse&) {
            if (looks == MostLooks) throw;
            std::this_thread::sleep_for(LookPause);
        }
    }
    // `life` is the last member and so is destroyed first, before the servers that the task fills.
    if (!servers) life.Start(TakeOver());
    Service<Device>().serverIsHere = true;

    std::string& player = Settings<DesktopSdkSettings>().player;
    const fs::path& data = Service<Device>().dataFolder;
    if (player.empty()) player = data.empty() ? Service<Random>().Guid() : LocalAccount(data);
    // The key lies in the servers' folder, so clients that share the folder sign with the same
    // key.
    std::string key = SharedKey(folder / "publisher.key");
    SDK::Connect(Make<DesktopSdk>(PublisherBackend{
        .login = [key](std::string player) -> Task<PublisherLogin> {
            co_return PublisherLogin{player, Publisher::SignLogin(player, key), DateTime::UtcNow().UnixSeconds()};
        },
        .pay = [key](std::string order) -> Task<> {
            // The address is read for each payment, because a takeover can change it after the SDK
            // was connected.
            std::string url = Settings<ServerSettings>().address + "/publisher/paid";
            co_await ReportPayment(url, Publisher::SignPayment(order, key));
        },
    }));
}

void Backstage::FindServers() {
    std::string& address = Settings<ServerSettings>().address;
    std::string url;
    try {
        // If this throws, `servers` stays empty, which is how the callers see that another process
        // has the folder.
        servers.emplace(folder, gamePort, relayPort);
        url = Server().Url();
        Log::Info("this client runs the game server at {}", url);
    } catch (const FolderInUse& other) {
        // Without a port there is no address to use yet, so the caller has to try again.
        if (!other.gamePort) throw;
        gamePort = other.gamePort;  // Taking it over keeps the other clients' addresses valid.
        url = fmt::format("http://127.0.0.1:{}", gamePort);
        if (address != url) Log::Info("{}, so this client uses {}", other.what(), url);
    }
    if (address == url) return;
    address = url;
    Sender::Default().options.url = url;
    Sender::Default().Close();  // Somebody else may listen at the old address.
}

Task<> Backstage::TakeOver() {
    while (!servers) {
        co_await Delay(RealSeconds(2));
        try {
            FindServers();
        } catch (const FolderInUse&) {  // It is just starting.
        } catch (const std::exception& error) {
            Log::Error("can't take over the servers: {}", error.what());
        }
    }
}
