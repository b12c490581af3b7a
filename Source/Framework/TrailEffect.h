// Flies to a place on an arc and leaves a trail: summoned units, rewards of missions. Its child "headRoot" is what
// flies, a Trail below it draws the way.
//     co_await effect.PlayTrail(GameMs(500), cell.WorldPosition());
#pragma once

#include "Engine/Motion/Curve.h"
#include "Engine/Task.h"
#include "Framework/Ui/Bindings.h"

class TrailEffect final : public Component, private Bindings {
  public:
    struct Authored {
        Curve durationCurve;                   // how much of the way is behind it, over time
        float startHeight = 0, endHeight = 0;  // of the arc, by chance between these
    };
    void Apply(const Authored& values) { authored = values; }

    Task<> PlayTrail(GameSeconds duration, Vec2 target, std::optional<float> height = {}, Action<> onArrived = {});

  private:
    OPTIONAL_WIDGET(Node, headRoot);
    Authored authored;
};
