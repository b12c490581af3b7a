// The life cycle of every view: pages, popups, nested views and list cells. Screens derive from the typed classes in
// View.h, which add the record and the result; docs/screens.md is the guide.
//     created -> loaded (OnLoad) -> shown (the hooks below, in order) -> hidden -> shown again ... -> released
#pragma once

#include "Engine/Draw/Graphic.h"
#include "Engine/Scope.h"
#include "Framework/EventManager.h"
#include "Framework/Ui/Bindings.h"

class ViewCanvas;
class ViewFactory;

using Answer = std::shared_ptr<void>;  // The result that a screen closed with; null means the type's default.

class ViewBase : public Component, public Bindings {
  public:
    bool IsLoaded() const { return loaded; }
    bool IsShow() const { return shown; }     // From the start of the show to the end of the hide animation.
    bool IsHiding() const { return hiding; }  // The hide animation is running.
    // From the end of the show animation to the end of the hide animation.
    virtual bool IsRunning() const { return running; }
    const std::string& Name() const { return specificName; }

    // ---- the full show and hide sequences, with hooks, animation and sound
    void Show() { ShowAsnyc().Detach(); }
    void Hide() { HideAsnyc().Detach(); }
    Task<> ShowAsnyc(std::function<Task<>()> preload = {});  // If already shown, redraws and replays the animation.
    Task<> HideAsnyc(Answer answer = {});  // Also cancels a waiting show. If already hiding, the first result is kept.
    Task<Answer> ShowUntilHidden();        // Completes however the view is hidden.
    Task<> UntilHidden();                  // Waits for a running hide animation.
    Action<> ShowAction, HideAction;       // Called at the end of each sequence; cleared on release.

    // ---- drawing
    // Shows the view and draws its record. Nested views are shown this way; only OnLoad and OnOpen run.
    void Refresh();
    void Redraw();       // Draws the record if the view is shown and active.
    void RefreshOnly();  // Draws the record even if the view is hidden.
    template <std::same_as<bool> Bool>
    void Show(Bool on) {
        on ? Refresh() : Deactivate();
    }

    void SetActive(bool on);  // Sets IsShow() and the visibility. Off also ends the nested views, without hooks.
    virtual void SetVisible(bool on);  // Sets only the visibility: a covered page still counts as shown.

    // ---- hooks
    virtual void OnLoad() {}
    virtual void OnUnmanagedShow() {}  // Popups and pages join their open list here.
    virtual void OnBeforeShow() {}
    virtual void OnShow() {}  // The view is visible; drawing and the show animation follow.
    virtual void OnAfterShow() {}
    virtual void OnUnmanagedHide() {}
    virtual void OnBeforeHide() {}
    virtual void OnHide() {}  // The hide animation follows.
    virtual void OnAfterHide() {}
    virtual void Release() {}  // The view is about to be pooled or destroyed.
    virtual Task<> ShowAnimation() { co_return; }
    virtual Task<> ShowSpecialAnimation() { co_return; }
    virtual Task<> HideAnimation() { co_return; }
    virtual void ShowSound();
    virtual void HideSound() {}

    // ---- the view tree: on loading, a view joins the nearest view above it
    ViewBase* ParentView() const { return parentView.Get(); }
    std::vector<Ref<ViewBase>> GetAllChildView();  // This view and its descendants, depth first.
    void SetParent(ViewBase& parent);

    // ---- the factories of the view's canvas, else those of the scene's canvas
    ViewFactory& Views() const;
    ViewFactory& Popups() const;
    ViewFactory& Pages() const;

    Scope& Showing() { return showing; }  // For widgets that stop when the view is hidden.

    // ---- used by the factory
    // The canvas whose factory registered the view; null for a view that is part of another layout.
    ViewCanvas* OwnCanvas() const { return canvas.Get(); }
    void Regist(ViewCanvas& canvas, std::string_view specificName);
    void Load();
    void OnRelease();  // Ends a showing at once.
    virtual void* RecordData() = 0;
    virtual const TypeInfo& RecordType() const = 0;
    void RecordGiven() { given = true; }

    using Authored = Json;
    void Apply(const Json& values) { SetValues(values); }
    void OnCreate() final { FinishBinding(); }  // Use the constructor instead; the widgets are bound by then.
    void OnDestroy() final { OnRelease(); }     // Use Release() instead.

  protected:
    // Scopes for tasks, subscriptions and tweens: `life` ends on release, `showing` when the view is hidden.
    Scope life, showing;

    VALUE(std::string, playSoundClipName);
    VALUE(float, playSoundVolume, 1);

    // Traits are declared among the members: TRAIT(ActiveWhileVisible());
    bool ActiveWhileVisible() { return inactiveWhenHidden = true; }  // Deactivates the node while hidden.
    bool RefreshOncePerFrame() { return drawsLate = true; }          // Defers drawing to the late update.
    template <class... A>
    bool HiddenBy(Signal<A...> signal) {
        hiddenBy.push_back(EventManager::Of(signal).Subscribe([self = Ref<ViewBase>(this)](const A&...) {
            if (self) self->Hide();
        }));
        return true;
    }

    ViewCanvas* Host() const;                 // OwnCanvas(), else the scene's canvas, else null.
    bool IsDrawn() const { return isDrawn; }  // False if the last drawing failed, which has been logged.
    virtual void DrawRecord() = 0;
    virtual void OpenRecord() = 0;
    virtual bool OpensBySequence() const { return false; }  // True makes Refresh() run the full show sequence.

  private:
    friend struct LateDrawing;
    void Deactivate();
    void Draw();
    void DrawNow();
    void BeginHiding();
    void EndHiding();
    void EndShowing();
    void TurnOff();
    Task<bool> WaitToShow();
    Task<> ShowFor(Completion<Answer> waiter);

    bool loaded = false, shown = false, running = false;
    bool hiding = false;
    bool inputOff = false;  // The running hide has switched the input off.
    int hideRequests = 0;   // Lets a waiting show notice that a hide has overtaken it.
    bool given = true;      // OpenRecord() has not yet run for the current record.
    bool isDrawn = true;
    bool inactiveWhenHidden = false, drawsLate = false, drawsSoon = false;
    std::string specificName;
    Ref<ViewCanvas> canvas;
    Ref<TransparencyGroup> group;
    Ref<ViewBase> parentView;
    std::vector<Ref<ViewBase>> childViewList;
    std::vector<Ref<ViewBase>> hidingViews;  // The views that the running hide covers.
    std::vector<Completion<Answer>> waiters;
    Answer answer;                       // The result of the running hide.
    std::optional<Completion<>> hidden;  // Completes at the end of the hide; created on demand.
    std::vector<Subscription> hiddenBy;
};

#define TRAIT_JOIN2(a, b) a##b
#define TRAIT_JOIN(a, b) TRAIT_JOIN2(a, b)
#define TRAIT(...) [[maybe_unused]] const bool TRAIT_JOIN(trait, __LINE__) = this -> __VA_ARGS__
