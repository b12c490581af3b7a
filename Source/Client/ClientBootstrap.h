// The start-up: from a client that knows nothing to one that has its texts, its player, its tables and his mails. The
// intro scene runs it each time that it is entered, and shows how far it is.
#pragma once

#include <functional>

#include "Engine/MainLoop.h"
#include "Platform/Account.h"

enum class EBootstrapProgress {
    AppDataSetting,
    SignUp,
    SignIn,
    LoadServerData,
    LoadTableData,
    DownloadTable,
    UnZipTable,
};

class ClientBootstrap {
  public:
    enum class Outcome {
        Ready,     // for the lobby
        InBattle,  // one was still running
        NeedsUpdate,
        Failed,
        Stopped,  // and the player has been told
    };
    static Task<Outcome> Run();

    static Task<> preloadRes(int waveGroup = 0);  // the lobby's road; 0: of the player's own group

    struct State {
        std::function<void(EBootstrapProgress)> OnProgress;  // one listener
        EBootstrapProgress CurrentProgress{};
        bool IsAlreadyBootstrap = false;  // it has come through once
        PlatformType LastSelectedPlatformType{};
    };
    static State& Now() { return Service<State>(); }
    static void SendProgress(EBootstrapProgress progress);

  private:
    static Task<Outcome> RunSteps();
    static void LoadTables();
};
