/*
 * Moves the camera along the road and scrolls the background to match its height. In each frame a
 * followTarget comes before the pointer; without one, a press starts a drag, whose last step dies
 * away after the release. The tween of MoveTo goes straight to Place, while dragging and following
 * pass through the clamp of SetPositionY.
 */
#include "Screens/World/CamController.h"

#include "Engine/Draw/Canvas.h"
#include "Engine/Ui/Pointer.h"
#include "Framework/DataHelper.h"
#include "Framework/Ui/WaitNetworkPopup.h"

REGISTER_COMPONENT(CamController);

namespace {

constexpr float RestingSpeed = 0.01f;  // In world units per frame.
constexpr float DragThreshold = 20;    // In pixels. A shorter drag is still a tap on the road.

bool IsBlock(const Pointer& pointer) {
    const Ref<Node>& hit = pointer.Last().hit;
    return WaitNetworkPopup::IsWaiting() || (hit && hit->GetAbove<Canvas>());
}

}  // namespace

void CamController::ShowBackground(bool isCommon) {
    scrollAnimator = isCommon ? scrollAnimatorCommon : scrollAnimatorHard;
    scrollAnimatorCommon.node.Show(isCommon);
    scrollAnimatorHard.node.Show(!isCommon);
    Place(PositionY());
}

void CamController::SetPositionY(float y) { Place(std::clamp(y, authored.startY, authored.endY)); }

void CamController::MoveTo(float y, GameSeconds duration) {
    glide.Kill();
    // Otherwise the rest of an earlier drag would go on shifting the camera during the tween.
    movedPositionY = 0;
    glide = Tween::Number(this, PositionY(), y, duration, [this](float height) { Place(height); });
    glide.OnDone([this] { IsDisable = false; });
}

void CamController::Place(float y) {
    node.SetPosition(Vec2(node.Position().x, y));
    if (!scrollAnimator) return;
    scrollAnimator->speed = 0;
    // With loopCount 20, a height of 50 gives 2.5 and shows the animation at its half.
    scrollAnimator->Play("ScrollUp", glm::fract(y / authored.loopCount));
    scrollAnimator->Advance(0);
}

void CamController::OnUpdate() {
    if (Service<DataHelper>().isMuteTouch) return;
    if (followTarget) {
        if (float y = followTarget->WorldPosition().y; y > PositionY()) SetPositionY(y);
        return;
    }
    const Pointer& pointer = Service<Pointer>();
    // A disabled camera takes no new press, but a drag already begun goes on.
    if (IsDisable || IsDisableScene || !pointer.WentDown()) return Drag();
    if (IsBlock(pointer)) return;
    glide.Kill();
    startDownY = pointer.World().y;
    isClick = true;
}

void CamController::Drag() {
    Pointer& pointer = Service<Pointer>();
    isClick = isClick && pointer.Held();
    if (isClick) {
        movedPositionY = pointer.World().y - startDownY;
        // The road moves with the pointer, so a drag that began on a marker would also end on it, as a tap.
        if (glm::distance(pointer.Position(), pointer.Last().start) > DragThreshold) pointer.TakeOver(node);
    } else if (std::abs(movedPositionY) > RestingSpeed) {
        // A frame of 0.02 s with dragPower 5 keeps 0.9 of the step. The limit of 1 stops a long
        // frame from reversing it.
        movedPositionY *= 1 - std::min(static_cast<float>(Loop().GameDelta().value) * authored.dragPower, 1.0f);
    } else {
        return;
    }
    SetPositionY(PositionY() - movedPositionY);
}
