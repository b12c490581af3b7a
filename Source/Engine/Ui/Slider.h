// A value in a range, shown by the length of its child "fill" and the position of its child "handle". With a handle the
// player can drag it; without one it is a gauge that ignores input.
#pragma once

#include "Engine/Ui/Pointer.h"
#include "Engine/Ui/Wire.h"

class Slider : public Component {
  public:
    struct Authored {
        float min = 0, max = 1, value = 0;
        bool whole = false;  // dragging snaps to whole numbers
        Wire change;         // receives the value
    };
    void Apply(const Authored& authored);

    float Value() const { return value; }
    void Set(float wanted);  // clamps the value; raises `changed` if it differs
    void SetSilently(float wanted);
    void Set(float wanted, float limit) { max = limit, Set(wanted); }           // also sets the maximum
    float Part() const { return max > min ? (value - min) / (max - min) : 0; }  // the filled fraction, 0 to 1
    Event<float> changed;

    float min = 0, max = 1;
    bool whole = false;
    Wire change;

    void OnCreate() override;

  private:
    void Place();
    float value = 0;
    std::optional<Node::Frame> full;  // the fill's frame at the maximum
};

using Gauge = Slider;  // the name for a slider without a handle: WIDGET(Gauge, hp)
