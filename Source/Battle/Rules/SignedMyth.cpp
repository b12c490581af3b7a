/*
 * Holds the pinned unit id in a shared service and updates the local player's board when it
 * changes.
 */
#include "Battle/Rules/SignedMyth.h"

#include "Battle/Field/Board.h"
#include "Battle/Rules/InGameController.h"

namespace {
struct Signed {
    int id = 0;
};
}  // namespace

int SignedMyth::Id() { return Service<Signed>().id; }

void SignedMyth::Set(int unitId) {
    // The exchange stores the id before either early return, so a pin set outside a battle is
    // kept.
    if (std::exchange(Service<Signed>().id, unitId) == unitId || !InGameController::Instance()) return;
    BoardObject& board = *InGameController::Instance()->GetMyBoard();
    if (unitId)
        board.RefreshMyBoard();
    else
        board.HideCombineFlag();
}
