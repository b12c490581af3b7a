// Another way to handle the player's own board, for a battle that shows the hunt's popup beside it: units hang at the
// finger, and are carried onto the popup's slots and back. Whoever wants it makes one instead of a BoardDrag, and calls
// OnUpdate().
#pragma once

#include "Battle/Field/BoardCellPicker.h"
#include "Engine/Scope.h"

struct HuntSlots {  // what it needs of the popup
    virtual bool Contains(Vec2 world) const = 0;
    virtual std::vector<Vec2> GetSlotPositions() const = 0;  // in the order of the hunt board's cells
    virtual void PlayEnterSlotAnimation(int slot) = 0;
    virtual void PlayExitSlotAnimation(int slot) = 0;
    virtual void PlayIdleSlotAnimation() = 0;

  protected:
    ~HuntSlots() = default;
};

class HuntBoardDrag final : public Object {
  public:
    HuntBoardDrag(NetPlayer& player, HuntSlots& popup);
    void OnUpdate();                         // every frame: the way from a slot back home
    int GetDropCellIndex(Vec2 world) const;  // the slot there; -1: none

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
    BoardCellObject* DragHuntCell = nullptr;
    int lastEnteredCellIndex = -1;
    Scope listening;
};
