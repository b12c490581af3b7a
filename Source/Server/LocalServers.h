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

// Keeps a second server out of a folder: the two would overwrite each other's players. A crash releases the lock.
class FolderLock {
  public:
    explicit FolderLock(const std::filesystem::path& folder);  // Throws if the folder is locked.
    FolderLock(const FolderLock&) = delete;
    ~FolderLock();

  private:
    int handle;
};

struct LocalServers {
    static constexpr uint16_t DefaultGamePort = 7340, DefaultRelayPort = 7350;

    // The folder's settings.json and keys, with the default ports unless the file names others.
    static GameServerSettings ReadSettings(const std::filesystem::path& folder);

    // Both throw std::system_error if a port is taken, and std::runtime_error if the folder is.
    explicit LocalServers(GameServerSettings settings);
    // For clients on this machine: ignores the ports and public addresses in settings.json. Port 0 picks a free one.
    explicit LocalServers(const std::filesystem::path& folder, uint16_t gamePort = 0, uint16_t relayPort = 0);

    RelayServer relay;
    FolderLock lock;  // After the relay, so that a second client on this machine sees the taken port first.
    Own<GameServer> game;
};
