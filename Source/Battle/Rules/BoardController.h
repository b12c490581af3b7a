// What players do on their boards: merge, sell, move and swap, send to the hunt and bring home.
#pragma once

#include "Battle/Rules/NetPlayer.h"

class BoardCellObject;

class BoardController final : public NetController<BoardController> {
  public:
    // By the cell; the player's own peer does it. Numbered in this order on the wire.
    // A full cell becomes one unit of the next grade; one unit is sold, or goes hunting; all of a hunt's cell come
    // home.
    Call<std::string, int, int> Rpc_Upgrade{this, &BoardController::Upgrade, From::Any};
    Call<std::string, int, int> Rpc_Sell{this, &BoardController::Sell, From::Any};
    Call<Ref<NetPlayer>, int> Rpc_Hunt{this, &BoardController::Hunt, From::Any};
    Call<Ref<NetPlayer>, int> Rpc_ExitHunt{this, &BoardController::ExitHunt, From::Any};

    void SetUp();  // when all players are there

    // ---- the buttons on a cell of the player before the screen
    void OnUpgrade(BoardCellObject& cell);
    void OnSell(BoardCellObject& cell);
    void OnHunt(BoardCellObject& cell);

    // All units of both, if all can move.
    static void MoveAndSwap(BoardCellObject& cell, BoardCellObject& other, bool isTeleport = false);
    // Units have left a cell that had so many: if it was full, another one fills it up.
    static void DespawnBoardCell(BoardCellObject& cell, int count);
    static void AllUnitReturnHome(NetPlayer& player);

    // Only the figures, and only on this screen: they hang at a finger, over all others, until they are put back.
    static void StartPickBoard(const BoardCellObject& cell, Vec2 at);
    static void EndPickBoard(const BoardCellObject& cell);

  private:
    void Upgrade(const Caller& caller, std::string userId, int cellIndex, int seed);
    void Sell(const Caller& caller, std::string userId, int cellIndex, int seed);
    void Hunt(const Caller& caller, Ref<NetPlayer> player, int cellIndex);
    void ExitHunt(const Caller& caller, Ref<NetPlayer> player, int cellIndex);
    Task<> MarkRecipe();  // again, when the units have arrived
};
