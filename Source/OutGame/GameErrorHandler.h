// Tells the player what went wrong, and leads on: back to the intro, where the start-up runs again, to a newer version,
// or out of the game. Nobody waits for it. Its dialogs lie over everything, one at a time: while one is open, the next
// has nothing to add.
#pragma once

#include <functional>
#include <string>

#include "Engine/Task.h"
#include "Platform/Account.h"

class GameErrorHandler {
  public:
    // Texts, or keys of the text table.
    static void ShowErrorAndQuit(std::string description);
    static void ShowErrorAndQuit(std::string title, std::string description);
    static void ShowErrorAndIntro(std::string description);
    static void ShowServerNetworkErrorAndIntro();
    static void ShowServerNetworkErrorRestart();
    static void ShowForceUpdate();
    static void ShowMainternenceNoticeQuit();
    static bool OnAppSettingError(int errorCode);  // AppSetting::Flags; false: it knows no such code, and shows nothing

    static void ShowInGameNetworkError();          // takes the time that the session needs to end
    static void ShowInGameNetworkErrorAndIntro();  // ends the battle itself, first
    static Task<> OnErrorAsync(int errorCode);     // a battle that didn't start: GameSessionInitErrorCode

    // What the studio's account service would report: AccountLogin.h
    static void OnLoginError(KalduneErrorCode code);
    static void OnSessionExpired();
    static void OnReconnect(KalduneErrorCode code);
    static Task<bool> OnDisconnect(KalduneWebSocketCloseDescription description, bool isReconnect);  // true: for good

    static bool IsAsking();  // what would lead to the next error had better wait

  private:
    static void Tell(std::string title, std::string message, std::function<Task<>()> lead);
};
