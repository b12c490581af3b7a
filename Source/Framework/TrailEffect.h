// Flies to a position along an arc and leaves a trail; used for summoned units and mission rewards. The child
// "headRoot" is the head, and a Trail component below the node draws the trail.
//     co_await effect.PlayTrail(GameMs(500), cell.WorldPosition());
#pragma once

#include "Engine/Motion/Curve.h"
#include "Engine/Task.h"
#include "Framework/Ui/Bindings.h"

class TrailEffect final : public Component, private Bindings {
  public:
    struct Authored {
        Curve durationCurve;                   // The progress along the arc over time.
        float startHeight = 0, endHeight = 0;  // The arc's height is random in this range.
    };
    void Apply(const Authored& values) { authored = values; }

    Task<> PlayTrail(GameSeconds duration, Vec2 target, std::optional<float> height = {}, Action<> onArrived = {});

  private:
    OPTIONAL_WIDGET(Node, headRoot);
    Authored authored;
};
