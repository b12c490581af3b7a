// The game server and the battle relay together, in the client's process or on their own (Tools/Server.cpp), and the
// key files that they share with other processes on this machine.
//     LocalServers servers(data / "Server");
//     Sender::Default().options.url = servers.game->Url();
// A settings.json in the folder overrides GameServerSettings, for example {"tutorialB": false}.
#pragma once

#include "Server/GameServer.h"
#include "Simulation/Relay.h"

// Reads a key file. The first call creates it, readable by its owner only.
std::string SharedKey(const std::filesystem::path& file);

struct LocalServers {
    // A port of 0 picks a free one.
    explicit LocalServers(const std::filesystem::path& folder, uint16_t gamePort = 0, uint16_t relayPort = 0);

    std::string relayKey;
    RelayServer relay;
    Own<GameServer> game;
};

// The publisher vouches for logins and payments. Its stand-in signs them with the folder's "publisher.key";
// Backstage.cpp shows how.
namespace Publisher {
std::string SignLogin(const std::string& player, std::string_view key);
std::string SignPayment(const std::string& order, std::string_view key);
}  // namespace Publisher
