// Views that move when they are shown and hidden: their Animator's states "Show" (or "Special") and "Hide". All popups
// and pages are such views; what has no animator, or no such state, is there and gone at once.
#pragma once

#include "Engine/Motion/Animator.h"
#include "Framework/Ui/ViewBase.h"

class AnimationViewBase : public ViewBase {
  public:
    AnimationViewBase();
    const Ref<Animator> animator;  // on its node, or the first below it

    // Done when the state has played, or at once when there is none of that name; cancelled when the view is hidden.
    virtual Task<> PlayAnimationAsync(std::string state, bool ignoreTimeScale = true, float scaleCoef = 1);

    Task<> ShowAnimation() override { return PlayAnew("Show"); }
    Task<> ShowSpecialAnimation() override { return PlayAnew("Special"); }
    Task<> HideAnimation() override { return PlayAnimationAsync("Hide"); }  // from whatever pose it is in

  protected:
    void DisableAnimatorAsync(float length);  // after twice so many seconds; a second call counts anew

  private:
    Scope disabling;
    Task<> PlayAnew(std::string state);
};
