// Shows an error dialog and then restarts from the intro, opens the update page or quits. Callers don't wait for it.
// Its dialogs are on top of everything, one after the other. An error that is already open or queued is not repeated.
#pragma once

#include <functional>
#include <string>

#include "Engine/Task.h"
#include "Platform/Account.h"

class GameErrorHandler {
  public:
    // The arguments are texts or text keys.
    static void ShowErrorAndQuit(std::string description);
    static void ShowErrorAndQuit(std::string title, std::string description);
    static void ShowErrorAndIntro(std::string description);
    static void ShowServerNetworkErrorAndIntro();
    static void ShowServerNetworkErrorRestart();
    static void ShowForceUpdate();
    static void ShowMainternenceNoticeQuit();
    // Takes AppSetting::Flags. Returns false, without a dialog, for an unknown code.
    static bool OnAppSettingError(int errorCode);

    static void ShowInGameNetworkError();          // After OK, waits 5 seconds and returns to the intro.
    static void ShowInGameNetworkErrorAndIntro();  // Shuts the battle down first.
    static Task<> OnErrorAsync(int errorCode);     // A battle failed to start; returns to the lobby or the intro.

    // Callbacks for the studio's account service; see AccountLogin.h.
    static void OnLoginError(KalduneErrorCode code);
    static void OnSessionExpired();
    static void OnReconnect(KalduneErrorCode code);
    // Returns false while the service reconnects or the game quits.
    static Task<bool> OnDisconnect(KalduneWebSocketCloseDescription description, bool isReconnect);

    static bool IsAsking();  // True while a dialog is open or queued. Work that could raise another error should wait.

  private:
    static void Report(std::string title, std::string message, std::function<Task<>()> next);
};
