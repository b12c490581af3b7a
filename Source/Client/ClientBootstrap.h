// The start-up sequence: it loads the texts, logs in, and loads the tables and the player's mail. The intro scene runs
// it every time it is entered and shows the progress.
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
        Ready,     // The lobby is next.
        InBattle,  // A running battle was rejoined.
        NeedsUpdate,
        Failed,
        Stopped,  // A dialog already shows the reason.
    };
    static Task<Outcome> Run();

    static Task<> preloadRes(int waveGroup = 0);  // Loads the lobby's wave road; 0 means the player's current group.

    struct State {
        std::function<void(EBootstrapProgress)> OnProgress;
        EBootstrapProgress CurrentProgress{};
        bool IsAlreadyBootstrap = false;  // The start-up has completed at least once.
        PlatformType LastSelectedPlatformType{};
    };
    static State& Now() { return Service<State>(); }
    static void SendProgress(EBootstrapProgress progress);

  private:
    static Task<Outcome> RunSteps();
    static void LoadTables();
};
