/*
 * Runs a view's life cycle on a few flags shared by coroutines. ShowAsnyc() and HideAsnyc() run
 * the full sequences, while Refresh() and SetActive() switch the view directly. As these can
 * interleave at a co_await, a resumed sequence uses hideRequests or a token of the `showing` scope
 * to learn whether it has been overtaken. Hiding ends in TurnOff(), whose EndShowing() closes that
 * scope and hands the answer to the waiters.
 */
#include "Framework/Ui/ViewBase.h"

#include "Framework/Signals.h"
#include "Framework/SoundController.h"
#include "Framework/Ui/ViewCanvas.h"

// ---- loading --------------------------------------------------------------------------------------------------------

void ViewBase::Regist(ViewCanvas& owner, std::string_view name) {
    canvas = owner;
    specificName = name;
}

void ViewBase::Load() {
    if (loaded) return;
    // Set before OnLoad(), so that a nested Load() returns at once instead of loading twice.
    loaded = true;
    if (specificName.empty()) specificName = Type().name;
    OnLoad();
    if (ViewBase* above = node.Parent() ? node.Parent()->GetAbove<ViewBase>() : nullptr) SetParent(*above);
    // Iterates over a copy, because a loading child may change the list through SetParent().
    for (const Ref<ViewBase>& child : std::vector(childViewList)) {
        if (child) child->Load();
    }
}

void ViewBase::SetParent(ViewBase& parent) {
    parentView = parent;
    std::erase(parent.childViewList, nullptr);
    if (std::ranges::find(parent.childViewList, this) == parent.childViewList.end())
        parent.childViewList.emplace_back(this);
}

std::vector<Ref<ViewBase>> ViewBase::GetAllChildView() {
    std::vector<Ref<ViewBase>> all{this};
    for (const Ref<ViewBase>& child : childViewList) {
        if (child) std::ranges::copy(child->GetAllChildView(), std::back_inserter(all));
    }
    return all;
}

void ViewBase::OnRelease() {
    ShowAction = HideAction = nullptr;
    ++hideRequests;
    if (shown) {
        // If a hide animation is already running, its hooks have been called and only the end is
        // left to do.
        if (!hiding) BeginHiding();
        EndHiding();
    }
    life.End();
    if (parentView) std::erase(parentView->childViewList, this);
    parentView = nullptr;
    // Nested views are released too, so that they load and join again when this view is reused.
    for (const Ref<ViewBase>& child : std::exchange(childViewList, {})) {
        if (child) child->OnRelease();
    }
    if (std::exchange(loaded, false)) Log::Guard(Type().name, [&] { Release(); });
}

// ---- showing --------------------------------------------------------------------------------------------------------

// Waits for a running hide animation. Returns false if another hide was requested meanwhile.
Task<bool> ViewBase::WaitToShow() {
    int before = hideRequests;
    co_await UntilHidden();
    co_return hideRequests == before;
}

Task<> ViewBase::ShowAsnyc(std::function<Task<>()> preload) {
    int hidesBefore = hideRequests;
    if (preload) co_await preload();
    // A hide requested during the preload returns early if the view isn't shown yet, so the
    // counter is its only trace.
    if (hideRequests != hidesBefore || (hiding && !co_await WaitToShow())) co_return;
    bool fresh = !shown;
    if (fresh) {
        given = true;
        OnUnmanagedShow();
        OnBeforeShow();
        SetActive(true);
    }
    // A hook may hide the view again, for instance when it has nothing to show.
    auto hiddenAgain = [this, now = showing.Token()] { return hiding || now.Ended(); };
    if (fresh) OnShow();
    // `hiding` catches a hide that is still animating, the token one that has already ended this
    // showing. The test is repeated after the steps that run overridable code or wait.
    if (hiddenAgain()) co_return;
    Load();
    SetActive(true);
    Draw();
    if (hiddenAgain()) co_return;
    co_await ShowAnimation();
    if (hiddenAgain()) co_return;
    if (fresh) {
        ShowSound();
        running = true;
        OnAfterShow();
    }
    showing.Listen(EventManager::Of(GlobalSignal::Event_Data_Refresh), {this, &ViewBase::Redraw});
    ShowAction();
}

Task<> ViewBase::HideAsnyc(Answer result) {
    ++hideRequests;
    if (!shown || hiding) co_return;
    answer = std::move(result);
    // Taken before the animation. If the view is released or switched off meanwhile, this showing
    // is over, and the resumed hide must not end a newer one.
    Token now = showing.Token();
    HideSound();
    if (!group) group = node.GetOrAdd<TransparencyGroup>();
    inputOff = std::exchange(group->interactable, false);  // A fading view swallows taps but doesn't act on them.
    BeginHiding();
    running = true;
    try {
        co_await HideAnimation();
    } catch (const Cancelled&) {  // The view must still be hidden.
    } catch (const std::exception& error) {
        Log::Error("{}: {}", Type().name, error.what());
    }
    if (now.Ended()) co_return;
    EndHiding();
    HideAction();
}

// Exceptions are logged, so that a failing hook can't keep a screen open.
static void CallHook(const std::vector<Ref<ViewBase>>& views, void (ViewBase::*hook)()) {
    for (const Ref<ViewBase>& view : views) {
        if (view) Log::Guard(view->Type().name, [&] { (*view.*hook)(); });
    }
}

void ViewBase::BeginHiding() {
    hiding = true;
    hidingViews = GetAllChildView();
    std::erase_if(hidingViews, [](const auto& view) { return !view->shown; });
    // The hooks run over a copy, as one of them may release the view, which empties hidingViews.
    std::vector<Ref<ViewBase>> views = hidingViews;
    CallHook(views, &ViewBase::OnUnmanagedHide);
    CallHook(views, &ViewBase::OnBeforeHide);
    CallHook(views, &ViewBase::OnHide);
}

void ViewBase::EndHiding() {
    // The views are all switched off before the first OnAfterHide() runs, so that hook sees the
    // whole tree hidden.
    std::vector<Ref<ViewBase>> views = std::exchange(hidingViews, {});
    for (const Ref<ViewBase>& view : views) {
        if (view) view->TurnOff();
    }
    CallHook(views, &ViewBase::OnAfterHide);
}

void ViewBase::EndShowing() {
    running = hiding = false;
    // Restores only what HideAsnyc() changed: inputOff holds the earlier setting, so a group that
    // didn't accept input before stays that way.
    if (std::exchange(inputOff, false) && group) group->interactable = true;
    showing.End();
    Answer given = std::exchange(answer, nullptr);
    // The flags are reset and the list is moved out before anyone is told, so a waiter that shows
    // the view again registers for the new showing.
    for (const auto& waiter : std::exchange(waiters, {})) waiter.Set(given);
    if (auto over = std::exchange(hidden, {})) over->Set();
}

// Loops, because the view may be hiding again by the time the waiter resumes.
Task<> ViewBase::UntilHidden() {
    while (hiding) co_await (hidden ? *hidden : hidden.emplace()).Wait();
}

Task<Answer> ViewBase::ShowUntilHidden() {
    Completion<Answer> waiter;
    // Detached, so that the caller waits for the view to close and not for the show sequence.
    ShowFor(waiter).Detach();
    return waiter.Wait();
}

Task<> ViewBase::ShowFor(Completion<Answer> waiter) {
    try {
        // Wait for a running hide first, so that the waiter doesn't receive the previous showing's result.
        if (hiding && !co_await WaitToShow()) throw Cancelled();
        waiters.push_back(waiter);
        co_await ShowAsnyc();
        if (!isDrawn) Hide();  // Nobody could answer it.
    } catch (const Cancelled&) {
        // Completes without an answer, which Typed() turns into the default result, for example
        // false for a bool.
        waiter.Set();
    } catch (...) {
        waiter.Fail(std::current_exception());
    }
}

// ---- visibility -----------------------------------------------------------------------------------------------------

void ViewBase::SetActive(bool on) {
    if (on) {
        shown = true;
        SetVisible(true);
    } else {
        ++hideRequests;
        TurnOff();
    }
}

void ViewBase::TurnOff() {
    if (shown) {
        for (const Ref<ViewBase>& view : GetAllChildView()) {
            // The flag is cleared before the hook, so that a hook that hides the view again can't
            // end the showing twice.
            if (!view || !std::exchange(view->shown, false)) continue;
            // After BeginHiding() this is the second call for the same showing, so overrides must
            // tolerate repetition.
            view->OnUnmanagedHide();
            view->EndShowing();
            if (view != this) view->SetVisible(false);
        }
    }
    SetVisible(false);
}

void ViewBase::SetVisible(bool on) {
    if (on) node.SetActive(true);
    if (!group && !on) group = node.GetOrAdd<TransparencyGroup>();
    // Without a group there is nothing to undo when showing; the first hide creates it.
    if (group) group->hidden = !on;
    if (inactiveWhenHidden && !on) node.SetActive(false);
}

void ViewBase::Deactivate() {
    SetActive(false);
    node.SetActive(false);
}

// ---- drawing --------------------------------------------------------------------------------------------------------

struct LateDrawing {  // Draws the views with RefreshOncePerFrame.
    std::vector<Ref<ViewBase>> views;
    Subscription drawing = Loop().On(Phase::Late, [this] {
        // The list is moved out first, so that a view queued during this pass doesn't change the
        // vector being iterated.
        for (const Ref<ViewBase>& view : std::exchange(views, {})) {
            if (view) view->DrawNow();
        }
    });
};

void ViewBase::Draw() {
    // drawsSoon keeps a view from being queued twice: three calls before the late phase lead to
    // one drawing.
    if (!drawsLate)
        DrawNow();
    else if (!std::exchange(drawsSoon, true))
        Service<LateDrawing>().views.emplace_back(this);
}

void ViewBase::DrawNow() {
    drawsSoon = false;
    // A queued view may have been hidden before the late phase.
    if (!shown) return;
    // Stays false if one of the two calls below throws, which lets ShowFor() close the view.
    isDrawn = false;
    Log::Guard(Type().name, [this] {  // A view that can't be drawn must not stop the screen around it.
        DrawRecord();
        // Cleared before the call, so that a redraw from inside OpenRecord() doesn't open the same
        // record again.
        if (std::exchange(given, false)) OpenRecord();
        isDrawn = true;
    });
}

void ViewBase::Refresh() {
    if (!shown && OpensBySequence()) return Show();
    Load();
    // Must be read before SetActive(true). A view that was off opens its record again, even an
    // unchanged one.
    given |= !shown;
    SetActive(true);
    Draw();
}

void ViewBase::Redraw() {
    if (shown && node.Active()) Draw();
}

void ViewBase::RefreshOnly() { DrawRecord(); }

// ---- sound and factories --------------------------------------------------------------------------------------------

void ViewBase::ShowSound() { SoundController::Play(playSoundClipName, {.Volume = playSoundVolume}); }

ViewCanvas* ViewBase::Host() const { return canvas ? canvas.Get() : CanvasRoot::Instance().Get(); }
ViewFactory& ViewBase::Views() const { return Ref(Host())->views; }
ViewFactory& ViewBase::Popups() const { return Ref(Host())->popups; }
ViewFactory& ViewBase::Pages() const { return Ref(Host())->pages; }
