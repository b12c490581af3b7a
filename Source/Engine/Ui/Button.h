// A button. It shrinks a little while it is pressed.
//     buyButton.clicked.Add({this, &ShopView::OnBuy});
//     co_await buyButton.NextClick();
// If a tap starts a Task<> handler, further taps are ignored until it has finished, and a double tap counts once, so it
// can't buy twice. A player who goes on tapping quickly means every tap. After a minute without an answer, taps count
// again, because it may never come. A void handler gets every tap.
#pragma once

#include "Engine/Ui/Pointer.h"
#include "Engine/Ui/Wire.h"

class Button : public Component {
  public:
    struct Authored {
        Wire click;
        bool sinks = true;  // shrinks while pressed
    };
    void Apply(const Authored& authored) { click = authored.click, sinks = authored.sinks; }

    Event<> clicked;            // raised after the layout's `click` call
    Event<> pressed, released;  // `released` is raised even if the pointer has left the button
    Wire click;
    bool sinks = true;

    void Click();        // as a tap does, for instance when the player presses Enter
    Task<> NextClick();  // resumes after all listeners; cancelled when the button is destroyed

    void OnCreate() override;
    void OnUpdate() override;
    void OnDisable() override;
    void OnDestroy() override { next.Cancel(); }
    void OnPointerDown(const PointerEvent&) override;
    void OnPointerUp(const PointerEvent&) override;
    void OnPointerClick(const PointerEvent&) override;

  private:
    Completion<> next;
    Task<> handler;  // The task that the last tap started, if any.
    RealSeconds handlerStart;
    bool down = false;
    float depth = 0;  // progress of the press animation, 0 to 1
};
