// Everything that the client talks to, inside its own process: the game server, the relay of battles and the
// publisher's services. The game on a desktop, its tests and its figures have one.
//     Backstage backstage(device.dataFolder / "Server");
//     StartupScene::Boot();
#pragma once

#include <optional>

#include "Engine/Scope.h"
#include "Server/LocalServers.h"

struct Backstage {
    // Tells the client where they are. Given a port, it leaves the servers to whoever has them there already: several
    // clients of this machine can so play together. When that one goes, another takes them over.
    explicit Backstage(const std::filesystem::path& folder, uint16_t gamePort = 0, uint16_t relayPort = 0);

    std::optional<LocalServers> servers;
    GameServer& Server() const { return *servers->game; }

  private:
    Task<> TakeOver(std::filesystem::path folder, uint16_t gamePort, uint16_t relayPort);
    Scope life;
};
