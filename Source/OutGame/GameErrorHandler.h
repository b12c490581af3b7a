// Tells the player what went wrong, and leads on: back to the intro, where the start-up runs again, to a newer version, or out
// of the game. Nobody waits for it. Its dialogs lie over everything, one at a time: while one is open, the next has nothing
// to add.
#pragma once

#include <functional>
#include <string>

#include "Engine/Task.h"

class GameErrorHandler {
  public:
    // Texts, or keys of the text table.
    static void ShowErrorAndQuit(std::string description) { ShowErrorAndQuit("popup_system_title", std::move(description)); }
    static void ShowErrorAndQuit(std::string title, std::string description);
    static void ShowErrorAndIntro(std::string description);
    static void ShowServerNetworkErrorAndIntro();
    static void ShowForceUpdate();

    static void ShowInGameNetworkError();          // takes the time that the session needs to end
    static void ShowInGameNetworkErrorAndIntro();  // ends the battle itself, first
    static Task<> OnErrorAsync(int errorCode);     // a battle that didn't start: GameSessionInitErrorCode

    static bool IsAsking();  // what would lead to the next error had better wait

  private:
    static void Tell(std::string title, std::string message, std::function<Task<>()> lead);
};
