// A small HTTP and WebSocket server, polled by the main loop. It serves the stand-in game server and the simulation
// relay, inside the client or as separate programs.
//     auto server = Make<WebServer>();
//     server->On("/login/", [](HttpRequest request) -> Task<HttpReply> { co_return HttpReply{.body = "..."}; });
//     server->OnSocket("/agent", [](Own<WebSocket> socket, HttpRequest request) { ... });
// It listens on loopback unless it is given another address. Requests from web pages are refused. A client that exceeds
// a limit or violates the protocol is disconnected.
#pragma once

#include <functional>
#include <map>
#include <string>

#include "Engine/Web/Http.h"
#include "Engine/Web/WebSocket.h"

struct HttpRequest {
    std::string method;  // "GET" or "POST"
    std::string path;
    std::string query;  // still escaped
    HttpHeaders headers;
    std::string body;

    std::string Query(std::string_view name) const;  // a query parameter, unescaped; empty if absent
};

struct WebServerLimits {
    size_t header = 16 * 1024;
    size_t body = 4 * 1024 * 1024;
    RealSeconds time{10};  // timeout for reading a request, and for writing its response
    int connections = 256;
    WebSocketLimits socket;
};

class WebServer final : public Object {
  public:
    // Port 0 picks a free port. Throws if it can't listen.
    explicit WebServer(uint16_t port = 0, const std::string& address = "127.0.0.1", WebServerLimits limits = {});

    // Routes by path prefix; the longest match wins. If the handler throws, the response is 500. Paths with escapes or
    // dot segments are refused.
    void On(std::string prefix, std::function<Task<HttpReply>(HttpRequest)> handler);
    void OnSocket(std::string prefix, std::function<void(Own<WebSocket>, HttpRequest)> handler);

    uint16_t Port() const { return port; }

  private:
    class Listener;
    class Session;
    struct Route {
        std::function<Task<HttpReply>(HttpRequest)> answer;
        std::function<void(Own<WebSocket>, HttpRequest)> accept;
    };

    void OnEnd() override;
    std::shared_ptr<Route> Find(std::string_view path, bool socket) const;
    Task<> Answer(std::shared_ptr<Session> session, std::shared_ptr<Route> route, HttpRequest request);

    WebServerLimits limits;
    // Descending order puts the longer of two matching prefixes first.
    std::map<std::string, std::shared_ptr<Route>, std::greater<>> pages, sockets;
    std::shared_ptr<int> slots = std::make_shared<int>();  // every connection holds a copy, so use_count() counts them
    std::shared_ptr<Listener> listener;
    uint16_t port = 0;
};
