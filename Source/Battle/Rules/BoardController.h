// Player actions on a board: merge, sell, move and swap, send to the hunt and recall.
#pragma once

#include "Battle/Rules/NetPlayer.h"

class BoardCellObject;
namespace Table {
struct UnitSell;
}

class BoardController final : public NetController<BoardController> {
  public:
    // Each call names a cell and is handled by the peer that owns the player. Their order is part of the protocol.
    // Upgrade merges a full cell into one unit of the next grade, Sell and Hunt take one unit, and ExitHunt recalls a
    // whole hunt cell.
    Call<std::string, int, int> Rpc_Upgrade{this, &BoardController::Upgrade, From::Any};
    Call<std::string, int, int> Rpc_Sell{this, &BoardController::Sell, From::Any};
    Call<Ref<NetPlayer>, int> Rpc_Hunt{this, &BoardController::Hunt, From::Any};
    Call<Ref<NetPlayer>, int> Rpc_ExitHunt{this, &BoardController::ExitHunt, From::Any};

    void SetUp();  // Called once all players exist.

    // ---- the cell buttons of the local player
    void OnUpgrade(BoardCellObject& cell);
    void OnSell(BoardCellObject& cell);
    void OnHunt(BoardCellObject& cell);

    // Swaps the units of both cells, provided that all of them can move.
    static void MoveAndSwap(BoardCellObject& cell, BoardCellObject& other, bool isTeleport = false);
    // Called after units left a cell that held `count`. If it was full, it is refilled from another cell.
    static void DespawnBoardCell(BoardCellObject& cell, int count);
    static void AllUnitReturnHome(NetPlayer& player);
    static constexpr int Helper = 5108;  // The unit that unit 5008 calls. It sells like a common unit.
    static const Table::UnitSell* SaleOf(const PlayerUnit& unit);  // Null for other myth units, which nobody can sell.
    // What a sale pays: coins for a common unit, special points for others.
    static int SalePrice(const NetPlayer& player, const Table::UnitSell& sale);

    // Local visuals only: the cell's models follow the pointer, above everything else, until EndPickBoard.
    static void StartPickBoard(const BoardCellObject& cell, Vec2 at);
    static void EndPickBoard(const BoardCellObject& cell);

  private:
    void Upgrade(const Caller& caller, std::string userId, int cellIndex, int seed);
    void Sell(const Caller& caller, std::string userId, int cellIndex, int seed);
    void Hunt(const Caller& caller, Ref<NetPlayer> player, int cellIndex);
    void ExitHunt(const Caller& caller, Ref<NetPlayer> player, int cellIndex);
    Task<> MarkRecipe();  // Refreshes the recipe marks once the units have arrived.
};
