/*
 * Measures WebSocket messages echoed through the engine's own server and client against BeastEcho.
 * Ours holds both ends of one loopback connection, and its constructor steps the loop until the
 * socket is open. Run sends the first messages, and the callbacks do the rest while it keeps
 * stepping the loop.
 */
#include "BeastEcho.h"
#include "Benchmark.h"
#include "Engine/MainLoop.h"
#include "Engine/Web/WebServer.h"

namespace {

constexpr int Messages = BeastEcho::Messages;
const std::string Text(40, 'x');

struct Ours {
    Own<WebServer> server = Make<WebServer>();
    Own<WebSocket> accepted, socket;
    int received = 0, wanted = 0;

    Ours() {
        server->OnSocket("/", [this](Own<WebSocket> made, HttpRequest) {
            accepted = std::move(made);
            accepted->received.Add([this](std::string_view bytes) { accepted->Send(std::string(bytes)); });
        });
        socket = WebSocket::Connect("ws://127.0.0.1:" + std::to_string(server->Port()));
        socket->received.Add([this](std::string_view) {
            if (++received < wanted) socket->Send(Text);
        });
        while (!socket->IsOpen()) Loop().Step(RealMs(25));
    }
    void Run(int atOnce) {
        received = 0;
        // The sends add up to atOnce + wanted - 1 = Messages. With atOnce = 1, each reply but the
        // last triggers another send; with atOnce = Messages, wanted is 1 and no reply does.
        wanted = Messages - atOnce + 1;
        for (int i = 0; i < atOnce; ++i) socket->Send(Text);
        while (received < Messages) Loop().Step(RealMs(25));
    }
};

Comparison Compare(bool atOnce) {
    auto ours = std::make_shared<Ours>();
    auto theirs = std::make_shared<BeastEcho>(Text);
    return {[=] { ours->Run(atOnce ? Messages : 1); }, [=] { theirs->Run(atOnce); }};
}

}  // namespace

BENCHMARK_RATIO("10,000 WebSocket messages echoed one by one", 1.5) { return Compare(false); }
BENCHMARK_RATIO("10,000 WebSocket messages echoed all at once", 1.5) { return Compare(true); }
