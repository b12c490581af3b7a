// What players do on their boards: merge, sell, move and swap, send to the hunt and bring home.
#pragma once

#include "Battle/Rules/NetPlayer.h"

class BoardCellObject;

class BoardController final : public NetController<BoardController> {
  public:
    // By the cell; the player's own peer does it. Numbered in this order on the wire.
    Call<std::string, int, int> Rpc_Upgrade{this, &BoardController::Upgrade, From::Any};  // a full cell becomes one unit of the next grade
    Call<std::string, int, int> Rpc_Sell{this, &BoardController::Sell, From::Any};        // one unit
    Call<Ref<NetPlayer>, int> Rpc_Hunt{this, &BoardController::Hunt, From::Any};          // one unit
    Call<Ref<NetPlayer>, int> Rpc_ExitHunt{this, &BoardController::ExitHunt, From::Any};  // all of a cell of the hunt board

    void SetUp();  // when all players are there

    // ---- the buttons on a cell of the player before the screen
    void OnUpgrade(BoardCellObject& cell);
    void OnSell(BoardCellObject& cell);
    void OnHunt(BoardCellObject& cell);

    static void MoveAndSwap(BoardCellObject& cell, BoardCellObject& other, bool isTeleport = false);  // all of both, if all can move
    static void DespawnBoardCell(BoardCellObject& cell, int count);  // units have left it: keeps a cell full that was. The count before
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
