#include "Engine/Ui/LastTap.h"

#include "Engine/Draw/Screen.h"
#include "Engine/Ui/Pointer.h"

// Whether a tap at this point would still reach the node if nothing covered it.
static bool IsStillThere(const Ref<Node>& target, Vec2 point) {
    auto reaches = [&](const Graphic* hit) { return target == Pointer::Clickable(&hit->node); };
    return target && std::ranges::any_of(Pointer::HitsAt(point), reaches);
}

// What a tap at this point clicks, or else hits, as the player sees it: what only blocks taps counts once it is
// visible. None where it hits nothing.
static std::optional<Ref<Node>> TargetAt(Vec2 point) {
    for (Graphic* hit : Pointer::HitsAt(point, false)) {
        if (Node* target = Pointer::Clickable(&hit->node)) return target;
        if (hit->color.a > 0) return hit->node;
    }
    return {};
}

bool LastTap::IsSecondHalf() const {
    constexpr RealSeconds DoubleTap(0.3);
    return time > firstTime && time < firstTime + DoubleTap;
}

bool LastTap::Press(Vec2 at, const Ref<Node>& target) {
    constexpr RealSeconds Pause(0.5);     // Between two presses.
    constexpr RealSeconds Reaction(0.2);  // Between a click and the next press.
    constexpr RealSeconds Notice(1);      // After this time, the player has noticed what the taps have changed.
    constexpr RealSeconds Forever(std::numeric_limits<double>::infinity());
    constexpr float SameSpot = 96, SamePoint = 58;  // In units of layouts. A finger never hits a point twice.
    // The press has waited since the last frame, which may have been a long one, such as when a popup is built.
    const RealSeconds pressed = Loop().RealTime() - Loop().RealDelta();
    const Vec2 before = std::exchange(point, at);
    const float moved = glm::distance(at, before) / Service<Screen>().Unit();
    const bool isQuick = pressed < std::exchange(time, Loop().RealTime()) + Pause;
    if (moved >= SameSpot || !isQuick || (awaited && target == awaited)) {
        hastyUntil = strayUntil = time;
    } else if (TargetAt(before) != tapped) {
        const bool hasOpened = tapped == clicked && IsStillThere(clicked, before);
        hastyUntil = target == clicked ? time : time + Notice;
        strayUntil = std::max(strayUntil, hasOpened ? time + Notice : Forever);
    }
    const auto tappedBefore = std::exchange(tapped, TargetAt(at));
    // A tap that clicked nothing, such as one that only stopped a list, is no first half.
    if (!isQuick || tapped != tappedBefore || clickTime < firstTime) firstTime = time;
    return moved >= SamePoint || target == clicked || pressed >= clickTime + Reaction;
}
