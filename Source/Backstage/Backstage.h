// Everything that the client talks to, inside its own process: the game server, the battle relay and the publisher's
// services. The desktop game, its tests and its benchmarks each create one.
//     Backstage backstage(device.dataFolder / "Server");
//     StartupScene::Boot();
#pragma once

#include <optional>

#include "Engine/Scope.h"
#include "Server/LocalServers.h"

struct Backstage {
    // Starts the servers and points the client at them. If another process holds the given ports, the client uses that
    // one's servers, so that several clients on one machine can play together, and takes over when it exits.
    explicit Backstage(const std::filesystem::path& folder, uint16_t gamePort = 0, uint16_t relayPort = 0);

    std::optional<LocalServers> servers;
    GameServer& Server() const { return *servers->game; }

  private:
    Task<> TakeOver(std::filesystem::path folder, uint16_t gamePort, uint16_t relayPort);
    Scope life;
};
