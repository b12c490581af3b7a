// An on/off switch that shows its child "on" or its child "off". Add a Button to the same node for the press animation.
#pragma once

#include "Engine/Ui/Pointer.h"
#include "Engine/Ui/Wire.h"

class Toggle : public Component {
  public:
    struct Authored {
        bool on = false;
        Wire change;  // receives true or false
    };
    void Apply(const Authored& authored) { on = authored.on, change = authored.change; }

    bool On() const { return on; }
    void Set(bool value);  // raises `changed` if the value differs
    void SetSilently(bool value);
    Event<bool> changed;
    Wire change;

    void OnCreate() override;
    void OnPointerClick(const PointerEvent&) override { Set(!on); }

  private:
    bool on = false;
};
