#include "BeastEcho.h"
#include "Benchmark.h"
#include "Engine/MainLoop.h"
#include "Rpc/Encryptor.h"
#include "Rpc/RpcServer.h"
#include "Rpc/Sender.h"

struct NumberReply {
    int number = 0;
};
struct Echo_Number {
    using Reply = NumberReply;
    int number = 0;
};

namespace {

struct Requests {
    Own<WebServer> web = Make<WebServer>();
    Own<RpcServer> server = Make<RpcServer>(RpcRules{
        .open = [](const std::string&) { return RpcLogin{1}; },
        .answer =
            [](const RpcCall& call) {
                auto command = KivUtils::D2O<Echo_Number>(call.body);
                return RpcAnswer{.body = KivUtils::O2D(NumberReply{command.number})};
            },
    });
    int received = 0;

    Requests() {
        server->Serve(*web);
        Sender::Default().options.url = "http://127.0.0.1:" + std::to_string(web->Port());
        auto connected = Sender::Default().Connect({});
        while (!connected.Finished()) Loop().Step(RealMs(25));
    }
    Task<> Ask(int times) {
        for (int i = 0; i < times; ++i) received += (co_await Send(Echo_Number{.number = 1})).data.number;
    }
    void Run(int atOnce) {
        received = 0;
        for (int i = 0; i < atOnce; ++i) Ask(BeastEcho::Messages / atOnce).Detach();
        while (received < BeastEcho::Messages) Loop().Step(RealMs(25));
    }
};

Comparison Compare(int atOnce) {
    ClientMsg request{
        .seq = 1, .time = 1, .ack = 1, .cmd = WireName<Echo_Number>(), .body = BinaryOf(KivUtils::O2D(Echo_Number{}))};
    auto ours = std::make_shared<Requests>();
    auto theirs = std::make_shared<BeastEcho>(Encryptor::Encrypt("x", KivUtils::O2D(request)));
    return {[=] { ours->Run(atOnce); }, [=] { theirs->Run(atOnce > 1); }};
}

}  // namespace

BENCHMARK_RATIO("10,000 requests one by one, against a bare echo", 1.5) { return Compare(1); }
BENCHMARK_RATIO("10,000 requests, a hundred in flight, against a bare echo", 1.5) { return Compare(100); }
