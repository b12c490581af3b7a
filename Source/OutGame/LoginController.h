// Logs the player in and keeps him there: the publisher's login, the game server's, the link, and the player's whole
// record. When the link is lost for good, it logs in again without a word, or says why that is no use. There is one
// login at a time; whoever asks meanwhile gets the outcome of that one.
#pragma once

#include "Engine/Task.h"

class LoginController {
  public:
    static Task<bool> Login();                   // with a fresh login at the publisher
    static void HandleErrorCode(int code);       // of a failed request: a lost session is made anew
    static Task<bool> IsPingOk(int timeoutSec);  // the server answers in time, or has let the player in again

    // While the game lies in the background, nobody reacts to the link; what has become of it counts afterwards.
    static void AddListeners();
    static void RemoveListeners();
};
