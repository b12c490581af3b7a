// The meeting place of runners: it brings players into sessions, passes their packets on in one order that all peers
// see, and keeps each session's shared state, so that a player who comes back finds it. It knows no game.
// Its heart takes links of any kind, and time as it is told. A RelayServer serves it over WebSocket.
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
    size_t message = 256 * 1024;     // bytes
    size_t queue = 4 * 1024 * 1024;  // bytes on their way to a client; one that lags further behind is cut off
    // Each second; five seconds' worth may come at once.
    double bytes = 256 * 1024;
    double messages = 500;
};

class Relay {
  public:
    explicit Relay(std::string key, RelayLimits limits = {});  // the key of the tickets; see Ticket.h
    ~Relay();

    void Accept(std::unique_ptr<Connection> link);
    void Pump(RealSeconds passed);

    size_t Clients() const { return clients.size(); }
    const SharedState* Find(std::string_view session) const;  // null when there is none of that name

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

    static Session& SessionOf(const Client& client);  // throws when it has none
    void Refuse(Client& client, ShutdownReason reason);
    void Drop(Client& client);
    void Elect(Session& session, PlayerId wished);
    std::vector<SessionInfo> Visible(const Client& client) const;

    std::string key;
    RelayLimits limits;
    RealSeconds now, listed;
    std::list<std::unique_ptr<Client>> clients;
    std::list<std::unique_ptr<Session>> sessions;
};

// On this machine only: for the world, let a proxy that speaks TLS stand before it. Driven by the main loop, in the
// client's process as well as in a program of its own (Tools/Relay.cpp).
class RelayServer {
  public:
    explicit RelayServer(std::string key, uint16_t port = 0, RelayLimits limits = {});  // 0 picks a free one
    uint16_t Port() const { return server->Port(); }
    const Relay& Core() const { return relay; }

  private:
    Relay relay;
    Own<WebServer> server;
    Subscription pump;
};
