// server [FOLDER]
// Runs the game server and the relay without a client. FOLDER holds settings.json, the keys and the players' files.
// docs/hosting.md explains how to offer it to other machines.
#include "Data/TableInfo.h"
#include "Engine/Assets/Assets.h"
#include "Engine/Log.h"
#include "RunServer.h"
#include "Server/LocalServers.h"

int main(int count, char** words) try {
    if (count > 2 || (count == 2 && words[1][0] == '-')) {
        fmt::print(stderr, "server [FOLDER]\n");
        return 2;
    }
    MainLoop loop;
    Service<Assets>().AddContent();
    TableSheetHelper::LoadTable();
    LocalServers servers(LocalServers::ReadSettings(count > 1 ? words[1] : "Server"));
    Publisher::ServeGuests(*servers.game);

    const GameServerSettings& settings = servers.game->settings;
    Log::Info("the game server listens at {}, the relay at port {}", servers.game->Url(), servers.relay.Port());
    Log::Info("clients use {} and the relay at {}:{}",
              settings.publicUrl.empty() ? servers.game->Url() : settings.publicUrl, settings.publicRelay.host,
              settings.publicRelay.port);
    RunUntilSignalled(loop);
    Log::Info("shutting down");
} catch (const std::exception& error) {
    fmt::print(stderr, "server: {}\n", error.what());
    return 1;
}
