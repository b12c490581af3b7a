// Logs the player in: publisher login, game server authentication, connection and the player's record. When the session
// is lost, it logs in again silently or shows why it can't. Only one login runs at a time; concurrent callers share
// its result. Only the first login after the start of the game ends the account's session on another device; any other
// login yields to that device.
#pragma once

#include "Engine/Task.h"

class LoginController {
  public:
    static Task<bool> Login();                   // Starts with a fresh publisher login.
    static void RestartWait();                   // A person has answered an error, so the start counts from now.
    static void HandleErrorCode(int code);       // Starts a re-login if the code means a lost session.
    static Task<bool> IsPingOk(int timeoutSec);  // True if the server answers, or a re-login succeeds, in time.
    static Task<> WaitForServer();               // Blocks input until it answers, and shows a longer wait.

    // The listeners are removed while the game is in the background. A close during that time is handled on return.
    static void AddListeners();
    static void RemoveListeners();
};
