// The start-up: from a client that knows nothing to one that has its texts, its player, its tables and his mails. The intro
// scene runs it each time that it is entered, and shows how far it is.
#pragma once

#include <functional>

#include "Engine/Task.h"

enum class EBootstrapProgress { AppDataSetting, SignUp, SignIn, LoadServerData, LoadTableData, DownloadTable, UnZipTable };

class ClientBootstrap {
  public:
    static Task<bool> Run();  // false: it ended early, or led back into a running battle

    using Progress = std::function<void(EBootstrapProgress)>;
    static Progress& OnProgress();  // one listener
    static void SendProgress(EBootstrapProgress progress) { if (OnProgress()) OnProgress()(progress); }

  private:
    static Task<bool> RunSteps();
};
