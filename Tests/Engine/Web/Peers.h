// For tests of the web layer: a loop with a server, and peers that misbehave.
#pragma once

#include <gtest/gtest.h>

#include <atomic>
#include <functional>
#include <optional>
#include <string>
#include <thread>

#include "Engine/MainLoop.h"
#include "Engine/Web/WebServer.h"

// Listens on loopback and passes each connection to a function on its own thread.
class Peer {
  public:
    explicit Peer(std::function<void(int socket)> serve);
    ~Peer();
    std::string Address() const { return "127.0.0.1:" + std::to_string(port); }

  private:
    int listening;
    std::atomic<int> client = -1;
    uint16_t port;
    std::thread thread;
};

// Sends the text to each client and then closes.
std::function<void(int)> Responds(std::string text);
void SilentUntilLeft(int socket);

// A proxy in front of a server. It can terminate TLS, and can cut the connection after a number of bytes.
struct Front {
    uint16_t port;
    struct ssl_ctx_st* tls = nullptr;
    size_t cutAfter = SIZE_MAX;
    void operator()(int client) const;
};

// A certificate for a name such as "IP:127.0.0.1" or "DNS:localhost", and a server TLS context that presents it.
struct Certificate {
    explicit Certificate(const std::string& name);
    ~Certificate();
    struct ssl_ctx_st* tls;
    std::string file;
};

int ConnectTo(uint16_t port);

struct WebTest : testing::Test {
    MainLoop loop;
    Own<WebServer> server = Make<WebServer>();

    std::string Http(const std::string& path) const {
        return "http://127.0.0.1:" + std::to_string(server->Port()) + path;
    }
    std::string Ws(const std::string& path) const { return "ws://127.0.0.1:" + std::to_string(server->Port()) + path; }

    // Real sockets need a little real time.
    bool StepUntil(const std::function<bool()>& test, RealSeconds frame = RealMs(1));
    HttpReply Wait(Task<HttpReply> task, RealSeconds frame = RealMs(1));
};
