// The player's finger on the boards: a tap on a cell shows its units, a drag on his own board carries them to another
// cell. It stands on the battle page's background, behind all buttons, and feeds the boards' pickers from there.
#pragma once

#include "Battle/Field/BoardCellPicker.h"
#include "Engine/Ui/Pointer.h"

class BoardDrag final : public Component {
  public:
    void OnPointerDown(const PointerEvent&) override { EachPicker(&BoardCellPicker::Press); }
    void OnPointerUp(const PointerEvent&) override { EachPicker(&BoardCellPicker::Release); }
    void OnUpdate() override { EachPicker(&BoardCellPicker::PickUpdate); }

    // For a drag that may end on the hunt's widget: whether the finger is over it, and its answer to that.
    static bool IsContainsHuntButton(const Node& widget);
    void SetHuntButtonEffect(Node& widget, bool enters);

  private:
    void EachPicker(void (BoardCellPicker::*step)());
    void SetUp(const std::vector<BoardObject*>& boards);

    void OnStartDrag(BoardCellObject* cell);
    void OnDrag(BoardCellObject* cell, Vec2 at);
    void OnEndDrag(BoardCellObject* cell);
    void OnDrop(BoardCellObject* from, BoardCellObject* to);
    void OnClick(BoardCellObject* cell);

    Ref<BoardObject> own;
    bool IsEnteredHunt = false;
};
