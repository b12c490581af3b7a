// Battles that are entered at launch instead of from the lobby: one that is still running, or a friend's room whose
// invitation link opened the game.
#pragma once

#include <string>

#include "Engine/Task.h"
#include "Protocol/Commands.h"

namespace Controller {

class InGame {
  public:
    // How the current battle was entered: Constants::ingame_reconnect and its siblings.
    static std::string& IsReconnectFlag();

    // The start-up checks for a running battle last, but the intro page may wait for the result earlier.
    static void BeginLaunch();
    static void EndLaunch();        // Cancels that wait.
    static Task<bool> Reconnect();  // True if the player rejoined a battle.
    static Task<bool> handleReconnectLaunch();

    static bool& skipTutorialOnInvite();  // An invited new player went straight into the friend's battle.
    static bool hasJoinRoomOnLaunch();
    static Task<bool> handleJoinOnLaunch();  // Consumes the invitation. True if the player joined the room.

  private:
    static Task<bool> TryReconnect();
    static Task<> TryFinishLastGame(int wave);
};

}  // namespace Controller
