/*
 * Plays Animator states and waits for their length. Showing rebinds the animator first, hiding
 * doesn't, and both then go through PlayAnimationAsync(), whose waits belong to the view's scope.
 */
#include "Framework/Ui/AnimationView.h"

AnimationViewBase::AnimationViewBase() : animator(node.GetBelow<Animator>()) {}

Task<> AnimationViewBase::PlayAnew(std::string state) {
    if (animator) animator->Rebind();
    return PlayAnimationAsync(std::move(state));
}

Task<> AnimationViewBase::HideAnimation() {
    if (animator) animator->PlayOver("Hide");
    return PlayAnimationAsync("Hide");
}

Task<> AnimationViewBase::PlayAnimationAsync(std::string state, bool ignoreTimeScale, float scaleCoef) {
    if (!animator || !animator->Has(state)) co_return;
    // Undoes an earlier DisableAnimatorAsync().
    animator->SetEnabled(true);
    animator->Play(state);
    animator->Advance(0);  // Applies the first frame now, so that the old pose is never drawn.
    co_await showing.During(NextFrame());
    // The animator may have been destroyed during the frame.
    if (!animator) co_return;
    // Rounds down to whole milliseconds: 0.3337 seconds become 0.333, and less than one
    // millisecond means no wait.
    double seconds = std::floor(static_cast<double>(animator->Length()) * scaleCoef * 1000) / 1000;
    if (seconds <= 0) co_return;
    if (ignoreTimeScale)
        co_await showing.During(Delay(RealSeconds(seconds)));
    else
        co_await showing.During(Delay(GameSeconds(seconds)));
}

void AnimationViewBase::DisableAnimatorAsync(float length) {
    disabling.End();
    disabling.Start([this, length]() -> Task<> {
        if (length > 0) co_await Delay(RealSeconds(2 * length));
        if (animator) animator->SetEnabled(false);
    });
}
