// The relay matches players into sessions, forwards their packets in one order that all peers see, and stores each
// session's shared state for players who rejoin. A session whose seats are locked outlives its last connection by a
// minute; its clock stands still meanwhile. The relay knows nothing about the game.
// Relay accepts any kind of connection and is stepped by its caller; RelayServer serves it over WebSocket.
#pragma once

#include <list>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "Engine/Time.h"
#include "Engine/Web/WebServer.h"
#include "Simulation/Connection.h"
#include "Simulation/Messages.h"

struct RelayLimits {
    size_t clients = 2000;
    size_t message = 32 * 1024;      // Bytes. Clients send up to 14 KB, when a battle is full of monsters.
    size_t queue = 4 * 1024 * 1024;  // Bytes queued for one client; a client further behind is disconnected.
    size_t deserted = 100;           // Sessions kept while nobody is connected; beyond that, the oldest ones end.
    // Rate limits per second. A connection begins with little, and can save up five seconds' worth.
    double bytes = 128 * 1024;
    double messages = 500;
};

class Relay {
  public:
    explicit Relay(std::string key, RelayLimits limits = {});  // `key` verifies tickets (see Ticket.h).
    ~Relay();

    void Accept(std::unique_ptr<Connection> connection);
    void Pump(RealSeconds passed);

    const SharedState* Find(std::string_view session) const;  // Null when no session has that name.

  private:
    struct Session;
    struct Client;

    void Take(Client& client, const std::string& message);
    void TakePacket(Client& client, std::string_view packet);
    void On(Client& client, const relay::Hello& message);
    void On(Client& client, const relay::List& message);
    void On(Client& client, const relay::Join& message);
    void On(Client& client, const relay::Request& message);
    void On(Client& client, const relay::Authority& message);
    void On(Client& client, const relay::Master& message);
    void On(Client& client, const relay::Door& message);
    void On(Client& client, const relay::Ping& message);

    static Session& SessionOf(const Client& client);  // Throws when the client is in no session.
    void Refuse(Client& client, ShutdownReason reason);
    void Drop(Client& client);
    void Elect(Session& session, PlayerId wished);
    void EndSessions(RealSeconds passed);
    std::vector<SessionInfo> Visible(const Client& client) const;

    std::string key;
    RelayLimits limits;
    RealSeconds now, listed;
    std::list<std::unique_ptr<Client>> clients;
    std::list<std::unique_ptr<Session>> sessions;
};

// Serves a relay on loopback only; a public deployment puts a TLS proxy in front of it. The main loop drives it, either
// in the client's process or in a separate program (Tools/Relay.cpp).
class RelayServer {
  public:
    explicit RelayServer(std::string key, uint16_t port = 0, RelayLimits limits = {});  // Port 0 picks a free port.
    uint16_t Port() const { return server->Port(); }
    const Relay& Core() const { return relay; }

  private:
    Relay relay;
    Own<WebServer> server;
    Subscription pump;
};
