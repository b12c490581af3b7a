// A connection between a runner and the relay: whole messages, in order, none lost while it is open.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

#include "Engine/Web/WebSocket.h"

struct Connection {
    virtual ~Connection() = default;
    virtual void Send(std::string_view message) = 0;
    virtual bool Receive(std::string& message) = 0;  // false: nothing has arrived
    virtual bool Open() const = 0;  // false once either side has closed it; what had arrived can be read
};

// Both ends of a connection inside this process.
std::pair<std::unique_ptr<Connection>, std::unique_ptr<Connection>> MemoryConnection();

std::unique_ptr<Connection> OverSocket(Own<WebSocket> socket);

struct Endpoint {          // of a relay, as the game server names it
    std::string ticket{};  // who this player is (Ticket.h); never log it
    std::string version{}, region{}, host{};
    uint16_t port = 0;
};
using Dial = std::function<std::unique_ptr<Connection>(const Endpoint&)>;
std::unique_ptr<Connection> OpenSocket(const Endpoint& endpoint);  // encrypted, unless the relay runs on this machine
