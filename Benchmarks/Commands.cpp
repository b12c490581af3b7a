/*
 * Times 10,000 requests to the game server, sent through the client's own sender, against as many
 * messages of BeastEcho. The constructor of Requests loads the content and tables, starts the
 * server and connects one player. Run() then steps the main loop until the coroutine Ask() has its
 * last reply.
 */
#include "BeastEcho.h"
#include "Benchmark.h"
#include "Data/TableInfo.h"
#include "Engine/Assets/Assets.h"
#include "Rpc/Encryptor.h"
#include "Rpc/Sender.h"
#include "Server/GameServer.h"

namespace {

// A player who owns every unit. Each request validates, copies, changes and diffs their record.
struct Requests {
    Own<GameServer> server;
    int64_t received = 0;

    Requests() {
        Service<Assets>().AddContent();
        TableSheetHelper::LoadTable();
        server = Make<GameServer>();
        Player& player = server->Enroll("test", "player");
        Sender::Default().options.url = server->Url();
        auto connected = Sender::Default().Connect({.token = server->Admit(player).roleToken});
        while (!connected.Finished()) Loop().Step(RealMs(25));
        Send(Role_Login{}).Detach();
    }
    Task<> Ask(int times) {
        for (int i = 0; i < times; ++i) {
            // The counter runs on from one run to the next, so each request brings a new value.
            // Awaiting each reply matches Run(false) of the echo.
            co_await Send(Role_SetCustomData{.key = "key", .value = std::to_string(++received)});
        }
    }
    void Run() {
        auto asked = Ask(BeastEcho::Messages);
        while (!asked.Finished()) Loop().Step(RealMs(25));
    }
};

}  // namespace

BENCHMARK_RATIO("10,000 changes of a player by the game server, against a bare echo", 3) {
    std::string body = KivUtils::O2D(Role_SetCustomData{.key = "key", .value = "12345"});
    ClientMsg request{.seq = 1, .time = 1, .ack = 1, .cmd = WireName<Role_SetCustomData>(), .body = BinaryOf(body)};
    auto ours = std::make_shared<Requests>();
    // Serialized and encrypted once here, so the echo's time includes neither.
    auto theirs = std::make_shared<BeastEcho>(Encryptor::Encrypt("x", KivUtils::O2D(request)));
    return {[=] { ours->Run(); }, [=] { theirs->Run(false); }};
}
