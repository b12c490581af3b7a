/*
 * Turns pointer positions into cells of one board and raises the drag, drop and click events. A
 * press stores the start cell, each frame's PickUpdate() follows the pointer, and a release raises
 * the closing events and then resets the stored cells. Input arrives through Press() and Release()
 * or through polling, and a null StartBoardCell makes the drag and release steps do nothing, so a
 * release seen by both is handled once.
 */
#include "Battle/Field/BoardCellPicker.h"

#include "Battle/Field/Map.h"
#include "Battle/Field/Query.h"
#include "Battle/Rules/TutorialController.h"
#include "Engine/Draw/Camera.h"
#include "Engine/Scene/Stage.h"
#include "Engine/Ui/Pointer.h"
#include "Framework/Ui/ViewCanvas.h"

// ---- the picker -----------------------------------------------------------------------------------------------------

void BoardCellPicker::Press() {
    if (Board.BoardIndex == 0) Screens().Select(nullptr);
    RefreshPickDown(Service<Pointer>().World());
}

void BoardCellPicker::Release() {
    isUp = true;
    RefreshPickUp();
}

// The tutorial overlay has a canvas of its own, so it doesn't count.
static bool BlockCanvas(Vec2 point) {
    Ref<CanvasRoot> scene = CanvasRoot::Instance();
    return scene && std::ranges::any_of(Pointer::HitsAt(point),
                                        [&](const Graphic* hit) { return scene == hit->node.GetAbove<CanvasRoot>(); });
}

// The drag step runs before the release step, so the last hovered cell is up to date when the drop
// needs a fallback.
void BoardCellPicker::PickUpdate() {
    const Pointer& pointer = Service<Pointer>();
    if (TutorialController::IsTutorialLock() && pointer.WentDown()) {
        Vec2 start = pointer.Last().start;  // The pointer may have moved on within the frame.
        if (!BlockCanvas(start)) RefreshPickDown(Service<Stage>().MainCamera->ToWorld(start));
    }
    RefreshDrag();
    if (pointer.WentUp()) RefreshPickUp();  // Also without the lock, which may have ended during the press.
}

// DistanceTo() is 0 inside a cell, so a radius of 0 still finds the cell under the centre.
std::vector<BoardCellObject*> BoardCellPicker::PickBoardCellCircle(Vec2 center, float radius) const {
    std::vector<BoardCellObject*> found;
    for (const BoardObject* board : Board.node.GetAbove<MapObject>()->node.GetAllBelow<BoardObject>()) {
        if (!board->node.Active()) continue;
        for (BoardCellObject* cell : board->GetAllBoardCell())
            if (board->DistanceTo(*cell, center) <= radius) found.push_back(cell);
    }
    return found;
}

// The drag ends as a drop on its own source cell, with neither OnClick nor OnEndDrop. Without a
// drag, listeners still get both events, with null cells.
void BoardCellPicker::ForceUp() {
    BoardCellObject* dragged = StartBoardCell;
    OnEndDrag(dragged);
    OnDrop(dragged, dragged);
    Reset();
}

BoardCellObject* BoardCellPicker::PickBoardCell(Vec2 world, bool isPassDownLock, bool isPassUpLock) const {
    BoardCellObject* cell = Board.PickBoardCell(world);
    if (!cell || (cell->IsDownLock && !isPassDownLock) || (cell->IsUpLock && !isPassUpLock)) return nullptr;
    return cell;
}

void BoardCellPicker::RefreshPickDown(Vec2 world) {
    Reset();
    StartBoardCell = PickBoardCell(world, false, true);
    if (!StartBoardCell) return;
    isClicked = true;
    OnStartDrag(StartBoardCell);
}

// On entering cell 5, the first frame stores it in A and the second in B; from the third frame on,
// nothing is raised. Moving to cell 6 starts the same two steps again.
void BoardCellPicker::RefreshDrag() {
    if (!StartBoardCell) return;
    Vec2 world = Service<Pointer>().World();
    BoardCellObject* cell = PickBoardCell(world, false, true);
    if (cell == lastBoardCellA && cell == lastBoardCellB) return;
    OnDrag(cell, world);
    if (cell) LastEnteredBoardCell = cell;
    if (cell && cell != StartBoardCell) isClicked = false;
    (cell != lastBoardCellA ? lastBoardCellA : lastBoardCellB) = cell;
}

void BoardCellPicker::RefreshPickUp() {
    BoardCellObject* dragged = StartBoardCell;
    if (!dragged) return;
    OnEndDrag(dragged);
    BoardCellObject* target = PickBoardCell(Service<Pointer>().World(), true, false);
    // A release outside the pickable area drops on the last cell hovered. If there was none,
    // OnDrop is skipped but OnEndDrop still reports the null target, so listeners can clean up.
    if (!target) target = LastEnteredBoardCell;
    if (target) OnDrop(dragged, target);
    // A unit's panel could cover what a tutorial points at, and its lock would keep the player from closing it.
    bool mayClick = !TutorialController::IsTutorialLock();
    if (mayClick && target == dragged && (isClicked || isUp)) OnClick(target);
    OnEndDrop(dragged, target);
    Reset();
}

void BoardCellPicker::Reset() { StartBoardCell = LastEnteredBoardCell = lastBoardCellA = lastBoardCellB = nullptr; }

// ---- the cursor -----------------------------------------------------------------------------------------------------

REGISTER_COMPONENT(CellPickCursorObject);

// The node must be moved first, because SetCursor() measures the line from it. Here the line gets
// length 0.
void CellPickCursorObject::Show(Vec2 start) {
    node.SetWorldPosition(start);
    node.SetActive(true);
    SetCursor(start, false);
}

// With the node at (0, 0) and a position of (3, 4), the line becomes 5 wide and turns towards that
// point.
void CellPickCursorObject::SetCursor(Vec2 position, bool isActive) {
    Vec2 delta = position - Vec2(node.WorldPosition());
    Node &line = *node.Find("line"), &mark = *node.Find("mark");
    line.SetWidth(glm::length(delta));
    line.SetWorldRotation(Degrees(delta));
    mark.SetWorldPosition(position);
    mark.SetActive(isActive);
}
