// Views that animate when they are shown and hidden, using the Animator states "Show" (or "Special") and "Hide". All
// popups and pages derive from this. Without an animator or the state, the view appears and disappears at once.
#pragma once

#include "Engine/Motion/Animator.h"
#include "Framework/Ui/ViewBase.h"

class AnimationViewBase : public ViewBase {
  public:
    AnimationViewBase();
    const Ref<Animator> animator;  // On the view's node, or the first one below it.

    // Completes when the state has played, or at once if the state doesn't exist. Hiding the view cancels it.
    virtual Task<> PlayAnimationAsync(std::string state, bool ignoreTimeScale = true, float scaleCoef = 1);

    Task<> ShowAnimation() override { return PlayAnew("Show"); }
    Task<> ShowSpecialAnimation() override { return PlayAnew("Special"); }
    Task<> HideAnimation() override;  // Starts from the current pose, which stays where "Hide" doesn't change it.

  protected:
    void DisableAnimatorAsync(float length);  // Disables it after 2 * length seconds; a second call restarts the wait.

  private:
    Scope disabling;
    Task<> PlayAnew(std::string state);
};
