// A battle's requests to the game server: who plays, progress, and the result. Progress reports do not wait for a
// reply; a refusal is logged, and an expired login is renewed.
#pragma once

#include "Protocol/Commands.h"
#include "Rpc/Sender.h"

class BattleReports {
  public:
    static Task<std::optional<Room>> Enter(std::string roomName, GDSessionConfig config,
                                           std::vector<std::string> playerIds);
    static Task<> InitializeRoom();   // The first wave is about to start.
    static void ClearWave(int wave);  // That wave has started.
    static void KillWave(int wave);   // All monsters of that wave are dead.
    static void KillBoss(int monsterId);
    static void SetLiveQuest(int configId);
    static Task<ReceiveMsg<InGame_FinishR>> Finish(InGame_Finish result);  // See OutGame/BattleResults.h.

    static void MatchReconnect();  // Sends the state of a rejoined match to analytics.

    static void SetRoomName(const std::string& name);  // Lets a friend find the player's room.
    static void UnSetRoomName(const std::string& name);
};
