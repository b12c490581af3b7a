// Everything that the client talks to, inside its own process: the game server, the battle relay and the publisher's
// services. The desktop game, its tests and its benchmarks each create one.
//     Backstage backstage(device.dataFolder / "Server");
//     StartupScene::Boot();
#pragma once

#include <optional>

#include "Engine/Scope.h"
#include "Server/LocalServers.h"

struct Backstage {
    // Starts the servers and points the client at them, on the given ports if they are free. If another process runs
    // the servers of this folder, the client uses those, so that several clients on one machine can play together, and
    // takes over when that process exits.
    explicit Backstage(const std::filesystem::path& folder, uint16_t gamePort = 0, uint16_t relayPort = 0);

    std::optional<LocalServers> servers;
    GameServer& Server() const { return *servers->game; }

  private:
    void FindServers();  // Throws FolderInUse if another process is still starting them.
    Task<> TakeOver();

    std::filesystem::path folder;
    uint16_t gamePort, relayPort;
    Scope life;
};
