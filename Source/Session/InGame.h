// Battles that are entered without the lobby's buttons: one that is still running, or a friend's room whose invitation
// link opened the game.
#pragma once

#include <string>
#include <string_view>

#include "Engine/Task.h"

namespace Controller {

class InGame {
  public:
    // Returns to the battle that the game server still considers running, after a start of the game or an outage. True
    // if the player is back in it; otherwise it is closed, and the lobby shows what it paid. Throws if the game server
    // can't be reached.
    static Task<bool> Reconnect();
    // Abandons the battle that InGameRpcImpl::AlreadyGame reports as running. It always returns false.
    static Task<bool> CloseReconnect();

    // The intro's gate closes while the start-up still runs, and then waits for whether that has led into a battle. The
    // start-up completes the result, or cancels it if it fails.
    static Completion<bool> BeginLaunch();
    static Task<bool> handleReconnectLaunch();

    static std::string& IsReconnectFlag();  // What leads into the next battle: Constants::ingame_byshare, or others.
    static bool& skipTutorialOnInvite();    // An invited new player went straight into the friend's battle.
    static bool& skipAchiveNotice();        // A tutorial holds back the achievement banners.
    static bool hasJoinRoomOnLaunch();
    static Task<bool> handleJoinOnLaunch();  // Consumes the invitation. True if the player joined the room.
    // Joins a friend's room, and first moves the player to its wave group. A refusal shows a toast.
    static Task<bool> TryIntoRoom(std::string roomId, int waveGroup);
    static bool IsSelf(std::string_view playerId);
};

}  // namespace Controller
