// Battles that are entered at launch instead of from the lobby: one that is still running, or a friend's room whose
// invitation link opened the game. What a running battle reports is in Battle/Session/BattleReports.h.
#pragma once

#include <string>
#include <string_view>

#include "Engine/Task.h"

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
    static bool& skipAchiveNotice();      // A tutorial holds back the achievement banners.
    static bool hasJoinRoomOnLaunch();
    static Task<bool> handleJoinOnLaunch();  // Consumes the invitation. True if the player joined the room.
    // Joins a friend's room, and first moves the player to its wave group. A refusal shows a toast.
    static Task<bool> TryIntoRoom(std::string roomId, int waveGroup);

    // Abandons the battle that InGameRpcImpl::AlreadyGame reports as running. It always returns false.
    static Task<bool> CloseReconnect();
    static bool IsSelf(std::string_view playerId);

  private:
    static Task<bool> TryReconnect();
    static Task<> TryFinishLastGame(int wave);
};

}  // namespace Controller
