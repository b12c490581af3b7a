// The parts of the tutorial overlay that work frame by frame: the guide's typewriter bubble, the hint hand, and the
// gesture that reveals the skip button. Only TutorialObject drives them.
#pragma once

#include "Engine/Motion/Skeleton.h"
#include "Engine/Scope.h"
#include "Engine/Ui/Image.h"
#include "Engine/Ui/Label.h"
#include "Framework/Ui/Bindings.h"

// Hands out ever longer prefixes of a marked-up text, and never splits a tag or a character.
class StringIncrementer {
  public:
    explicit StringIncrementer(std::string inputString) : originalString(std::move(inputString)) {}
    std::string GetNextSubstring();
    int GetTotalLengthWithoutColorTags() const;  // The number of typing steps.

  private:
    std::string originalString;
    int currentCharIndex = 0;
};

class TutorialDescription final : public Component, private Bindings {
  public:
    WIDGET(Node, root);  // The bubble's body.
    WIDGET(Animator, RoleAnima);
    WIDGETS(Node, TutorialRoot, 2);  // Its two looks: plain, and urgent for the myth tutorial.

    // Types the text, then waits for a tap or, with `second` above 0, for that long. The bubble stays on screen.
    // `stepId` selects the guide's pose. `beforeHide` runs at a tap, and at the end of a timed wait.
    Task<> Show(std::string text, Vec2 localPosition, std::string stepId, float second, Action<> beforeHide);
    bool invitesTap = true;  // Shows "tap to continue" after the typing. Every Show resets it.
    bool IsWaiting() const { return tapArea.Active(); }
    const std::string& Text() const { return wholeText; }

    void OnCreate() override;
    void OnDisable() override { speech.End(); }
    void OnPointerClick(const PointerEvent&) override { OnClickScreen(); }

  private:
    static constexpr RealSeconds WordDelay{0.05}, LeastTime{1};
    WIDGET(Node, tapArea);  // Covers the screen while the bubble awaits a tap.
    WIDGET(Label, descriptionText);
    WIDGET(Image, HeadBottom);
    WIDGET(Skeleton, guideSkel);
    WIDGET(Node, continueMark);

    OPERATION(OnRoleHide);  // An event of the guide's hide animation.
    void OnRoleHide();
    void OnClickScreen();
    Task<> WordProcess(std::string text);
    void RefreshGuideWithId(const std::string& stepId);
    void setGuideAnima(const std::string& mod);

    Scope speech;  // One call of Show.
    Subscription listening;
    bool tapped = false;
    Action<> beforeHideCallback;
    std::string wholeText, currentAnima;
};

// The hand. All positions are in the world.
class TutorialDrag final : public Component, private Bindings {
  public:
    void ShowTap(Vec2 position);
    void ShowTap(Node& target, Vec2 offset);  // Follows the node, which may still be moving into place.
    void ShowDrag(Vec2 from, Vec2 to, RealSeconds duration);
    void Hide() { node.SetActive(false); }
    // Hides the hint once the player presses at its start and releases at its end, both within this range. It reads the
    // raw pointer, so a locked screen doesn't stop it.
    void HideOnTouch(float range) { touchRange = range; }

    Vec2 From() const { return from; }
    Vec2 To() const { return to; }
    bool IsDrag() const { return glm::distance(from, to) > 0.01f; }

    void OnUpdate() override;
    void OnLateUpdate() override { Place(); }
    void OnDisable() override { looping.End(); }

  private:
    static constexpr RealSeconds TouchDuration{0.35};  // Each pause of the drag loop.
    WIDGET(Node, cursorRoot);                          // It travels during a drag.
    WIDGET(Animator, tutorialAnim);
    WIDGET(Node, route);  // The line to the end of a drag.

    void Begin(Vec2 start, Vec2 end);
    void Place();
    Task<> DragProcess(RealSeconds duration);

    Vec2 from{0, 0}, to{0, 0}, followOffset{0, 0};
    Ref<Node> followed;
    std::optional<float> touchRange;
    bool isClick = false;  // A press near the start awaits its release.
    Scope looping;
};

// Emits Event_SkipTutorial_1 after twelve presses at one spot of the upper screen while the hand is shown. Without it,
// the player is tapping texts away.
class GlobalTouchListener final : public Component {
  public:
    void OnEnable() override;
    void OnDisable() override { listening.End(); }
    void OnPointerDown(const PointerEvent& event) override;

  private:
    Subscription listening;
    int touchCount = 0;
    Vec2 touchPosition{0, 0};
};
