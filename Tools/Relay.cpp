// SIMULATION_KEY=... relay [PORT]
// Runs the relay of co-op battles on its own. The key is the one with which the game server signs the players' tickets.
#include "Simulation/Relay.h"

#include <cstdlib>
#include <iostream>

#include "Engine/Log.h"
#include "Engine/MainLoop.h"
#include "Engine/Numbers.h"
#include "RunServer.h"

int main(int count, char** words) try {
    const char* key = std::getenv("SIMULATION_KEY");
    auto port = ParseNumber<uint16_t>(count > 1 ? words[1] : "7350");
    if (!key || !*key || !port || count > 2) {
        std::cerr << "SIMULATION_KEY=... relay [PORT]\n";
        return 2;
    }
    MainLoop loop;
    RelayServer server(key, *port);
    Log::Info("the relay listens at ws://127.0.0.1:{}/simulation", server.Port());
    RunUntilSignalled(loop);
} catch (const std::exception& error) {
    std::cerr << "relay: " << error.what() << '\n';
    return 1;
}
