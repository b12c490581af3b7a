// The camera that looks at the wave road behind the lobby page. It carries the background of each difficulty.
#pragma once

#include "Engine/Motion/Animator.h"
#include "Framework/Ui/Bindings.h"
#include "Framework/Ui/SingletonScene.h"

class CamController final : public SingletonScene<CamController>, private Bindings {
  public:
    bool IsDisableScene = false;  // The scene blocks dragging while it is being entered.

    void ShowBackground(bool isCommon);  // Shows the sky of the normal difficulty, or else of the hard one.

  private:
    WIDGET(Animator, scrollAnimatorCommon);
    WIDGET(Animator, scrollAnimatorHard);
    Ref<Animator> scrollAnimator;  // The background that is shown.
};
