// Fits the camera on the same node to the screen, so that the boards of a battle and the islands of the wave road fill
// the width of any phone. On wider screens it fits the height instead, so that the page's bars never cover them.
#pragma once

#include "Engine/Draw/Camera.h"

class InGameResolution final : public Component {
  public:
    struct Authored {
        Vec2 DefaultResolution{1080, 1920};
    };
    void Apply(const Authored& values) { authored = values; }
    void OnCreate() override;
    float GetSizeMultiplier() const { return startSize / node.Get<Camera>()->size; }  // Below 1 on a taller screen.

  private:
    void SizeChanged();
    Authored authored;
    float startSize = 0;  // The camera's authored size.
    Subscription changes;
};
