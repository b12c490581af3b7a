// A number between two others, shown by how far its child "fill" reaches and where its child "handle" stands. With a
// handle the player can move it; without one it is a gauge that lets presses and drags pass.
#pragma once

#include "Engine/Ui/Pointer.h"
#include "Engine/Ui/Wire.h"

class Slider : public Component {
  public:
    struct Authored {
        float min = 0, max = 1, value = 0;
        bool whole = false;  // the player chooses whole numbers only
        Wire change;         // gets the value
    };
    void Apply(const Authored& authored);

    float Value() const { return value; }
    void Set(float wanted);  // keeps it in its range; tells everybody, if it is a change
    void SetSilently(float wanted);
    void Set(float wanted, float limit) { max = limit, Set(wanted); }           // as a gauge: so much of so much
    float Part() const { return max > min ? (value - min) / (max - min) : 0; }  // of its length, 0 to 1
    Event<float> changed;

    float min = 0, max = 1;
    bool whole = false;
    Wire change;

    void OnCreate() override;

  private:
    void Place();
    float value = 0;
    std::optional<Node::Frame> full;  // the fill's place when it is full
};

using Gauge = Slider;  // as screens call one without a handle: WIDGET(Gauge, hp)
