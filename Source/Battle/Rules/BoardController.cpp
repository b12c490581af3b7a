#include "Battle/Rules/BoardController.h"

#include "Battle/Field/Board.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/UnitSpawnHelper.h"

void BoardController::MoveAndSwap(BoardCellObject& cell, BoardCellObject& other, bool isHunt, bool isTeleport) {
    auto units = cell.GetUnits(), others = other.GetUnits();
    UnitSpawnHelper::MoveBoardCell(units, other, isHunt, isTeleport);
    UnitSpawnHelper::MoveBoardCell(others, cell, isHunt, isTeleport);
}

void BoardController::SetUp() {
    for (NetPlayer* player : Controllers::GetOrNew<PlayerContainer>().GetNetPlayers()) {
        player->Board()->Initialize(*player);
        if (player->HuntBoard()) player->HuntBoard()->Initialize(*player);
    }
}
