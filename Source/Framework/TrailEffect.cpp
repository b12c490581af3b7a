/*
 * Moves the node along a parabola to its target, showing the head and clearing the trail at both
 * ends.
 */
#include "Framework/TrailEffect.h"

#include "Engine/Motion/Particles.h"
#include "Engine/Random.h"
#include "Framework/Extensions.h"

REGISTER_COMPONENT(TrailEffect);

Task<> TrailEffect::PlayTrail(GameSeconds duration, Vec2 target, std::optional<float> height, Action<> onArrived) {
    auto* trail = node.GetBelow<Trail>();
    if (trail) trail->Clear();
    headRoot.Show();
    Vec2 start(node.WorldPosition());
    float arc = height ? *height : Service<Random>().Range(authored.startHeight, authored.endHeight);
    // The time is a fraction of the duration. The wait follows each step, so the last position
    // lasts a frame before the head hides.
    for (float time = 0; time <= 0.98f; co_await NextFrame()) {
        time += static_cast<float>(Loop().GameDelta() / duration);
        LookAt2D(node, target - Vec2(node.WorldPosition()));
        node.SetWorldPosition(Vec3(Parabola2D(start, target, arc, authored.durationCurve.At(time)), 0));
    }
    if (trail) trail->Clear();
    headRoot.Show(false);
    onArrived();
}
