// The base of every tutorial script, and the verbs that scripts are written in. docs/tutorials.md is the guide.
//     auto overlay = Start(Overlay::Locked);
//     co_await Say("tutorial_2_3_description1");
//     co_await Tap(*tabs.GetButtonView(MainTabIndex::Unit));
// A script object is one run: the runner makes a new one at every start and destroys it at the end. That cancels its
// member coroutines in whatever they wait for, ends `run` and closes the overlay.
#pragma once

#include "Data/Reward.h"
#include "Screens/Tutorial/TutorialObject.h"
#include "Screens/Tutorial/TutorialRunner.h"

class ViewBase;

// The myth unit that every player owns from the start. The end of plan B presents it as a reward.
inline const FixedReward FirstMythReward{.ItemType = 2000, .ItemId = 3007, .Count = 1, .flag = 1};

class TutorialBase : public Object {
  public:
    const Table::Tutorial* TableData = nullptr;

    Task<bool> PlayTutorial();                                        // Called by the runner.
    virtual std::vector<FixedReward> GetFakeRewards() { return {}; }  // Shown with its rewards but not granted.

  protected:
    virtual Task<> OnEnter() { co_return; }
    virtual Task<bool> OnTutorial() = 0;    // Returns true if the tutorial is completed.
    virtual Task<> OnExit() { co_return; }  // Not run after a failure or a cancellation; `run` covers those.

    Scope run;  // For subscriptions, side tasks and clean-ups that end with the run, however it ends.

    // ---- scopes: each lasts until its Subscription is destroyed or ended
    enum class Overlay {
        Open,    // The player may use the screens.
        Locked,  // Only what the overlay asks for can be tapped.
        Paused,  // Locked, and the battle's simulation stands still.
    };
    // The verbs below need the overlay. Scopes don't nest: the end of any closes it. run.Add() leaves one open.
    Subscription Start(Overlay mode);
    static Subscription BlockInput();          // Blocks everything, the overlay included.
    Subscription PointAt(const Node& target);  // Shows the cursor, which asks for no tap.

    // ---- verbs
    // Shows a text in the guide's bubble until the player taps, sends its key to the analytics, and hides the bubble.
    Task<> Say(std::string key, EPivotType pivot = EPivotType::Bottom);
    Task<> Say(std::string key, std::string argument, EPivotType pivot = EPivotType::Bottom);
    Task<> SayDuring(std::string key, EPivotType pivot, Task<> action);  // The action ends the bubble, not a tap.
    Task<> Tap(Node& button, ButtonHint hint = {}) { return Tutorial().WaitButtonClick(button, hint); }
    Task<> Tap(Component& button, ButtonHint hint = {}) { return Tap(button.node, hint); }
    Task<> TapToOpen(Component& button, ViewBase& popup);  // Also waits for the end of its show animation.
    Task<> TapToClose(Node& button, ViewBase& popup);      // Also waits until it is hidden.
    Task<> TapAt(Vec2 position) { return Tutorial().WaitTutorialClick(position); }
    Task<> Unlock(std::string_view titleKey, Node& target, std::string icon);  // The caller then shows the target.
    Task<> Wait(double seconds);                                               // Real time.
    Task<> RunFor(double seconds);  // Lets a paused battle run for this much real time.
    Task<> OnSave();                // Records the completion now, ahead of the script's end.

    static std::string LastBossName();       // The boss that ends plan A's battle.
    static TutorialObject& Tutorial();       // Throws if the scene has no overlay.
    static void Pause(bool isHard = false);  // Stops the battle's simulation; a hard pause also stops game time.
    static void Continue(bool isHard = false);

    virtual void OnOverlay(std::optional<Overlay> /*opened*/) {}  // Empty when the overlay closes.
    bool IsCompleted() const { return isCompleted; }              // Whether OnTutorial() has returned true.
    void OnEnd() override;

  private:
    static Task<> UntilQuestionsAreAnswered();
    void CloseOverlay();
    Task<> EndBubble(std::string key, Task<> until);

    bool overlayIsOpen = false, pausedByOverlay = false, isCompleted = false;
};
