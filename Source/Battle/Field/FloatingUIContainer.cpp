/*
 * Keeps one entry per actor with its view and its last place, and one waiting task per actor and
 * kind of step. Place() sets where a view starts, and OnLateUpdate() then moves it to what
 * GetViewPosition() answers. Delayed steps go through Wait(), which replaces a waiting task of the
 * same kind; RemoveView() cancels the actor's tasks before it releases the view.
 */
#include "Battle/Field/FloatingUIContainer.h"

#include "Battle/Field/UnitBase.h"

ViewBase* FloatingUIContainerBase::Find(int actorId) const {
    auto found = floating.find(actorId);
    return found == floating.end() ? nullptr : found->second.view.Get();
}

// ---- the place ------------------------------------------------------------------------------------------------------

Vec2 FloatingUIContainerBase::GetViewPosition(int actorId) const {
    const UnitBase* unit = Controllers::GetOrNew<ActorContainer>().GetUnit(actorId);
    auto known = floating.find(actorId);
    // A unit that is gone leaves its view at the last place, or gives (0, 0) if it had none.
    // ShowView() asks before it adds a new view, so a first view starts at the unit's position.
    if (!IsValid(unit)) return known == floating.end() ? Vec2(0, 0) : known->second.last;
    return known == floating.end() ? unit->Position() : GetSpawnPosition(actorId, known->second.shownAt);
}

void FloatingUIContainerBase::Place(int actorId, Vec2 at) {
    Floating& each = floating[actorId];
    each.view->node.SetWorldPosition(at);
    each.shownAt = each.last = at;
}

// The canvas moves with the camera. A view eases after small movements, so that it doesn't tremble.
void FloatingUIContainerBase::OnLateUpdate() {
    constexpr float EasedWithin = 10, Pace = 50;  // In canvas units, and per game second.
    // At 0.01 seconds, passed is 0.5 and the view covers sin(Pi / 4), about 71% of the way. From
    // 0.02 seconds on it arrives in one step.
    float passed = std::min(static_cast<float>(Loop().GameDelta().value) * Pace, 1.0f);
    float part = std::sin(passed * Pi / 2);
    for (auto& [actorId, each] : floating) {
        if (!each.view) continue;
        Node& node = each.view->node;
        // Read before the world position is set, so that both ends of the easing are positions
        // within the parent. A move of more than EasedWithin stays where SetWorldPosition() put
        // it.
        Vec2 before = node.Position();
        each.last = GetViewPosition(actorId);
        node.SetWorldPosition(each.last);
        Vec2 target = node.Position();
        if (glm::distance(before, target) <= EasedWithin) node.SetPosition(Lerp(before, target, part));
    }
}

// ---- hiding and removing --------------------------------------------------------------------------------------------

void FloatingUIContainerBase::HideView(int actorId) {
    if (ViewBase* view = Find(actorId)) view->SetActive(false);
}

void FloatingUIContainerBase::RemoveView(int actorId) {
    for (Step step : {Step::Hide, Step::Remove, Step::Act}) {
        if (auto waiting = waits.extract({actorId, step})) waiting.mapped().Cancel();
    }
    if (auto removed = floating.extract(actorId); removed && removed.mapped().view) {
        ViewBase& view = *removed.mapped().view;
        view.Views().Release(view);
    }
}

void FloatingUIContainerBase::OnRelease() {
    while (!floating.empty()) RemoveView(floating.begin()->first);
    // Steps can also wait for actors without a view, which the loop above doesn't reach.
    for (const auto& [key, waiting] : std::exchange(waits, {})) waiting.Cancel();
}

void FloatingUIContainerBase::HideViewWithDelay(int actorId, float seconds) {
    Wait(Step::Hide, actorId, seconds, {this, &FloatingUIContainerBase::HideView, actorId});
}

void FloatingUIContainerBase::RemoveViewWithDelay(int actorId, float seconds, Action<> after) {
    Wait(Step::Remove, actorId, seconds, [=, this] {
        RemoveView(actorId);
        after();
    });
}

void FloatingUIContainerBase::ViewActionWithDelay(int actorId, float seconds, Action<> action) {
    Wait(Step::Act, actorId, seconds, std::move(action));
}

void FloatingUIContainerBase::Wait(Step step, int actorId, float seconds, Action<> action) {
    if (auto waiting = waits.extract({actorId, step})) waiting.mapped().Cancel();
    Task<> task = Run(seconds, std::move(action));
    // A task that has already finished has nothing left to cancel, so it isn't kept.
    if (!task.Finished()) waits[{actorId, step}] = std::move(task);
}

Task<> FloatingUIContainerBase::Run(float seconds, Action<> action) {
    co_await Delay(GameSeconds(seconds));
    action();
}
