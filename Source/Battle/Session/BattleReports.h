// What a battle tells the game server, and asks it: who plays, what was beaten, how it ended. Reports of a running
// battle wait for no answer; a refused one is logged, and a lost login made anew.
#pragma once

#include "Protocol/Commands.h"
#include "Rpc/Sender.h"

class BattleReports {
  public:
    static Task<std::optional<Room>> Enter(std::string roomName, GDSessionConfig config,
                                           std::vector<std::string> playerIds);
    static Task<> InitializeRoom();   // the first wave will come
    static void ClearWave(int wave);  // it has come
    static void KillWave(int wave);   // none of it is left
    static void KillBoss(int monsterId);
    static void SetLiveQuest(int configId);
    static Task<ReceiveMsg<InGame_FinishR>> Finish(InGame_Finish result);

    static void FirstGame(bool isStart);  // the publisher follows a beginner's first battles with the computer

    static void SetRoomName(const std::string& name);  // by which a friend finds the player
    static void UnSetRoomName(const std::string& name);
};
