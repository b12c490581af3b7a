// SIMULATION_KEY=... relay [PORT]
// Runs the relay of co-op battles on its own. The key is the one with which the game server signs the players' tickets.
#include "Simulation/Relay.h"

#include <chrono>
#include <cstdlib>
#include <iostream>
#include <thread>

#include "Engine/Log.h"
#include "Engine/MainLoop.h"
#include "Engine/Numbers.h"

int main(int count, char** words) {
    const char* key = std::getenv("SIMULATION_KEY");
    auto port = ParseNumber<uint16_t>(count > 1 ? words[1] : "7350");
    if (!key || !*key || !port || count > 2) {
        std::cerr << "SIMULATION_KEY=... relay [PORT]\n";
        return 2;
    }
    MainLoop loop;
    RelayServer server(key, *port);
    Log::Info("the relay listens at ws://127.0.0.1:{}/simulation", server.Port());
    for (auto last = std::chrono::steady_clock::now(); !loop.Quitting();) {
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
        auto now = std::chrono::steady_clock::now();
        loop.Step(RealSeconds(std::chrono::duration<double>(now - std::exchange(last, now)).count()));
    }
}
