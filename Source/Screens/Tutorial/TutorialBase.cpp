/*
 * Runs a tutorial script from start to end and implements the verbs that it awaits. PlayTutorial()
 * waits until no question is open and then awaits the enter, script and exit hooks in that order.
 * Start() opens the overlay and returns a Subscription whose end closes it; the verbs used in
 * between look up the scene's current TutorialObject at each call. Flags remember whether the
 * overlay is open and whether it paused the battle, so that closing undoes no more than was done.
 */
#include "Screens/Tutorial/TutorialBase.h"

#include "Battle/ClientSession.h"
#include "Battle/World.h"
#include "Data/Tables/Monsters.h"
#include "Data/Tables/Progress.h"
#include "Framework/Signals.h"
#include "Framework/Ui/Blocker.h"
#include "Framework/Ui/SystemPopup.h"
#include "OutGame/EventLogger.h"

Task<bool> TutorialBase::PlayTutorial() {
    Tutorial();  // Without an overlay, fail before anything is changed.
    co_await UntilQuestionsAreAnswered();
    co_await OnEnter();
    bool completed = co_await OnTutorial();
    co_await OnExit();
    // Set after OnExit(), so IsCompleted() is still false while OnExit() runs.
    co_return isCompleted = completed;
}

// The overlay would cover the question whether to quit, which in turn covers what the script points at.
Task<> TutorialBase::UntilQuestionsAreAnswered() {
    auto isAsking = [] {
        auto* question = CanvasRoot::Popups().Find<SystemPopup>();
        return question && question->IsShow();
    };
    if (!isAsking()) co_return;
    Pause();
    co_await Until([=] { return !isAsking(); });
    Continue();
}

void TutorialBase::OnEnd() {
    // Closing comes before run.End(), so OnOverlay() still finds what the script keeps in `run`.
    if (overlayIsOpen) CloseOverlay();
    run.End();
}

std::string TutorialBase::LastBossName() {
    constexpr int LastBoss = 2003;
    return LocalizationManager::GetText(Table::Monster::Get(LastBoss)->Name);
}

TutorialObject& TutorialBase::Tutorial() {
    TutorialObject* overlay = TutorialObject::Current();
    if (!overlay) throw std::runtime_error("the scene has no tutorial overlay");
    return *overlay;
}

// ---- scopes ---------------------------------------------------------------------------------------------------------

// A cancelled coroutine unwinds later, when the overlay may belong to another run. So clean-ups check that theirs
// lives.

Subscription TutorialBase::Start(Overlay mode) {
    // The hook runs before the overlay opens, so the battle's override has locked the board by the
    // time it appears.
    OnOverlay(mode);
    if (mode == Overlay::Paused) {
        pausedByOverlay = true;
        Pause();
    }
    overlayIsOpen = true;
    Tutorial().Open(mode != Overlay::Open);
    return Subscription([self = Ref(this)] {
        if (self) self->CloseOverlay();
    });
}

void TutorialBase::CloseOverlay() {
    overlayIsOpen = false;
    EventManager::emit(GlobalSignal::Event_Tutorial_Step_Ok);  // Hides the skip button and restarts its gesture.
    if (TutorialObject* overlay = TutorialObject::Current()) overlay->Hide();
    // Resumes only a battle that Start() paused. One that the script paused through Pause() stays
    // paused.
    if (std::exchange(pausedByOverlay, false)) Continue();
    OnOverlay(std::nullopt);
}

Subscription TutorialBase::BlockInput() {
    Blocker::Block(false);
    return Subscription(&Blocker::UnBlock);
}

// The point is taken in the target's own space and then transformed to the world. For a box from
// (0, 0) to (100, 40) it is the local point (50, 40).
Subscription TutorialBase::PointAt(const Node& target) {
    Rect box = target.LocalRect();
    Tutorial().ShowTutorialCursor(target.World().Apply({box.Center().x, box.Max().y}));
    return Subscription([self = Ref(this), overlay = Ref(&Tutorial())] {
        if (self && overlay) overlay->HideTutorialCursor();
    });
}

// ---- verbs ----------------------------------------------------------------------------------------------------------

Task<> TutorialBase::Say(std::string key, EPivotType pivot) {
    return EndBubble(key, Tutorial().ShowTutorialLocalDescription(key, pivot));
}

Task<> TutorialBase::Say(std::string key, std::string argument, EPivotType pivot) {
    return EndBubble(key, Tutorial().ShowTutorialDescription(LocalizationManager::GetText(key, argument), pivot, key));
}

// Nothing awaits the bubble's own task, hence Detach(). The action's end hides the bubble through
// EndBubble().
Task<> TutorialBase::SayDuring(std::string key, EPivotType pivot, Task<> action) {
    Tutorial().ShowTutorialLocalDescription(key, pivot).Detach();
    Tutorial().HideContinueMark();
    return EndBubble(key, std::move(action));
}

// Takes the key by value because Say() is no coroutine: its own copy is gone once it has returned
// the task. The key is logged after the wait, so a cancelled bubble leaves no entry.
Task<> TutorialBase::EndBubble(std::string key, Task<> until) {
    co_await std::move(until);
    EventLogger::TutorialLog(key);
    Tutorial().HideTutorialDescription();
}

Task<> TutorialBase::TapToOpen(Component& button, ViewBase& popup) {
    Ref<ViewBase> opening = popup;
    co_await opening->UntilHidden();  // The button doesn't open a popup that still fades out.
    co_await Tap(button);
    co_await Until([&] { return opening->IsRunning(); });
}

Task<> TutorialBase::TapToClose(Node& button, ViewBase& popup) {
    Ref<ViewBase> closing = popup;
    co_await Tap(button);
    co_await Until([&] { return !closing->IsShow(); });
}

Task<> TutorialBase::Unlock(std::string_view titleKey, Node& target, std::string icon) {
    return Tutorial().WaitTutorialUnlock(LocalizationManager::GetText(titleKey), target, std::move(icon));
}

Task<> TutorialBase::Wait(double seconds) { co_await Delay(RealSeconds(seconds)); }

// Leaves the battle paused whatever its state was before. It doesn't touch pausedByOverlay, so
// closing a Paused overlay still resumes the battle.
Task<> TutorialBase::RunFor(double seconds) {
    Continue();
    co_await Wait(seconds);
    Pause();
}

Task<> TutorialBase::OnSave() { return TutorialRunner::SaveTutorial(TableData->Id); }

void TutorialBase::Pause(bool isHard) {
    if (Runner* runner = ClientSession::Runner()) runner->Pause(true);
    if (isHard) Loop().SetTimeScale(0);
}

// A hard pause needs a hard Continue(), since a soft one leaves the time scale at 0. The earlier
// scale isn't remembered; it becomes 1.5 in any case.
void TutorialBase::Continue(bool isHard) {
    constexpr double NormalBattleSpeed = 1.5;
    if (Runner* runner = ClientSession::Runner()) runner->Pause(false);
    if (isHard) Loop().SetTimeScale(NormalBattleSpeed);
}
