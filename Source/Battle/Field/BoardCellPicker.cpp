#include "Battle/Field/BoardCellPicker.h"

#include "Battle/Field/Query.h"
#include "Battle/Rules/TutorialController.h"
#include "Engine/Ui/Pointer.h"

// ---- the picker -----------------------------------------------------------------------------------------------------

void BoardCellPicker::Press() {
    if (Board.BoardIndex == 0) Screens().Select(nullptr);
    RefreshPickDown();
}

void BoardCellPicker::Release() {
    isUp = true;
    RefreshPickUp();
}

void BoardCellPicker::PickUpdate() {
    const Pointer& pointer = Service<Pointer>();
    bool locked = TutorialController::Instance().lock;
    if (locked && pointer.WentDown() && !pointer.Last().hit) RefreshPickDown();
    RefreshDrag();
    if (locked && pointer.WentUp()) RefreshPickUp();
}

void BoardCellPicker::ForceUp() {
    BoardCellObject* dragged = StartBoardCell;
    OnEndDrag(dragged);
    OnDrop(dragged, dragged);
    Reset();
}

BoardCellObject* BoardCellPicker::PickBoardCell(bool isPassDownLock, bool isPassUpLock) const {
    BoardCellObject* cell = Board.PickBoardCell(Service<Pointer>().World());
    if (!cell || (cell->IsDownLock && !isPassDownLock) || (cell->IsUpLock && !isPassUpLock)) return nullptr;
    return cell;
}

void BoardCellPicker::RefreshPickDown() {
    Reset();
    StartBoardCell = PickBoardCell(false, true);
    if (!StartBoardCell) return;
    isClicked = true;
    OnStartDrag(StartBoardCell);
}

void BoardCellPicker::RefreshDrag() {
    if (!StartBoardCell) return;
    BoardCellObject* cell = PickBoardCell(false, true);
    if (cell == lastBoardCellA && cell == lastBoardCellB) return;
    OnDrag(cell, Service<Pointer>().World());
    if (cell) LastEnteredBoardCell = cell;
    if (cell && cell != StartBoardCell) isClicked = false;
    (cell != lastBoardCellA ? lastBoardCellA : lastBoardCellB) = cell;
}

void BoardCellPicker::RefreshPickUp() {
    BoardCellObject* dragged = StartBoardCell;
    if (!dragged) return;
    OnEndDrag(dragged);
    BoardCellObject* target = PickBoardCell(true, false);
    if (!target) target = LastEnteredBoardCell;
    if (target) OnDrop(dragged, target);
    if (target == dragged && (isClicked || isUp)) OnClick(target);
    OnEndDrop(dragged, target);
    Reset();
}

void BoardCellPicker::Reset() { StartBoardCell = LastEnteredBoardCell = lastBoardCellA = lastBoardCellB = nullptr; }

// ---- the cursor -----------------------------------------------------------------------------------------------------

REGISTER_COMPONENT(CellPickCursorObject);

void CellPickCursorObject::Show(Vec2 start) {
    node.SetWorldPosition(start);
    node.SetActive(true);
    SetCursor(start, false);
}

void CellPickCursorObject::SetCursor(Vec2 position, bool isActive) {
    Vec2 delta = position - Vec2(node.WorldPosition());
    Node &line = *node.Find("line"), &mark = *node.Find("mark");
    line.SetWidth(glm::length(delta));
    line.SetWorldRotation(Degrees(delta));
    mark.SetWorldPosition(position);
    mark.SetActive(isActive);
}
