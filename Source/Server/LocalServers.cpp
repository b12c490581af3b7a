/*
 * Runs a game server and its battle relay for one data folder, under a lock that turns a second
 * server away where the file system supports locking. The settings come from settings.json and
 * three key files, which are created when they are missing. The order of the start matters: first
 * the lock, then the relay, whose actual port the game server needs, then the game server, and
 * finally its port goes into the lock file. Another process that finds the folder locked reads its
 * holder and port from there.
 */
#include "Server/LocalServers.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <sstream>

#include "Data/Reward.h"
#include "Engine/Files.h"
#include "Engine/Json.h"
#include "Engine/Log.h"

std::string SharedKey(const std::filesystem::path& file) {
    if (!std::filesystem::exists(file)) {
        std::filesystem::create_directories(file.parent_path());
        CreateFile(file, Publisher::NewSecret());
    }
    std::string key = ReadFile(file);
    // "abc\r\n" is cut to 3 characters. If the file holds nothing but line ends, npos + 1 wraps to
    // 0 and the key becomes empty.
    key.resize(key.find_last_not_of("\r\n") + 1);  // An editor adds them to a key that was copied as text.
    // A file of zero bytes counts as empty too. An empty key must not be passed on, because
    // GameServer would silently replace it with a new one at every start.
    if (key.find_first_not_of('\0') != key.npos) return key;
    throw std::runtime_error(
        fmt::format("{} is empty. Restore it from a copy, or delete it to get a new one", file.string()));
}

static void ReadSettingsFile(const std::string& file, GameServerSettings& settings) {
    const Json json = Json::Parse(ReadFile(file), file);
    for (const char* key : {"key", "publisherKey", "relayKey"}) {
        // Checked before ReadJson, which would accept these names because they are fields of the
        // settings.
        if (json[key]) throw JsonError(file, json[key].line, "keys are read from the folder's .key files");
    }
    ReadJson(json, TypeOf<GameServerSettings>(), &settings, {.source = file, .strict = true});
    for (const auto& [code, reward] : settings.codes) {
        try {
            // Parsed only to test the syntax, so that a mistake shows at the start with its line
            // and not when a player redeems the code.
            Reward().Parse(reward);
        } catch (const RewardParseException& error) {
            throw JsonError(file, json["codes"][code].line,
                            fmt::format("'{}' is not a valid reward: {}", reward, error.what()));
        }
    }
}

GameServerSettings LocalServers::ReadSettings(const std::filesystem::path& folder) {
    GameServerSettings settings{.port = DefaultGamePort, .relayPort = DefaultRelayPort};
    if (auto file = folder / "settings.json"; std::filesystem::exists(file)) ReadSettingsFile(file, settings);
    // Set after the file was read, so a folder named in there has no effect.
    settings.folder = folder;
    settings.key = SharedKey(folder / "server.key");
    settings.publisherKey = SharedKey(folder / "publisher.key");
    settings.relayKey = SharedKey(folder / "relay.key");
    return settings;
}

// ---- the lock -------------------------------------------------------------------------------------------------------

// The file always has this length, so that it can be rewritten on a full disk.
static std::string LockText(uint16_t gamePort) { return fmt::format("{:>10} {:>5}\n", getpid(), gamePort); }

static int OpenLockFile(const std::filesystem::path& file) {
    // There is no O_TRUNC, so the old text stays readable until Publish overwrites it. Only the
    // owner can open a newly created file.
    int handle = open(file.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    if (handle < 0) throw std::system_error(errno, std::generic_category(), file.string());
    return handle;
}

FolderInUse::FolderInUse(const std::filesystem::path& folder, int process, uint16_t gamePort)
    : runtime_error(fmt::format("another server{} is using {}", process ? fmt::format(" (process {})", process) : "",
                                folder.string())),
      gamePort(gamePort) {}

FolderLock::FolderLock(std::filesystem::path path, int flags)
    : file(std::move(path)), handle(open(file.parent_path().c_str(), flags)) {
    // Once this constructor has finished, the object counts as built. If the one below, which
    // delegates to it, throws, the destructor still runs and closes the handle.
    if (handle < 0) throw std::system_error(errno, std::generic_category(), file.parent_path().string());
}

FolderLock::FolderLock(const std::filesystem::path& folder) : FolderLock(folder / "server.lock", O_RDONLY | O_CLOEXEC) {
    // The folder itself is locked, because somebody may delete a file. Network file systems can lock only files.
    isHeld = flock(handle, LOCK_EX | LOCK_NB) == 0;
    // EWOULDBLOCK means that somebody else holds the lock. Any other error means that the folder
    // can't be locked, so the file is tried instead.
    if (!isHeld && errno != EWOULDBLOCK) {
        // The file is opened before the handles are swapped, so if that fails, the old handle is
        // still closed by the destructor.
        close(std::exchange(handle, OpenLockFile(file)));
        isHeld = flock(handle, LOCK_EX | LOCK_NB) == 0;
    }
    // If the file can't be locked either, the start goes on with isHeld false, and LocalServers
    // then doesn't move to another port.
    if (!isHeld && errno == EWOULDBLOCK) {
        int process = 0;
        uint16_t gamePort = 0;
        // A missing or unreadable text leaves the process at 0, and the message then omits it.
        std::istringstream(TryReadFile(file).value_or("")) >> process >> gamePort;
        throw FolderInUse(folder, process, gamePort);
    }
    // Replaces the entry of an earlier process. Port 0 stands until the game server listens.
    Publish(0);
}

// Closing the handle releases the lock. O_CLOEXEC keeps programs started from this process from
// holding it on.
FolderLock::~FolderLock() { close(handle); }

void FolderLock::Publish(uint16_t gamePort) {
    std::string text = LockText(gamePort);
    int out = OpenLockFile(file);
    bool written = write(out, text.data(), text.size()) == static_cast<ssize_t>(text.size());
    // Kept because close may change errno.
    int error = errno;
    // flock belongs to the handle it was taken on, so closing this separate one doesn't give up
    // the lock.
    close(out);
    if (!written) throw std::system_error(error, std::generic_category(), file.string());
}

// ---- the servers ----------------------------------------------------------------------------------------------------

template <class F>
static auto ListenOn(uint16_t port, bool orAnother, F makeServer) {
    try {
        return makeServer(port);
    } catch (const std::system_error& error) {
        // Only a taken port leads to a second try; other errors are passed on. makeServer may
        // therefore be called twice and must not use up what it captures.
        if (error.code() != std::errc::address_in_use || !orAnother) throw;
        Log::Info("{}. Using a free port", error.what());
        return makeServer(uint16_t{0});
    }
}

// relayKey must be set by now, since the relay checks the tickets that the game server signs, and
// an empty key would make GameServer generate its own.
LocalServers::LocalServers(GameServerSettings settings, bool replacesTakenPorts)
    : lock(settings.folder),
      // Without a lock, the taken port may belong to another server of this folder.
      relay(ListenOn(settings.relayPort, replacesTakenPorts && lock.IsHeld(),
                     [&](uint16_t port) { return RelayServer(settings.relayKey, port); })) {
    // GameServer derives the relay address for its clients from this port, so it needs the actual
    // one, which may differ from the chosen one.
    settings.relayPort = relay.Port();
    game = ListenOn(settings.port, replacesTakenPorts && lock.IsHeld(), [&](uint16_t port) {
        settings.port = port;
        return Make<GameServer>(settings);
    });
    // Asks the server for its port, because the setting may be 0.
    lock.Publish(game->Web().Port());
}

LocalServers::LocalServers(GameServerSettings settings) : LocalServers(std::move(settings), false) {}

static GameServerSettings OnThisMachine(GameServerSettings settings, uint16_t gamePort, uint16_t relayPort) {
    settings.port = gamePort;
    settings.relayPort = relayPort;
    // With the public addresses cleared, WithDefaults sends clients to the relay on loopback, at
    // relayPort.
    settings.publicUrl.clear();
    settings.publicRelay = {};
    return settings;
}

LocalServers::LocalServers(const std::filesystem::path& folder, uint16_t gamePort, uint16_t relayPort)
    : LocalServers(OnThisMachine(ReadSettings(folder), gamePort, relayPort), true) {}
