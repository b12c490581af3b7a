// A connection between a runner and the relay. It delivers whole messages in order and loses none while it is open.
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
    virtual bool Receive(std::string& message) = 0;  // Returns false when no message has arrived.
    virtual bool Open() const = 0;  // False once either side has closed it; messages already received stay readable.
};

// Creates both ends of an in-process connection.
std::pair<std::unique_ptr<Connection>, std::unique_ptr<Connection>> MemoryConnection();

std::unique_ptr<Connection> OverSocket(Own<WebSocket> socket);

struct Endpoint {          // The address of a relay, as the game server provides it.
    std::string ticket{};  // Identifies the player (see Ticket.h). Never log it.
    std::string version{}, region{}, host{};
    uint16_t port = 0;
};
using Dial = std::function<std::unique_ptr<Connection>(const Endpoint&)>;
std::unique_ptr<Connection> OpenSocket(const Endpoint& endpoint);  // Uses TLS unless the relay runs on this machine.
