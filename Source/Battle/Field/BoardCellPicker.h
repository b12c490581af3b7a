// Turns pointer input into drag, drop and click events on the cells of one board. Listeners decide what they mean.
//     a drag from A to B:  OnStartDrag(A), OnDrag ..., OnEndDrag(A), OnDrop(A, B), OnEndDrop(A, B)
//     a tap on A:          OnStartDrag(A), OnDrag ..., OnEndDrag(A), OnDrop(A, A), OnClick(A), OnEndDrop(A, A)
// Any cell argument may be null.
#pragma once

#include "Battle/Field/Board.h"
#include "Engine/Action.h"

class BoardCellPicker final : public Object {
  public:
    explicit BoardCellPicker(BoardObject& board) : Board(board) {}

    BoardObject& Board;
    Event<BoardCellObject*> OnStartDrag, OnEndDrag, OnClick;
    Event<BoardCellObject*, Vec2> OnDrag;  // The hovered cell changed; with the pointer's world position.
    Event<BoardCellObject*, BoardCellObject*> OnDrop, OnEndDrop;  // The source cell and the target cell.

    BoardCellObject* StartBoardCell = nullptr;        // The pressed cell, until the release.
    BoardCellObject* LastEnteredBoardCell = nullptr;  // The last cell hovered during this drag.

    // Called by the battle page's background button on pointer down and up.
    void Press();
    void Release();
    void PickUpdate();  // Called every frame. Under the tutorial lock it also polls for press and release.
    void ForceUp();     // Cancels the current drag.

    // The cells of all active boards that overlap the circle.
    std::vector<BoardCellObject*> PickBoardCellCircle(Vec2 center, float radius) const;

  private:
    BoardCellObject* PickBoardCell(Vec2 world, bool isPassDownLock, bool isPassUpLock) const;
    void RefreshPickDown(Vec2 world);
    void RefreshDrag();
    void RefreshPickUp();
    void Reset();

    // OnDrag is raised until both hold the hovered cell, so each change is reported in two frames.
    BoardCellObject *lastBoardCellA = nullptr, *lastBoardCellB = nullptr;
    bool isUp = false;       // Release() has been called at least once.
    bool isClicked = false;  // The pointer has not entered another cell since the press.
};

class CellPickCursorObject final : public Component {  // The line from the dragged cell to the drop target.
  public:
    struct Authored {};
    void Apply(const Authored&) {}

    void Show(Vec2 start);
    void SetCursor(Vec2 position, bool isActive);  // `isActive` shows a marker at the end of the line.
    void Hide() { node.SetActive(false); }
};
