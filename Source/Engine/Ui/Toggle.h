// A switch. Its child "on" is shown while it is on, its child "off" while it is not. Beside a Button on the same node
// it gives way as buttons do.
#pragma once

#include "Engine/Ui/Pointer.h"
#include "Engine/Ui/Wire.h"

class Toggle : public Component {
  public:
    struct Authored {
        bool on = false;
        Wire change;  // gets true or false
    };
    void Apply(const Authored& authored) { on = authored.on, change = authored.change; }

    bool On() const { return on; }
    void Set(bool value);  // tells everybody, if it is a change
    void SetSilently(bool value);
    Event<bool> changed;
    Wire change;

    void OnCreate() override;
    void OnPointerClick(const PointerEvent&) override { Set(!on); }

  private:
    bool on = false;
};
