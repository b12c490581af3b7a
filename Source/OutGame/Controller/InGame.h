// Battles that the player didn't choose in the lobby: one that still runs when the client starts, and a friend's room
// whose link has opened the game.
#pragma once

#include <string>

#include "Engine/Task.h"
#include "Protocol/Commands.h"

namespace Controller {

class InGame {
  public:
    // how the battle that is being entered was reached: Constants::ingame_reconnect ...
    static std::string& IsReconnectFlag();

    // The start-up asks last whether a battle runs, but the gate to the lobby may have to know before that.
    static void BeginLaunch();
    static void EndLaunch();        // nobody will ask any more
    static Task<bool> Reconnect();  // true: the player is back in his battle
    static Task<bool> handleReconnectLaunch();

    static bool& skipTutorialOnInvite();  // a new player was invited, and has gone straight into that battle
    static bool hasJoinRoomOnLaunch();
    static Task<bool> handleJoinOnLaunch();  // once; true: the player is in the room

  private:
    static Task<bool> TryReconnect();
    static Task<> TryFinishLastGame(int wave);
};

}  // namespace Controller
