// The player's finger on the boards: a tap on a cell shows its units, a drag on his own board carries them to another cell. It
// stands on the battle page's background, behind all buttons.
#pragma once

#include "Battle/Field/Board.h"
#include "Engine/Ui/Pointer.h"

class BoardDrag final : public Component {
  public:
    void ForceUp();  // whatever is being dragged goes back

    void OnPointerDown(const PointerEvent& event) override { Press(event.world); }
    void OnPointerDrag(const PointerEvent& event) override { Drag(event.world); }
    void OnPointerUp(const PointerEvent& event) override { Release(event.world); }
    void OnUpdate() override;

  private:
    void Press(Vec2 at);
    void Drag(Vec2 at);
    void Release(Vec2 at);
    void End();
    void ShowCursor(Vec2 at, bool onCell);

    Ref<BoardCellObject> from, over;  // the pressed cell, and the last one that the finger was on
    Ref<Node> cursor;
    bool locked = false;
};
