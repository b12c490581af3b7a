// What players do on their boards: merge, sell, move and swap, send to the hunt and bring home.
#pragma once

#include "Battle/World.h"

class BoardCellObject;

class BoardController final : public NetController<BoardController> {
  public:
    void SetUp();  // when all players are there
    static void MoveAndSwap(BoardCellObject& cell, BoardCellObject& other, bool isHunt, bool isTeleport);  // all of both
};
