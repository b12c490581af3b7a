// A small HTTP and WebSocket server, polled with the main loop: the stand-in game server and the simulation relay are
// served by it, inside the client or as programs of their own.
//     auto server = Make<WebServer>();
//     server->On("/login/", [](HttpRequest request) -> Task<HttpReply> { co_return HttpReply{.body = "..."}; });
//     server->OnSocket("/agent", [](Own<WebSocket> socket, HttpRequest request) { ... });
// It listens on this machine only, unless it is given another address. It expects no browser: requests that come from a
// web page are refused. A client that breaks a limit or the protocol loses its own connection.
#pragma once

#include <functional>
#include <map>
#include <string>

#include "Engine/Web/Http.h"
#include "Engine/Web/WebSocket.h"

struct HttpRequest {
    std::string method;  // "GET" or "POST"
    std::string path;
    std::string query;  // as it came
    HttpHeaders headers;
    std::string body;

    std::string Query(std::string_view name) const;  // a value of the query, unescaped; empty when absent
};

struct WebServerLimits {
    size_t header = 16 * 1024;
    size_t body = 4 * 1024 * 1024;
    RealSeconds time{10};  // for a request to arrive, and for its answer to be taken
    int connections = 256;
    WebSocketLimits socket;
};

class WebServer final : public Object {
  public:
    // Port 0 picks a free one. Throws when it can't listen.
    explicit WebServer(uint16_t port = 0, const std::string& address = "127.0.0.1", WebServerLimits limits = {});

    // Paths that begin with the prefix; the longest that fits is taken. A handler that throws answers 500.
    void On(std::string prefix, std::function<Task<HttpReply>(HttpRequest)> handler);
    void OnSocket(std::string prefix, std::function<void(Own<WebSocket>, HttpRequest)> handler);

    uint16_t Port() const { return port; }

  private:
    class Listener;
    class Visit;
    struct Route {
        std::function<Task<HttpReply>(HttpRequest)> answer;
        std::function<void(Own<WebSocket>, HttpRequest)> welcome;
    };

    void OnEnd() override;
    std::shared_ptr<Route> Find(std::string_view path, bool socket) const;
    Task<> Answer(std::shared_ptr<Visit> visit, std::shared_ptr<Route> route, HttpRequest request);

    WebServerLimits limits;
    // of two that fit, the longer comes first
    std::map<std::string, std::shared_ptr<Route>, std::greater<>> pages, sockets;
    std::shared_ptr<int> slots = std::make_shared<int>();  // every connection holds it
    std::shared_ptr<Listener> listener;
    uint16_t port = 0;
};
