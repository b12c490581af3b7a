#include "Server/LocalServers.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include "Data/Reward.h"
#include "Engine/Files.h"
#include "Engine/Json.h"

static std::string ReadOrCreateKey(const std::filesystem::path& file) {
    if (std::filesystem::exists(file)) return ReadFile(file);
    std::string key = Publisher::NewSecret();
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

std::string SharedKey(const std::filesystem::path& file) {
    std::string key = ReadOrCreateKey(file);
    if (key.find_first_not_of('\0') != key.npos) return key;
    throw std::runtime_error(
        fmt::format("{} is empty. Restore it from a copy, or delete it to get a new one", file.string()));
}

static void ReadSettingsFile(const std::string& file, GameServerSettings& settings) {
    const Json json = Json::Parse(ReadFile(file), file);
    for (const char* key : {"key", "publisherKey", "relayKey"}) {
        if (json[key]) throw JsonError(file, json[key].line, "keys are read from the folder's .key files");
    }
    ReadJson(json, TypeOf<GameServerSettings>(), &settings, {.source = file, .strict = true});
    for (const auto& [code, reward] : settings.codes) {
        try {
            Reward().Parse(reward);
        } catch (const RewardParseException&) {
            throw JsonError(file, json["codes"][code].line, fmt::format("'{}' is not a valid reward", reward));
        }
    }
}

GameServerSettings LocalServers::ReadSettings(const std::filesystem::path& folder) {
    GameServerSettings settings{.port = DefaultGamePort, .relayPort = DefaultRelayPort};
    if (auto file = folder / "settings.json"; std::filesystem::exists(file)) ReadSettingsFile(file, settings);
    settings.folder = folder;
    settings.key = SharedKey(folder / "server.key");
    settings.publisherKey = SharedKey(folder / "publisher.key");
    settings.relayKey = SharedKey(folder / "relay.key");
    return settings;
}

FolderLock::FolderLock(const std::filesystem::path& folder) : handle(open(folder.c_str(), O_RDONLY | O_CLOEXEC)) {
    // Other errors mean that the file system has no locks, which is no reason to stop.
    if (flock(handle, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK) return;
    close(handle);
    throw std::runtime_error(fmt::format("another server is using {}", folder.string()));
}

FolderLock::~FolderLock() { close(handle); }

LocalServers::LocalServers(GameServerSettings settings)
    : relay(settings.relayKey, settings.relayPort), lock(settings.folder) {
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
