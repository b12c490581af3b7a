#include "Server/LocalServers.h"

#include <unistd.h>

#include "Engine/Files.h"
#include "Engine/Json.h"
#include "Engine/Random.h"
#include "Simulation/Ticket.h"

std::string SharedKey(const std::filesystem::path& file) {
    if (std::filesystem::exists(file)) return ReadFile(file);
    std::array<uint8_t, 32> bytes;
    Random::Secret(bytes);
    std::string key;
    for (uint8_t byte : bytes) key += fmt::format("{:02x}", byte);
    std::filesystem::create_directories(file.parent_path());
    // Two processes may race here. Creating a hard link fails if the file exists, so both end up with the winner's key.
    std::filesystem::path draft = fmt::format("{}.{}", file.string(), getpid());
    ReplaceFile(draft, key);
    std::error_code refused;
    std::filesystem::create_hard_link(draft, file, refused);
    if (refused && refused != std::errc::file_exists) ReplaceFile(file, key);  // No hard links on this file system.
    std::filesystem::remove(draft);
    return ReadFile(file);
}

static GameServerSettings SettingsIn(const std::filesystem::path& folder, uint16_t port, const LocalServers& servers) {
    std::string file = folder / "settings.json";
    GameServerSettings settings;
    if (std::filesystem::exists(file)) settings = FromJson<GameServerSettings>(ReadFile(file), {.source = file});
    settings.folder = folder;
    settings.port = port;
    settings.key = SharedKey(folder / "server.key");
    settings.publisherKey = SharedKey(folder / "publisher.key");
    settings.relayKey = servers.relayKey;
    settings.relayPort = servers.relay.Port();
    return settings;
}

LocalServers::LocalServers(const std::filesystem::path& folder, uint16_t gamePort, uint16_t relayPort)
    : relayKey(SharedKey(folder / "relay.key")),
      relay(relayKey, relayPort),
      game(Make<GameServer>(SettingsIn(folder, gamePort, *this))) {}

static std::string Sign(const char* realm, const std::string& what, int64_t seconds, std::string_view key) {
    return Ticket{.realm = realm, .user = what, .expires = DateTime::UtcNow().UnixSeconds() + seconds}.Sign(key);
}
std::string Publisher::SignLogin(const std::string& player, std::string_view key) {
    return Sign("login", player, 7 * 86400, key);  // A client reuses it for as long as it runs.
}
std::string Publisher::SignPayment(const std::string& order, std::string_view key) {
    return Sign("payment", order, 3600, key);
}
