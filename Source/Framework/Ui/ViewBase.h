// The life of every screen and of everything on it that draws itself from a record: pages, popups, views, cells. It is
// plain code; View.h adds the types of the record and of the answer, and is what screens are written on
// (docs/screens.md).
//     made -> loaded (OnLoad) -> shown (the hooks below, in that order) -> hidden -> shown again ... -> released
#pragma once

#include "Engine/Draw/Graphic.h"
#include "Engine/Scope.h"
#include "Framework/EventManager.h"
#include "Framework/Ui/Bindings.h"

class ViewCanvas;
class ViewFactory;

using Answer = std::shared_ptr<void>;  // what a screen was closed with; none: the default of its type

class ViewBase : public Component, public Bindings {
  public:
    bool IsLoaded() const { return loaded; }
    bool IsShow() const { return shown; }       // from the start of its showing to the end of its hide animation
    bool IsRunning() const { return running; }  // from the end of its show animation to the end of its hide animation
    const std::string& Name() const { return specificName; }

    // ---- the full sequence, with hooks, animation and sound
    void Show() { ShowAsnyc().Detach(); }
    void Hide() { HideAsnyc().Detach(); }
    Task<> ShowAsnyc(std::function<Task<>()> preload = {});  // of a shown one: draws it and plays its animation again
    Task<> HideAsnyc(Answer answer = {});                    // while it hides already: nothing, the first answer stands
    Task<Answer> ShowUntilHidden();                          // the answer comes however it is hidden
    Task<> UntilHidden();                                    // while its hide animation plays; else done at once
    Action<> ShowAction, HideAction;                         // called at the end of each, until it is released

    // ---- drawing
    void Refresh();      // the stored record, and shows it: how a screen shows what is on it. No hooks but OnLoad
    void Redraw();       // the stored record, if it can be seen
    void RefreshOnly();  // the stored record, whether it can be seen or not
    template <std::same_as<bool> Bool>
    void Show(Bool on) {
        on ? Refresh() : PutAway();
    }  // as of any widget: while it is off it takes no place either

    void SetActive(bool on);           // whether it counts as shown; it is seen then, too
    virtual void SetVisible(bool on);  // whether it is seen: a covered page stays shown

    // ---- hooks
    virtual void OnLoad() {}
    virtual void OnUnmanagedShow() {}  // popups and pages join their list
    virtual void OnBeforeShow() {}
    virtual void OnShow() {}  // it is visible; then it is drawn, and its animation plays
    virtual void OnAfterShow() {}
    virtual void OnUnmanagedHide() {}
    virtual void OnBeforeHide() {}
    virtual void OnHide() {}  // then its hide animation plays
    virtual void OnAfterHide() {}
    virtual void Release() {}  // the end: it goes back to a pool, or is gone
    virtual Task<> ShowAnimation() { co_return; }
    virtual Task<> ShowSpecialAnimation() { co_return; }
    virtual Task<> HideAnimation() { co_return; }
    virtual void ShowSound();
    virtual void HideSound() {}

    // ---- the tree of views: when one is loaded, it joins the nearest view above it
    ViewBase* ParentView() const { return parentView.Get(); }
    std::vector<Ref<ViewBase>> GetAllChildView();  // itself, then each child with all of its own
    void SetParent(ViewBase& parent);

    // ---- the factories of the canvas that it was opened on, else those of the scene
    ViewFactory& Views() const;
    ViewFactory& Popups() const;
    ViewFactory& Pages() const;

    Scope& Showing() { return showing; }  // for widgets that stop with it

    // ---- for its factory
    // whose factory made it; null of what merely stands on a screen
    ViewCanvas* OwnCanvas() const { return canvas.Get(); }
    void Regist(ViewCanvas& canvas, std::string_view specificName);
    void Load();
    void OnRelease();  // a showing ends at once
    virtual void* RecordData() = 0;
    virtual const TypeInfo& RecordType() const = 0;
    void RecordGiven() { given = true; }

    using Authored = Json;
    void Apply(const Json& values) { SetValues(values); }
    void OnCreate() final { FinishBinding(); }  // use the constructor: all widgets are there
    void OnDestroy() final { OnRelease(); }     // use Release()

  protected:
    // what ends with it, and what ends with its showing: tasks, subscriptions, tweens (.During(showing))
    Scope life, showing;

    VALUE(std::string, playSoundClipName);
    VALUE(float, playSoundVolume, 1);

    // Traits, said among the members: TRAIT(ActiveWhileVisible());
    bool ActiveWhileVisible() { return inactiveWhenHidden = true; }  // its node, too
    bool RefreshOncePerFrame() { return drawsLate = true; }  // in the late update, however often it is asked for
    template <class... A>
    bool HiddenBy(Signal<A...> signal) {
        hiddenBy.push_back(EventManager::Of(signal).Subscribe([self = Ref<ViewBase>(this)](const A&...) {
            if (self) self->Hide();
        }));
        return true;
    }

    ViewCanvas* Host() const;  // that, else the scene's; null when there is none
    virtual void DrawRecord() = 0;
    virtual void OpenRecord() = 0;
    virtual bool OpensBySequence() const { return false; }  // also when it is only told to refresh

  private:
    friend struct LateDrawing;
    void PutAway();
    void Draw();
    void DrawNow();
    void BeginHiding();
    void EndHiding();
    void EndShowing();
    Task<> ShowFor(Completion<Answer> waiter);

    bool loaded = false, shown = false, running = false;
    bool hiding = false;
    bool given = true;  // a record that OpenRecord has not seen
    bool inactiveWhenHidden = false, drawsLate = false, drawsSoon = false;
    std::string specificName;
    Ref<ViewCanvas> canvas;
    Ref<TransparencyGroup> group;
    Ref<ViewBase> parentView;
    std::vector<Ref<ViewBase>> childViewList;
    std::vector<Ref<ViewBase>> hidingViews;  // that hide with it
    std::vector<Completion<Answer>> waiters;
    Answer answer;                       // of the showing that ends
    std::optional<Completion<>> hidden;  // when it has ended, if somebody waits for that
    std::vector<Subscription> hiddenBy;
};

#define TRAIT_JOIN2(a, b) a##b
#define TRAIT_JOIN(a, b) TRAIT_JOIN2(a, b)
#define TRAIT(...) [[maybe_unused]] const bool TRAIT_JOIN(trait, __LINE__) = this -> __VA_ARGS__
