/*
 * Moves units by dragging between the board and the slots of the hunt popup. Drags that start on
 * the board arrive as picker events, while drags that start in a slot are followed by polling the
 * pointer in OnUpdate. IsBoardDrag and DragHuntCell tell which of the two is running, and a board
 * drag takes precedence. The end of a press records whether it was over the popup, and the drop
 * and click handlers read that, so the picker has to report the end before either of them.
 */
#include "Screens/Battle/HuntBoardDrag.h"

#include "Battle/Rules/BoardController.h"
#include "Battle/Units/PlayerUnit.h"
#include "Engine/Ui/Pointer.h"
#include "Screens/Battle/InteractionView.h"

constexpr float Near = 0.5f;  // The snap distance to the centre of a cell or slot.

HuntBoardDrag::HuntBoardDrag(NetPlayer& player, HuntSlots& popup)
    : board(*player.Board()), hunt(*player.HuntBoard()), popup(popup) {
    BoardCellPicker& picker = board.Picker();
    listening.Listen(picker.OnStartDrag, {this, &HuntBoardDrag::OnStartDrag});
    listening.Listen(picker.OnDrag, {this, &HuntBoardDrag::OnDrag});
    listening.Listen(picker.OnEndDrag, {this, &HuntBoardDrag::OnEndDrag});
    listening.Listen(picker.OnDrop, {this, &HuntBoardDrag::OnDrop});
    listening.Listen(picker.OnClick, {this, &HuntBoardDrag::OnClick});
}

// Returns the first slot whose centre is at most 0.5 away, or -1 if the point is between slots or
// outside them.
int HuntBoardDrag::GetDropCellIndex(Vec2 world) const {
    auto slots = popup.GetSlotPositions();
    auto there = std::ranges::find_if(slots, [&](Vec2 slot) { return glm::distance(slot, world) <= Near; });
    return there == slots.end() ? -1 : static_cast<int>(there - slots.begin());
}

// ---- from the board -------------------------------------------------------------------------------------------------

void HuntBoardDrag::OnStartDrag(BoardCellObject* cell) {
    // Refusing here leaves IsBoardDrag false, which makes OnDrag ignore the rest of the gesture.
    if (!cell || cell->IsEmpty()) return;
    IsBoardDrag = true;
    board.ApplyDragCellMap();
    lastEnteredCellIndex = -1;
}

void HuntBoardDrag::OnDrag(BoardCellObject* cell, Vec2 at) {
    const BoardCellObject* from = board.Picker().StartBoardCell;
    if (!IsBoardDrag || !from) return;
    // Coming back to within 0.5 of the starting cell's centre puts the units down again, so a
    // slight movement doesn't lift them.
    if (glm::distance(at, from->GetCenterPosition()) > Near)
        BoardController::StartPickBoard(*from, at);
    else
        BoardController::EndPickBoard(*from);
    if (popup.Contains(at)) Enter(GetDropCellIndex(at));
    if (cell) board.SetHighlight(cell->CellIndex);
}

void HuntBoardDrag::Enter(int slot) {
    // Storing the new slot first makes repeated calls for the same slot do nothing. Going from
    // slot 1 to 2 plays the exit of 1 and the entry of 2; going from 1 to -1 plays only the exit.
    int left = std::exchange(lastEnteredCellIndex, slot);
    if (left == slot) return;
    if (left >= 0) popup.PlayExitSlotAnimation(left);
    if (slot >= 0) popup.PlayEnterSlotAnimation(slot);
}

void HuntBoardDrag::OnEndDrag(BoardCellObject* cell) {
    Vec2 at = Service<Pointer>().World();
    // Must be set before the early return, because OnDrop and OnClick also need it for presses
    // that never became a board drag.
    endedOnPopup = popup.Contains(at);
    if (!std::exchange(IsBoardDrag, false) || !cell) return;
    BoardController::EndPickBoard(*cell);
    if (endedOnPopup) {
        for (PlayerUnit* unit : cell->GetUnits()) {  // Moving the first unit may move the others too.
            // The check is made anew for each unit, so those that went along with an earlier one
            // aren't moved twice.
            if (!unit->IsHunting) unit->MoveHunt(GetDropCellIndex(at), false, false);
        }
    }
    // From here on, what the start and the drag set up is undone: the cell map, the highlight and
    // the slot animation. This happens wherever the units were released.
    Screens().Select(nullptr);
    board.SetDimd(false);
    board.SetHighlight(-1);
    board.ApplyCellMap();
    popup.PlayIdleSlotAnimation();
    lastEnteredCellIndex = -1;
}

void HuntBoardDrag::OnDrop(BoardCellObject* from, BoardCellObject* to) {
    // A release over the popup was already handled by OnEndDrag, so moving the cell here as well
    // would act twice on one gesture.
    if (endedOnPopup || !from || !to || from == to || from->IsEmpty()) return;
    BoardController::MoveAndSwap(*from, *to);
    // Shown for the target cell, since that is where the dragged units went.
    CanvasRoot::Instance()->Get<InteractionView>().Show({.BoardCell = to, .IsAttackRangeOnly = true});
}

void HuntBoardDrag::OnClick(BoardCellObject* cell) {
    // Keeps a click on the popup from selecting a board cell at the same point.
    if (!endedOnPopup && cell && !cell->IsEmpty()) Screens().Select(cell);
}

// ---- from a slot ----------------------------------------------------------------------------------------------------

void HuntBoardDrag::OnUpdate(bool pressedPopup) {
    const Pointer& pointer = Service<Pointer>();
    Vec2 at = pointer.World();
    if (IsBoardDrag) return OnDrag(board.PickBoardCell(at), at);  // The picker sends no drags off the board.
    // Only a press on the popup can begin a slot drag. The cell is then kept across updates until
    // the release, and while it is null there is nothing to follow.
    if (pressedPopup) DragHuntCell = hunt.GetBoardCell(GetDropCellIndex(at));
    if (!DragHuntCell) return;
    if (pointer.WentUp()) return DropHunters(at);
    BoardController::StartPickBoard(*DragHuntCell, at);
    const BoardCellObject* under = board.PickBoardCell(at);
    board.SetHighlight(under ? under->CellIndex : -1);
}

void HuntBoardDrag::DropHunters(Vec2 at) {
    // Clearing the member first ends the drag on every path below, including the early return.
    const BoardCellObject& from = *std::exchange(DragHuntCell, nullptr);
    BoardController::EndPickBoard(from);
    board.SetHighlight(-1);
    // Letting go over the popup cancels the drag, and the units stay in their slot.
    if (popup.Contains(at)) return;
    const BoardCellObject* under = board.PickBoardCell(at);
    // Only an empty cell is passed on as the destination. An occupied cell or a point off the
    // board gives -1, so units dropped there are never swapped with others.
    int home = under && under->IsEmpty() ? under->CellIndex : -1;
    for (PlayerUnit* unit : from.GetUnits()) unit->MoveHome(home);
    if (!from.IsEmpty()) board.Player()->CheckFull();  // Tells the player why they stay.
}
