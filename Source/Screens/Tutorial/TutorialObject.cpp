/*
 * Shows the tutorial's hints and turns them into tasks that a script can await. A wait sets up its
 * hint, suspends until the player has responded and undoes the setup through local Subscriptions,
 * so a cancelled script cleans up in the same way. Two counters link the hints: prompts numbers
 * what is asked of the player, and hints tells an ending wait whether the hand is still its own.
 * Prompt keeps no record of its own but reads the current state back from the widgets and LastTap.
 */
#include "Screens/Tutorial/TutorialObject.h"

#include "Battle/Rules/TutorialController.h"
#include "Data/Tables/Progress.h"
#include "Engine/Ui/LastTap.h"
#include "Framework/Extensions.h"
#include "Framework/Signals.h"
#include "Framework/Ui/SystemPopup.h"
#include "Screens/Battle/TutorialViews.h"
#include "Screens/Tutorial/TutorialRunner.h"
#include "Screens/Tutorial/TutorialWidgets.h"

REGISTER_COMPONENT(TutorialObject);

constexpr int RaisedOrder = 170;  // Above the lock and below the hand; see the overlay's layout.

TutorialObject::TutorialObject()
    : tutorialDrag(BindWidget<TutorialDrag>("tutorialDrag", "TutorialDrag")),
      tutorialDescription(BindWidget<TutorialDescription>("tutorialDescription", "TutorialDescription")),
      tutorialUnlock(BindWidget<TutorialUnlockView>("tutorialUnlock", "TutorialUnlockView")) {}

TutorialObject* TutorialObject::Current() {
    Node* overlay = TutorialController::Instance().TutorialObj.Get();
    return overlay ? overlay->Get<TutorialObject>() : nullptr;
}

// One signal shows skipRoot and the other hides it. Both subscriptions live in listening, which
// OnDisable ends, so a disabled overlay doesn't react.
void TutorialObject::OnEnable() {
    listening.Listen(EventManager::Of(GlobalSignal::Event_SkipTutorial_1), [this] { skipRoot.Show(); });
    listening.Listen(EventManager::Of(GlobalSignal::Event_Tutorial_Step_Ok), [this] { skipRoot.Show(false); });
}

void TutorialObject::Open(bool isLock) {
    // Takes over the main canvas's match, so that the overlay scales like the UI it points at.
    if (CanvasRoot::IsValid()) node.Get<Canvas>()->match = CanvasRoot::Instance()->canvas.match;
    SetLock(isLock);
    node.SetActive(true);
}

void TutorialObject::Hide() {
    // The parts are hidden one by one, not just through the node, so that the next Open doesn't
    // bring back an old hand or bubble.
    SetLock(false);
    HideTutorialCursor();
    HideTutorialClick();
    HideTutorialDescription();
    tutorialUnlock.SetActive(false);
    node.SetActive(false);
}

// The class changes the lock only here, which keeps the screen node and the controller's flag in
// step.
void TutorialObject::SetLock(bool isLock) {
    tutorialScreen.Show(isLock);
    TutorialController::Instance().lock = isLock;
}

TutorialPrompt TutorialObject::Prompt() const {
    using enum TutorialPrompt::Kind;
    TutorialPrompt prompt{.number = prompts};
    bool hasHand = tutorialDrag.node.Active();
    if (tutorialCursor.Active()) prompt.pointer = tutorialCursor;
    if (tutorialDescription.node.Active()) {
        prompt.text = tutorialDescription.Text();
        prompt.bubble = tutorialDescription.root;
    }
    // An awaited button comes before the hand, because WaitButtonClick usually shows both. The
    // hand then only tells where to tap: with an offset that is the moved point, and without a
    // hand it is the button's centre.
    if (const Ref<Node>& button = Service<LastTap>().awaited) {
        prompt.kind = Button;
        prompt.button = button;
        prompt.at = prompt.to = hasHand ? tutorialDrag.From() : button->WorldCenter();
    } else if (hasHand) {
        prompt.kind = tutorialDrag.IsDrag() ? Drag : TapAt;
        prompt.at = tutorialDrag.From();
        prompt.to = tutorialDrag.To();
    } else if (tutorialDescription.IsWaiting()) {
        prompt.kind = Bubble;
        prompt.at = prompt.to = tutorialDescription.root.WorldCenter();
    }
    return prompt;
}

// ---- the hand -------------------------------------------------------------------------------------------------------

Subscription TutorialObject::NewHint() {
    ++prompts;
    // The Subscription remembers its own number. If a wait holds hint 1 and ShowTutorialClick then
    // raises hints to 2, the end of the wait finds 2 instead of 1 and leaves the newer hand alone.
    return Subscription([self = Ref(this), hint = ++hints] {
        if (self && self->hints == hint) self->HideTutorialClick();
    });
}

Task<> TutorialObject::WaitButtonClick(Node& buttonObj, ButtonHint hint) {
    auto* button = buttonObj.GetBelow<Button>();
    // Fails at once instead of waiting for a click that can't come.
    if (!button) throw std::runtime_error(buttonObj.name + " has no button");
    tutorialScreen.Get<Image>()->color =
        hint.showGrayBg ? ColorConstants::HalfBlackTransColor : ColorConstants::TransparentColor;
    {
        // Unlike a nested canvas, a sorting group also raises a button that is in the world.
        Ref<SortingGroup> raised = buttonObj.Add<SortingGroup>();
        raised->Apply({.sorting = {.order = RaisedOrder}, .atRoot = true});
        // This is what Prompt reports as the button to press.
        Service<LastTap>().awaited = button->node;
        // The click may destroy the button, hence the test of raised. The awaited node is cleared
        // only if it is still this one, since a later wait may have replaced it.
        Subscription lower([raised, mine = Ref(button->node)] {
            if (raised) raised->node.Remove(*raised);
            Ref<Node>& awaited = Service<LastTap>().awaited;
            if (awaited == mine) awaited = nullptr;
        });
        Subscription hand = NewHint();
        if (hint.isShowClick) tutorialDrag.ShowTap(button->node, hint.offset);
        co_await button->NextClick();
    }
    // The block above has closed by now, so the button is lowered and the hand hidden before this
    // last frame passes.
    co_await NextFrame();
}

void TutorialObject::ShowTutorialClick(Vec2 position) {
    // Raising hints without a Subscription takes the hand from any pending wait. It then stays
    // until it is hidden or a later hint takes over.
    ++prompts, ++hints;
    tutorialDrag.ShowTap(position);
}

void TutorialObject::HideTutorialClick() { tutorialDrag.Hide(); }

Task<> TutorialObject::WaitTutorialClick(Vec2 position, float touchRange) {
    // A tap is a drag that ends where it starts and takes no time.
    return WaitTutorialDrag(position, position, RealSeconds(0), touchRange);
}

Task<> TutorialObject::WaitTutorialDrag(Vec2 position, Vec2 target, RealSeconds duration, float touchRange) {
    Subscription hand = NewHint();
    tutorialDrag.ShowDrag(position, target, duration);
    // The touch isn't awaited directly. It makes the hand disappear, and the next line watches for
    // that.
    tutorialDrag.HideOnTouch(touchRange);
    co_await Until([this] { return !tutorialDrag.node.Active(); });
}

Task<> TutorialObject::WaitTutorialDrag(Vec2 position, Vec2 target, RealSeconds duration,
                                        std::function<bool()> isDone) {
    Subscription hand = NewHint();
    tutorialDrag.ShowDrag(position, target, duration);
    // Here a touch doesn't end the hint. The hand stays until isDone holds, and the end of the
    // Subscription then hides it.
    co_await Until(std::move(isDone));
}

// This doesn't count as a prompt: Prompt reports the cursor as a pointer beside whatever is being
// asked.
void TutorialObject::ShowTutorialCursor(Vec2 position) {
    tutorialCursor.Show();
    tutorialCursor.SetWorldPosition(position);
}

// ---- the bubble and the banner --------------------------------------------------------------------------------------

Task<> TutorialObject::ShowTutorialDescription(std::string text, EPivotType pivot, std::string stepId, float second,
                                               Action<> beforeHide) {
    // Indexed by EPivotType, so the order must match: Bottom is 2 and gives -631. A value beyond
    // the table makes at() throw.
    constexpr std::array<float, 4> Heights{-230, -230, -631, 0};
    HideTutorialDescription();
    Vec2 position(0, Heights.at(static_cast<size_t>(pivot)));
    const Table::Tutorial* row = TutorialController::Instance().CurrentTutorial;
    // Selects entry 1 for the myth wave group and entry 0 otherwise, also when no tutorial is
    // running and row is null.
    tutorialDescription.TutorialRoot.Only(row && row->UsedWaveGroup == TutorialController::MythWaveGroup ? 1 : 0);
    ++prompts;
    return tutorialDescription.Show(std::move(text), position, std::move(stepId), second, std::move(beforeHide));
}

Task<> TutorialObject::ShowTutorialLocalDescription(std::string key, EPivotType pivot) {
    // The key serves twice: it looks up the text and is passed on as the step's id.
    return ShowTutorialDescription(LocalizationManager::GetText(key), pivot, key);
}

void TutorialObject::HideTutorialDescription() { tutorialDescription.node.SetActive(false); }

void TutorialObject::HideContinueMark() { tutorialDescription.invitesTap = false; }

void TutorialObject::PlayHideRoleAnimation() { tutorialDescription.RoleAnima.Play("TutorialBrole@Hide"); }

Task<> TutorialObject::WaitTutorialUnlock(std::string titleText, Node& target, std::string iconPath) {
    return tutorialUnlock.ShowAndWait({std::move(titleText), target, std::move(iconPath)});
}

// ---- skipping -------------------------------------------------------------------------------------------------------

Task<> TutorialObject::SkipTutorial() {
    // The skip is detached because it can outlast this overlay: in a battle it goes on to the
    // result and back to the lobby.
    if (co_await SystemPopup::YesNoWait("systempopup_tutorialskip", true, true))
        TutorialRunner::SkipTutorial().Detach();
    else
        skipRoot.Show(false);
}
