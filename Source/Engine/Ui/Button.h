// Something to tap. It gives way a little under the finger.
//     buyButton.clicked.Add({this, &ShopView::OnBuy});
//     co_await buyButton.NextClick();
// If a tap starts a Task<> handler, further taps are ignored until it has finished, so a double tap can't buy twice.
#pragma once

#include "Engine/Ui/Pointer.h"
#include "Engine/Ui/Wire.h"

class Button : public Component {
  public:
    struct Authored {
        Wire click;
        bool sinks = true;  // gives way when it is pressed
    };
    void Apply(const Authored& authored) { click = authored.click, sinks = authored.sinks; }

    Event<> clicked;            // in the order in which they came, after what the layout names
    Event<> pressed, released;  // released also when the finger has wandered off
    Wire click;
    bool sinks = true;

    void Click();        // as if it had been tapped
    Task<> NextClick();  // comes after all others have been told; cancelled when the button ends

    void OnCreate() override;
    void OnUpdate() override;
    void OnDisable() override;
    void OnDestroy() override { next.Cancel(); }
    void OnPointerDown(const PointerEvent&) override;
    void OnPointerUp(const PointerEvent&) override;
    void OnPointerClick(const PointerEvent&) override { Click(); }

  private:
    Completion<> next;
    Task<> handler;  // The task that the last tap started, if any.
    bool down = false;
    float depth = 0;  // how far it has given way, 0 to 1
};
