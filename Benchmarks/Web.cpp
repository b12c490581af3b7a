#include "BeastEcho.h"
#include "Benchmark.h"
#include "Engine/MainLoop.h"
#include "Engine/Web/WebServer.h"

namespace {

constexpr int Messages = BeastEcho::Messages;
const std::string Text(40, 'x');

struct Ours {
    Own<WebServer> server = Make<WebServer>();
    Own<WebSocket> guest, socket;
    int came = 0, wanted = 0;

    Ours() {
        server->OnSocket("/", [this](Own<WebSocket> made, HttpRequest) {
            guest = std::move(made);
            guest->received.Add([this](std::string_view bytes) { guest->Send(std::string(bytes)); });
        });
        socket = WebSocket::Connect("ws://127.0.0.1:" + std::to_string(server->Port()));
        socket->received.Add([this](std::string_view) {
            if (++came < wanted) socket->Send(Text);
        });
        while (!socket->IsOpen()) Loop().Step(RealMs(25));
    }
    void Run(int atOnce) {
        came = 0;
        wanted = Messages - atOnce + 1;
        for (int i = 0; i < atOnce; ++i) socket->Send(Text);
        while (came < Messages) Loop().Step(RealMs(25));
    }
};

Contest Race(bool atOnce) {
    auto ours = std::make_shared<Ours>();
    auto theirs = std::make_shared<BeastEcho>(Text);
    return {[=] { ours->Run(atOnce ? Messages : 1); }, [=] { theirs->Run(atOnce); }};
}

}  // namespace

BENCHMARK_RATIO("10,000 WebSocket messages echoed one by one", 1.5) { return Race(false); }
BENCHMARK_RATIO("10,000 WebSocket messages echoed all at once", 1.5) { return Race(true); }
