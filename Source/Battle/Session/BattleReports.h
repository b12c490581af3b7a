// What a battle tells the game server while it runs. Nobody waits for the answers but the end of the match does for its own.
#pragma once

class BattleReports {
  public:
    static void ClearWave(int wave);
    static void KillWave(int wave);
    static void KillBoss(int monsterId);
    static void SetLiveQuest(int configId);
};
