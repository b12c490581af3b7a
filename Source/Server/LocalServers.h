// The game server and the battle relay together, in the client's process or on their own (Tools/Server.cpp), and the
// key files that they share with other processes on this machine.
//     LocalServers servers(data / "Server");
//     Sender::Default().options.url = servers.game->Url();
// A settings.json in the folder overrides GameServerSettings, for example {"tutorialB": false}.
#pragma once

#include "Server/GameServer.h"
#include "Server/Publisher.h"
#include "Simulation/Relay.h"

// Reads a key file. The first call creates it, readable by its owner only. Throws if it can't be read or is empty.
std::string SharedKey(const std::filesystem::path& file);

// Thrown when another process runs the servers of a folder.
struct FolderInUse : std::runtime_error {
    FolderInUse(const std::filesystem::path& folder, int process, uint16_t gamePort);
    uint16_t gamePort;  // Of that process; 0 while it is still starting.
};

// Keeps a second server out of a folder: the two would overwrite each other's players. A crash releases the lock. The
// lock's file "server.lock" says which process holds it and where its game server listens.
class FolderLock {
  public:
    explicit FolderLock(const std::filesystem::path& folder);  // Throws FolderInUse if the folder is locked.
    FolderLock(const FolderLock&) = delete;
    ~FolderLock();

    void Publish(uint16_t gamePort);
    bool IsHeld() const { return isHeld; }  // False on a file system without locks.

  private:
    FolderLock(std::filesystem::path file, int flags);
    std::filesystem::path file;
    int handle;
    bool isHeld = false;
};

struct LocalServers {
    static constexpr uint16_t DefaultGamePort = 7340, DefaultRelayPort = 7350;

    // The folder's settings.json and keys, with the default ports unless the file names others.
    static GameServerSettings ReadSettings(const std::filesystem::path& folder);

    // Throws FolderInUse, or std::system_error if a port is taken.
    explicit LocalServers(GameServerSettings settings);
    // For clients on this machine: ignores the ports and public addresses in settings.json. A port that is 0 or taken
    // is replaced by a free one.
    explicit LocalServers(const std::filesystem::path& folder, uint16_t gamePort = 0, uint16_t relayPort = 0);

    FolderLock lock;
    RelayServer relay;
    Own<GameServer> game;

  private:
    LocalServers(GameServerSettings settings, bool replacesTakenPorts);
};
