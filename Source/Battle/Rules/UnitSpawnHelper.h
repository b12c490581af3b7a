// Puts units and monsters on the field. Players' units where their player is owned, monsters at the host.
#pragma once

class BoardCellObject;

class UnitSpawnHelper {
  public:
    static void SpawnMonster(int wave, int monsterId, float level, int pathIndex);
    static void MoveBoardCell(BoardCellObject& cell, bool isHunt, bool isTeleport);  // its units close their ranks
};
