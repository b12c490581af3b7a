// Dragging on the local player's board while the hunt popup is open: units follow the pointer and can be dropped on the
// popup's slots and dragged back. BoardDrag hands over to it for that time.
#pragma once

#include "Battle/Field/BoardCellPicker.h"
#include "Engine/Scope.h"

struct HuntSlots {  // The interface that the hunt popup implements.
    virtual bool Contains(Vec2 world) const = 0;
    virtual std::vector<Vec2> GetSlotPositions() const = 0;  // In the order of the hunt board's cells.
    virtual void PlayEnterSlotAnimation(int slot) = 0;
    virtual void PlayExitSlotAnimation(int slot) = 0;
    virtual void PlayIdleSlotAnimation() = 0;

  protected:
    ~HuntSlots() = default;
};

class HuntBoardDrag final : public Object {
  public:
    HuntBoardDrag(NetPlayer& player, HuntSlots& popup);
    // Call it every frame; it handles drags from a slot. They start only with a press that reaches the popup.
    void OnUpdate(bool pressedPopup);
    int GetDropCellIndex(Vec2 world) const;  // The slot at that position, or -1.

  private:
    void OnStartDrag(BoardCellObject* cell);
    void OnDrag(BoardCellObject* cell, Vec2 at);
    void OnEndDrag(BoardCellObject* cell);
    void OnDrop(BoardCellObject* from, BoardCellObject* to);
    void OnClick(BoardCellObject* cell);
    void Enter(int slot);
    void DropHunters(Vec2 at);

    BoardObject &board, &hunt;
    HuntSlots& popup;
    bool IsBoardDrag = false;
    bool endedOnPopup = false;  // The picker then reports a drop or a click on the last cell that was crossed.
    BoardCellObject* DragHuntCell = nullptr;
    int lastEnteredCellIndex = -1;
    Scope listening;
};
