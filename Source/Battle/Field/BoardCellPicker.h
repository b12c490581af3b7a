// Makes presses, drags and taps on one board out of what the pointer does. Whoever listens decides what comes of them.
//     a drag from A to B:  OnStartDrag(A), OnDrag ..., OnEndDrag(A), OnDrop(A, B), OnEndDrop(A, B)
//     a tap on A:          OnStartDrag(A), OnDrag ..., OnEndDrag(A), OnDrop(A, A), OnClick(A), OnEndDrop(A, A)
// Any cell of an event may be null.
#pragma once

#include "Battle/Field/Board.h"
#include "Engine/Action.h"

class BoardCellPicker final : public Object {
  public:
    explicit BoardCellPicker(BoardObject& board) : Board(board) {}

    BoardObject& Board;
    Event<BoardCellObject*> OnStartDrag, OnEndDrag, OnClick;
    Event<BoardCellObject*, Vec2> OnDrag;  // the cell under the pointer is another one; where the pointer is
    Event<BoardCellObject*, BoardCellObject*> OnDrop, OnEndDrop;  // from, to

    BoardCellObject* StartBoardCell = nullptr;        // the pressed one, until the pointer lets go
    BoardCellObject* LastEnteredBoardCell = nullptr;  // the last one that it has been over since

    // From the ground of the battle's page: the pointer has gone down where no button is, and up again.
    void Press();
    void Release();
    void PickUpdate();  // every frame. While a tutorial covers that ground, it notices both by itself
    void ForceUp();     // whatever is being dragged goes back

  private:
    BoardCellObject* PickBoardCell(bool isPassDownLock, bool isPassUpLock) const;
    void RefreshPickDown();
    void RefreshDrag();
    void RefreshPickUp();
    void Reset();

    BoardCellObject *lastBoardCellA = nullptr, *lastBoardCellB = nullptr;  // a change is told in two frames
    bool isUp = false;                                                     // the ground has told of a release, ever
    bool isClicked = false;                                                // the pointer has been over no other cell
};

class CellPickCursorObject final : public Component {  // the line from a dragged cell to where it would go
  public:
    struct Authored {};
    void Apply(const Authored&) {}

    void Show(Vec2 start);
    void SetCursor(Vec2 position, bool isActive);  // active: with a mark at its end
    void Hide() { node.SetActive(false); }
};
