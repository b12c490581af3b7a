// The game server and the relay alone, for clients that play together on this machine.
// server [FOLDER]: keeps players and keys there
#include <chrono>
#include <thread>

#include "Data/TableInfo.h"
#include "Engine/Assets/Assets.h"
#include "Engine/Log.h"
#include "Server/LocalServers.h"

int main(int count, char** words) {
    MainLoop loop;
    Service<Assets>().AddContent();
    TableSheetHelper::LoadTable();
    LocalServers servers(count > 1 ? words[1] : "Server", 7340, 7350);
    Log::Info("the game server listens at {}", servers.game->Url());
    for (auto last = std::chrono::steady_clock::now(); !loop.Quitting();) {
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
        auto now = std::chrono::steady_clock::now();
        loop.Step(RealSeconds(std::chrono::duration<double>(now - std::exchange(last, now)).count()));
    }
}
