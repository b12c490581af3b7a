// Pointer input on the boards: a tap selects a cell, and a drag on the local player's board moves units to another
// cell, or also to the hunt while its popup is open. It sits on the battle page's background, behind all buttons, and
// drives the boards' pickers.
#pragma once

#include "Battle/Field/BoardCellPicker.h"
#include "Engine/Ui/Pointer.h"
#include "Screens/Battle/HuntBoardDrag.h"

class DungeonPopup;

class BoardDrag final : public Component {
  public:
    Ref<DungeonPopup> huntPopup;

    void OnPointerDown(const PointerEvent&) override;
    void OnPointerUp(const PointerEvent&) override;
    // The release has selected the cell. Taking the click, too, keeps the second half of a double tap from pressing the
    // buttons that open around the unit.
    void OnPointerClick(const PointerEvent&) override {}
    void OnUpdate() override;

    // For a drag that may end on the hunt widget: the hit test and the hover effect.
    static bool IsContainsHuntButton(const Node& widget);
    void SetHuntButtonEffect(Node& widget, bool enters);

  private:
    void EachPicker(void (BoardCellPicker::*step)());
    void SetUp(const std::vector<BoardObject*>& boards);
    void ListenToOwnBoard();
    void UpdateHuntDrag();

    void OnStartDrag(BoardCellObject* cell);
    void OnDrag(BoardCellObject* cell, Vec2 at);
    void OnEndDrag(BoardCellObject* cell);
    void OnDrop(BoardCellObject* from, BoardCellObject* to);
    void OnClick(BoardCellObject* cell);

    Ref<BoardObject> own;
    Scope listening;  // To the own board; empty while huntDrag does that.
    Own<HuntBoardDrag> huntDrag;
    bool IsEnteredHunt = false;
};
