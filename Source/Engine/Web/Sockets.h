// The Asio context behind WebSocket and WebServer, polled by the main loop. It is heavy: include it in .cpp files only.
#pragma once

#include <boost/asio/io_context.hpp>
#include <boost/asio/ip/tcp.hpp>
#include <boost/beast/http/message.hpp>
#include <boost/beast/http/string_body.hpp>
#include <memory>

#include "Engine/MainLoop.h"
#include "Engine/Web/WebSocket.h"

namespace web {

namespace asio = boost::asio;
namespace beast = boost::beast;
namespace http = boost::beast::http;
using boost::system::error_code;
using tcp = asio::ip::tcp;

class Connection : public std::enable_shared_from_this<Connection>, public task::Link {
  public:
    Connection();
    virtual ~Connection() = default;
    virtual void Tick(RealSeconds now) = 0;  // once per frame, after its first poll
    virtual void Drop() = 0;                 // closes the socket before the context is destroyed
};

class Sockets {  // one per main loop
  public:
    ~Sockets();
    task::Link connections;
    asio::io_context context{1};

  private:
    void Poll();
    void Tick();
    // These run before the phases' other hooks, so that those see what has arrived.
    Subscription early = Loop().On(Phase::Early, {this, &Sockets::Tick}, 100);
    Subscription fixedEarly = Loop().On(Phase::FixedEarly, {this, &Sockets::Poll}, 100);
};

// Upgrades a request to the server end of a WebSocket, which holds `slot` for as long as it is connected.
Own<WebSocket> Accept(tcp::socket socket, const http::request<http::string_body>& request, WebSocketLimits limits,
                      std::shared_ptr<void> slot);

}  // namespace web
