// The camera that looks at the wave road behind the lobby page. The player drags it up and down; it follows the
// avatar's walks and glides to its stop. It carries the sky of each difficulty, which scrolls with its height.
#pragma once

#include "Engine/Motion/Animator.h"
#include "Engine/Motion/Tween.h"
#include "Framework/Ui/Bindings.h"
#include "Framework/Ui/SingletonScene.h"

class CamController final : public SingletonScene<CamController>, private Bindings {
  public:
    struct Authored {
        float startY = 0, endY = 88.88f;  // The range of a drag.
        float loopCount = 10;             // The height over which the sky's animation "ScrollUp" loops once.
        float dragPower = 10;             // How fast the inertia decays, per second.
    };
    void Apply(const Authored& values) { authored = values; }

    bool IsDisable = false;       // Walks and tutorials block dragging. The end of a glide allows it again.
    bool IsDisableScene = false;  // The scene blocks dragging while it is being entered.
    Ref<Node> followTarget;       // While it is set, the camera rises with it and ignores the player.

    float PositionY() const { return node.Position().y; }
    void SetPositionY(float y);                  // Clamps it to the range of a drag.
    void MoveTo(float y, GameSeconds duration);  // Glides there, even beyond that range.

    void ShowBackground(bool isCommon);  // Shows the sky of the normal difficulty, or else of the hard one.

    void OnUpdate() override;

  private:
    void Place(float y);
    void Drag();

    WIDGET(Animator, scrollAnimatorCommon);
    WIDGET(Animator, scrollAnimatorHard);
    Ref<Animator> scrollAnimator;  // The background that is shown.
    Authored authored;
    Tween glide;
    bool isClick = false;      // A drag is in progress.
    float startDownY = 0;      // The world height that the pointer holds.
    float movedPositionY = 0;  // The last frame's drag, which decays after the release.
};
