// The servers that one machine needs to play: the game server and the relay of its battles, in the client's process or
// alone (Tools/Server.cpp), and the keys that they share with others of this machine.
//     LocalServers servers(data / "Server");
//     Sender::Default().options.url = servers.game->Url();
// A file settings.json in the folder chooses among the GameServerSettings: {"tutorialB": false, "samplePlayers": true}
#pragma once

#include "Server/GameServer.h"
#include "Simulation/Relay.h"

// Made at the first call, and readable by its owner only.
std::string SharedKey(const std::filesystem::path& file);

struct LocalServers {
    // 0: free ones
    explicit LocalServers(const std::filesystem::path& folder, uint16_t gamePort = 0, uint16_t relayPort = 0);

    std::string relayKey;
    RelayServer relay;
    Own<GameServer> game;
};

// The publisher says who logs in and what is paid. Whoever stands in for him signs it with the key "publisher.key" of
// the folder:
//     .login = [key](const std::string& player) { return PublisherLogin{player, Publisher::SignLogin(player, key),
//     now}; } .paid = [=](const std::string& order) { Http::Post(url + "/publisher/paid", Publisher::SignPayment(order,
//     key)).Detach(); }
namespace Publisher {
std::string SignLogin(const std::string& player, std::string_view key);
std::string SignPayment(const std::string& order, std::string_view key);
}  // namespace Publisher
