// The tutorial overlay. It locks the screen, shows the guide's bubble, the hint hand and the unlock banner, and waits
// for the player. The lobby and the battle scene each have one, on a canvas between their own and the persistent one.
// Scripts use it through the verbs of TutorialBase. Positions are in the world, which the UI and the board share.
#pragma once

#include "Engine/Scope.h"
#include "Framework/Ui/Bindings.h"

class TutorialDescription;
class TutorialDrag;
class TutorialUnlockView;

enum class EPivotType { Top, Center, Bottom, TopHigh };  // The height of the bubble.

// What the overlay asks of the player right now.
struct TutorialPrompt {
    enum class Kind { None, Bubble, Button, TapAt, Drag };
    Kind kind = Kind::None;
    int number = 0;             // Differs between two prompts of one overlay.
    Vec2 at{0, 0}, to{0, 0};    // Where to tap, or where the drag starts and ends.
    Ref<Node> button;           // Set for Kind::Button.
    std::string text;           // The bubble's text. A bubble may accompany any kind.
    Ref<Node> bubble, pointer;  // The bubble's body and the cursor, while they are shown.
    explicit operator bool() const { return kind != Kind::None; }
};

struct ButtonHint {
    bool isShowClick = true;  // Shows the hand.
    Vec2 offset{0, 0};        // Moves the hand from the button's centre.
    bool showGrayBg = false;  // Dims the locked screen.
};

class TutorialObject final : public Component, private Bindings {
  public:
    TutorialObject();
    static TutorialObject* Current();  // The current scene's overlay, or null.

    void Open(bool isLock);  // With the lock, only what the overlay asks for can be tapped.
    void Hide();             // Hides the overlay with all its parts.
    bool IsScreenLock() const { return tutorialScreen.ActiveSelf(); }
    TutorialPrompt Prompt() const;

    // Cancelling one of the waits below undoes what it has set up.

    // Raises the node above the lock and waits for a click on the first button in it, and then for one more frame.
    Task<> WaitButtonClick(Node& buttonObj, ButtonHint hint = {});

    void ShowTutorialClick(Vec2 position);
    void HideTutorialClick();
    // These two also complete when the hint is hidden.
    Task<> WaitTutorialClick(Vec2 position, float touchRange = 0.5f);
    Task<> WaitTutorialDrag(Vec2 position, Vec2 target, RealSeconds duration, float touchRange = 1);
    Task<> WaitTutorialDrag(Vec2 position, Vec2 target, RealSeconds duration, std::function<bool()> isDone);

    // See TutorialDescription::Show. The bubble stays until it is hidden.
    Task<> ShowTutorialDescription(std::string text, EPivotType pivot, std::string stepId = {}, float second = 0,
                                   Action<> beforeHide = {});
    Task<> ShowTutorialLocalDescription(std::string key, EPivotType pivot);
    void HideTutorialDescription();
    void HideContinueMark();       // For a bubble that something other than a tap ends.
    void PlayHideRoleAnimation();  // It ends with Event_TutorialBMoveRoleDone.

    void ShowTutorialCursor(Vec2 position);
    void HideTutorialCursor() { tutorialCursor.Show(false); }

    // Shows the banner of a new feature, until its icon has flown to the target.
    Task<> WaitTutorialUnlock(std::string titleText, Node& target, std::string iconPath);

    void OnEnable() override;
    void OnDisable() override { listening.End(); }

  private:
    WIDGET(Node, tutorialScreen);
    WIDGET(Node, tutorialCursor);
    WIDGET(Node, skipRoot);
    TutorialDrag& tutorialDrag;
    TutorialDescription& tutorialDescription;
    TutorialUnlockView& tutorialUnlock;

    OPERATION(SkipTutorial);
    Task<> SkipTutorial();
    void SetLock(bool isLock);
    Subscription NewHint();  // Counts a prompt. Ending it hides the hand, unless a later hint has taken it over.

    int prompts = 0, hints = 0;
    Scope listening;
};
