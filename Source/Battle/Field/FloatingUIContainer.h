// Views that float over the battlefield, at most one per unit. A view stays over its anchor while the camera moves, and
// at its last place when the unit is gone, until it is removed.
//     class NamePlates final : public FloatingUIContainer<NamePlateView> {};
//     auto& plates = Controllers::GetOrNew<NamePlates>();
//     plates.ShowView(unit.ActorId(), {.Name = "滚滚"});
//     plates.RemoveViewWithDelay(unit.ActorId(), 1.5f);
#pragma once

#include <map>
#include <optional>

#include "Battle/World.h"
#include "Framework/Ui/View.h"

class FloatingUIContainerBase : public Controllers::Controller {
  public:
    bool HasView(int actorId) const { return Find(actorId) != nullptr; }
    void HideView(int actorId);    // ShowView() shows it again.
    void RemoveView(int actorId);  // Also cancels the actor's delayed steps.

    // Delayed steps, in game seconds. A later one of the same kind for the same actor replaces the waiting one.
    void HideViewWithDelay(int actorId, float seconds);
    void RemoveViewWithDelay(int actorId, float seconds, Action<> after = {});
    void ViewActionWithDelay(int actorId, float seconds, Action<> action);

  protected:
    virtual bool CanShowView(int /*actorId*/) const { return true; }
    // Where the view of a valid unit belongs, given the place at which it was shown. Override it to follow the unit.
    virtual Vec2 GetSpawnPosition(int /*actorId*/, Vec2 shownAt) const { return shownAt; }

    ViewBase* Find(int actorId) const;
    Vec2 GetViewPosition(int actorId) const;
    void Add(int actorId, ViewBase& view) { floating[actorId].view = view; }
    void Place(int actorId, Vec2 at);

  private:
    struct Floating {
        Ref<ViewBase> view;
        Vec2 shownAt{0, 0}, last{0, 0};
    };
    enum class Step { Hide, Remove, Act };

    bool CanUpdate() const final { return true; }
    void OnLateUpdate() override;
    void OnRelease() override;
    void Wait(Step step, int actorId, float seconds, Action<> action);
    static Task<> Run(float seconds, Action<> action);

    std::map<int, Floating> floating;  // By actor id.
    std::map<std::pair<int, Step>, Task<>> waits;
};

template <class TView>
class FloatingUIContainer : public FloatingUIContainerBase {
  public:
    using Data = typename TView::Param;

    TView* GetView(int actorId) const { return static_cast<TView*>(Find(actorId)); }
    // Shows or redraws the actor's view, by default over the unit. Returns null if the actor may not have one.
    TView* ShowView(int actorId, const Data& data, std::optional<Vec2> at = {}) {
        if (!CanShowView(actorId)) return nullptr;
        Vec2 place = at.value_or(GetViewPosition(actorId));
        if (!HasView(actorId)) Add(actorId, CreateInstance());
        TView& view = *GetView(actorId);
        view.Refresh(data);
        Place(actorId, place);
        return &view;
    }

  protected:
    virtual TView& CreateInstance() { return CanvasRoot::Views().template CreateInstance<TView>(); }
};
