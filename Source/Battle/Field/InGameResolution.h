// Fits the battle's camera, beside which it stands, to the screen: the boards fill its width on any phone. On wider
// screens the height counts, so that the page's bars never cover them.
#pragma once

#include "Engine/Draw/Camera.h"

class InGameResolution final : public Component {
  public:
    struct Authored {
        Vec2 DefaultResolution{1080, 1920};
    };
    void Apply(const Authored& values) { authored = values; }
    void OnCreate() override;

  private:
    void SizeChanged();
    Authored authored;
    float startSize = 0;  // of the camera, as it was designed
    Subscription changes;
};
