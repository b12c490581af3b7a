#include "Server/LocalServers.h"

#include <unistd.h>

#include "Engine/Files.h"
#include "Engine/Json.h"
#include "Engine/Random.h"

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

GameServerSettings LocalServers::ReadSettings(const std::filesystem::path& folder) {
    GameServerSettings settings{.port = DefaultGamePort, .relayPort = DefaultRelayPort};
    std::string file = folder / "settings.json";
    if (std::filesystem::exists(file)) {
        const Json json = Json::Parse(ReadFile(file), file);
        for (const Json* port : {&json["port"], &json["relayPort"], &json["publicRelay"]["port"]}) {
            if (port->whole < 0 || port->whole > UINT16_MAX)
                throw JsonError(file, port->line, "a port must be 0 to 65535");
        }
        ReadJson(json, TypeOf<GameServerSettings>(), &settings, {.source = file, .strict = true});
    }
    settings.folder = folder;
    settings.key = SharedKey(folder / "server.key");
    settings.publisherKey = SharedKey(folder / "publisher.key");
    settings.relayKey = SharedKey(folder / "relay.key");
    return settings;
}

LocalServers::LocalServers(GameServerSettings settings) : relay(settings.relayKey, settings.relayPort) {
    settings.relayPort = relay.Port();
    game = Make<GameServer>(std::move(settings));
}

static GameServerSettings OnThisMachine(GameServerSettings settings, uint16_t gamePort, uint16_t relayPort) {
    settings.port = gamePort;
    settings.relayPort = relayPort;
    settings.publicUrl.clear();
    settings.publicRelay = {};
    return settings;
}

LocalServers::LocalServers(const std::filesystem::path& folder, uint16_t gamePort, uint16_t relayPort)
    : LocalServers(OnThisMachine(ReadSettings(folder), gamePort, relayPort)) {}
