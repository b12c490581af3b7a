/*
 * Steps the pickers of all boards while a match runs, and turns the own board's drag events into
 * highlights, a move cursor and finally a move or swap. Presses and releases arrive as pointer
 * events, and OnUpdate adds a step per update; the first step after the match has started also
 * hooks up the boards. While the hunt popup is open, a HuntBoardDrag replaces the handlers here,
 * and the change waits until the pointer is up. InteractionView follows the dragged units to their
 * new cell.
 */
#include "Screens/Battle/BoardDrag.h"

#include "Battle/Rules/BoardController.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/TutorialController.h"
#include "Battle/Units/PlayerUnit.h"
#include "Engine/Motion/Tween.h"
#include "OutGame/SettingController.h"
#include "Screens/Battle/DungeonPopup.h"
#include "Screens/Battle/InteractionView.h"

REGISTER_COMPONENT(BoardDrag);

constexpr float DragStart = 0.5f;  // The distance from the cell's centre at which a press becomes a drag.

// The empty check is needed because all_of is true for no units. One unit that can't move holds
// back the whole cell.
static bool CanMove(const BoardCellObject& cell) {
    return !cell.IsEmpty() && std::ranges::all_of(cell.GetUnits(), &PlayerUnit::CanMove);
}

void BoardDrag::OnPointerDown(const PointerEvent&) {
    if (!TutorialController::IsTutorialLock()) EachPicker(&BoardCellPicker::Press);
    if (huntPopup && huntPopup->IsShow()) huntPopup->OnClickBackground();
}

void BoardDrag::OnPointerUp(const PointerEvent&) { EachPicker(&BoardCellPicker::Release); }

// Under the tutorial lock the pickers poll the pointer, and the background must not count as UI covering the board.
void BoardDrag::OnUpdate() {
    if (auto* area = node.Get<ClickArea>()) area->catchesHits = !TutorialController::IsTutorialLock();
    EachPicker(&BoardCellPicker::PickUpdate);
    UpdateHuntDrag();
}

void BoardDrag::UpdateHuntDrag() {
    const auto* match = InGameController::Instance();
    if (!huntPopup || !own || !own->Player() || !match || !match->IsStarted) return;
    const Pointer& pointer = Service<Pointer>();
    if (huntDrag) {
        // Hits are looked up just on the frame of a press. HuntBoardDrag learns whether the
        // topmost widget under that press belongs to the popup.
        auto hits = pointer.WentDown() ? Pointer::HitsAt(pointer.Last().start) : std::vector<Graphic*>{};
        huntDrag->OnUpdate(!hits.empty() && hits.front()->node.IsBelow(huntPopup->node));
    }
    // A drag is finished by the handlers that began it.
    if (pointer.Held() || huntPopup->IsShow() == static_cast<bool>(huntDrag)) return;
    // Reached with the popup open and no huntDrag, or closed with one left over. Our handlers go
    // before the HuntBoardDrag is made and return after it is destroyed, so a drop isn't handled
    // twice.
    listening.End();
    huntDrag = huntDrag ? nullptr : Make<HuntBoardDrag>(*own->Player(), *huntPopup);
    if (!huntDrag) ListenToOwnBoard();
}

void BoardDrag::EachPicker(void (BoardCellPicker::*step)()) {
    auto* match = InGameController::Instance();
    if (!match || !match->IsStarted) {
        if (own && own->Picker().StartBoardCell) own->Picker().ForceUp();  // The match has ended during a drag.
        return;
    }
    if (!own) SetUp(match->Map().Boards());
    for (BoardObject* board : match->Map().Boards()) (board->Picker().*step)();
}

void BoardDrag::SetUp(const std::vector<BoardObject*>& boards) {
    // The first board is taken as the local player's, so the list must not be empty. The others
    // report clicks alone: their units can be selected but not dragged.
    own = boards.front();
    ListenToOwnBoard();
    for (BoardObject* board : boards) {
        if (own != board) board->Picker().OnClick.Add({this, &BoardDrag::OnClick});
    }
}

void BoardDrag::ListenToOwnBoard() {
    BoardCellPicker& picker = own->Picker();
    listening.Listen(picker.OnStartDrag, {this, &BoardDrag::OnStartDrag});
    listening.Listen(picker.OnDrag, {this, &BoardDrag::OnDrag});
    listening.Listen(picker.OnEndDrag, {this, &BoardDrag::OnEndDrag});
    listening.Listen(picker.OnDrop, {this, &BoardDrag::OnDrop});
    listening.Listen(picker.OnClick, {this, &BoardDrag::OnClick});
}

void BoardDrag::OnStartDrag(BoardCellObject* cell) {
    if (!cell || cell->IsEmpty()) return;
    own->ApplyDragCellMap();
    own->Show();
    if (!SettingController::IsCloseFormation()) own->ShowFormationFocus(cell->GetUnit()->UnitId);
}

void BoardDrag::OnDrag(BoardCellObject* cell, Vec2 at) {
    BoardCellObject *from = own->Picker().StartBoardCell, *last = own->Picker().LastEnteredBoardCell;
    if (!from || from->IsEmpty()) return;
    if (cell) own->SetHighlight(cell->CellIndex);
    // Measured from the cell's centre, not from the pressed point: at 0.4 the cursor is hidden, at
    // 0.6 it shows. Moving back towards the centre hides it again.
    if (glm::distance(at, from->GetCenterPosition()) <= DragStart) return own->PickCursor().Hide();
    if (!last || !CanMove(*from)) return;
    own->PickCursor().Show(from->GetCenterPosition());
    own->PickCursor().SetCursor(last->GetCenterPosition(), true);
    auto& interaction = CanvasRoot::Instance()->Get<InteractionView>();
    if (!interaction.IsShow()) interaction.Show({.BoardCell = from, .IsAttackRangeOnly = true});
}

void BoardDrag::OnEndDrag(BoardCellObject*) {
    own->Hide();
    own->PickCursor().Hide();
    own->ApplyCellMap();
}

void BoardDrag::OnDrop(BoardCellObject* from, BoardCellObject* to) {
    if (!from || !to || from == to || !CanMove(*from)) return;
    BoardController::MoveAndSwap(*from, *to);
    auto& interaction = CanvasRoot::Instance()->Get<InteractionView>();
    // An open view still points at the cell the units have left, so it is moved along after the
    // swap.
    if (interaction.IsShow()) interaction.Edit([&](InteractionParam& param) { param.BoardCell = to; });
}

void BoardDrag::OnClick(BoardCellObject* cell) {
    if (cell && !cell->IsEmpty()) Screens().Select(cell);
}

bool BoardDrag::IsContainsHuntButton(const Node& widget) {
    return widget.LocalRect().Contains(widget.ToLocal(Service<Pointer>().World()));
}

void BoardDrag::SetHuntButtonEffect(Node& widget, bool enters) {
    // Repeated calls with the same state stop here; otherwise each would restart the tween.
    // Entering grows from exactly 1, while leaving shrinks from whatever scale was reached.
    if (std::exchange(IsEnteredHunt, enters) == enters) return;
    Tween::KillAll(widget);
    if (enters) widget.SetScale(1);
    Tween::Scale(widget, enters ? 1.1f : 1.0f, RealMs(150));
}
