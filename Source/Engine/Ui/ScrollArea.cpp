/*
 * Moves a content node inside a masked viewport by dragging, wheel, inertia and scroll bars. The
 * movement ends in Push(), where a positive way scrolls towards the end; GapOn() measures the
 * space at both ends, and Beyond() derives the overscroll from it. A drag sets `held` and
 * `gliding` and collects its way in `pushed`. OnUpdate() turns that into velocity while held and
 * lets the content glide afterwards, and OnLateUpdate() reports the new position to the bars and
 * listeners.
 */
#include "Engine/Ui/ScrollArea.h"

REGISTER_COMPONENT(ScrollArea);
REGISTER_COMPONENT(Scrollbar);

// ---- the parts ------------------------------------------------------------------------------------------------------

namespace {

// A node without a child of this name is its own viewport.
Node& ViewportOf(Node& node) {
    Node* inner = node.Find("viewport");
    return inner ? *inner : node;
}

Node& ContentOf(Node& viewport) {
    if (Node* found = viewport.Find("content")) return *found;
    Node& made = viewport.AddChild("content");
    // Hangs from the viewport's top edge at full width, so that a growing content extends
    // downwards.
    made.SetFrame({.anchorMin = {0, 1}, .anchorMax = {1, 1}, .pivot = {0.5f, 1}});
    return made;
}

// The direction in which the content moves when it is scrolled towards its end.
constexpr float Sign(int axis) { return axis == 0 ? -1.0f : 1.0f; }
constexpr float CatchSpeed = 60;  // above this speed a tap only stops the scrolling

}  // namespace

ScrollArea::ScrollArea() : viewport(ViewportOf(node)), content(ContentOf(viewport)) {}

void ScrollArea::OnCreate() {
    viewport.GetOrAdd<Mask>();
    // Without a graphic, the space between the children would catch no press.
    if (!viewport.Get<Graphic>()) viewport.Add<ClickArea>();
    for (auto [name, bar, axis] :
         {std::tuple("horizontalBar", &horizontalBar, X), std::tuple("verticalBar", &verticalBar, Y)}) {
        Node* found = node.Find(name);
        *bar = found ? found->Get<Scrollbar>() : nullptr;
        if (!*bar) continue;
        (*bar)->dragged.Add([this, axis](float part) {  // the bar ends with this node
            // Ends a glide on both axes, then announces the scrolling through OnDragBegin(),
            // before the new position is set.
            Stop();
            OnDragBegin();
            SetPart(axis, part);
        });
    }
}

// ---- position -------------------------------------------------------------------------------------------------------

ScrollArea::Gap ScrollArea::GapOn(int axis) const {
    // A positive gap is empty space between the edges of view and content; a negative one is
    // hidden content. The start is left on X but the top on Y. A view from 0 to 100 with content
    // from -150 to 100 has a start of 0 and an end of -150 on Y.
    Rect view = viewport.LocalRect(), local = content.LocalRect();
    float low = content.Position()[axis] + local.min[axis] * content.Scale()[axis];
    float high = low + local.size[axis] * content.Scale()[axis];
    float atLow = low - view.min[axis], atHigh = view.Max()[axis] - high;
    return axis == X ? Gap{atLow, atHigh} : Gap{atHigh, atLow};
}

float ScrollArea::Beyond(int axis) const {
    // Negative past the start and positive past the end, so Push(-Beyond()) undoes it: a gap of 20
    // at the start gives -20. A gap on a side where HasMore() is true doesn't count.
    Gap gap = GapOn(axis);
    bool before = HasMore(false), after = HasMore(true);
    if (!before && !after && gap.start + gap.end >= 0) return -gap.start;  // the content fits: align it with the start
    if (gap.start > 0 && !before) return -gap.start;
    return gap.end > 0 && !after ? gap.end : 0;
}

void ScrollArea::Push(int axis, float way) {
    if (way == 0) return;
    Vec2 at = content.AnchoredPosition();
    at[axis] += Sign(axis) * way;
    content.SetAnchoredPosition(at);
}

float ScrollArea::PartOn(int axis) const {
    Gap gap = GapOn(axis);
    // Gaps of -50 and -150 hide 200 and give 0.25. Content that fits gives 0.
    float hidden = -gap.start - gap.end;
    return hidden > 0 ? std::clamp(-gap.start / hidden, 0.0f, 1.0f) : 0;
}

float ScrollArea::ShownOn(int axis) const {
    float view = viewport.Size()[axis], all = content.Size()[axis] * content.Scale()[axis];
    return all > view ? view / all : 1;
}

void ScrollArea::SetPart(int axis, float part) {
    Gap gap = GapOn(axis);
    // The way is the wanted hidden length before the view minus the present one: with gaps of -50
    // and -150, a part of 0.5 pushes by 100 - 50 = 50.
    if (gap.start + gap.end < 0) Push(axis, (-gap.start - gap.end) * part + gap.start);
    velocity[axis] = 0;
}

bool ScrollArea::Scrolls(int axis) const {
    Gap gap = GapOn(axis);
    // An overflow of up to half a unit doesn't count. An area with more content to come scrolls
    // even if the present content fits.
    return Running() && On(axis) && (gap.start + gap.end < -0.5f || HasMore(false) || HasMore(true));
}

// ---- dragging -------------------------------------------------------------------------------------------------------

void ScrollArea::Stop() {
    held = dragging = gliding = false;
    velocity = pushed = {0, 0};
}

void ScrollArea::OnPointerDown(const PointerEvent&) {
    if (!Interactable(node)) return;
    // Has to come before the velocity is cleared. Taking over drops a click that was meant for
    // another node.
    if (glm::length(velocity) > CatchSpeed) Service<Pointer>().TakeOver(node);
    held = true;
    velocity = {0, 0};
}

void ScrollArea::OnPointerDrag(const PointerEvent& event) {
    if (!Interactable(node)) return;
    if (!dragging) {
        Vec2 way = glm::abs(event.position - event.start);
        int along = way.x > way.y ? X : Y;
        // If this area can't scroll in the main direction of the drag, the nearest outer one that
        // can takes over and gets this event at once. If there is none, the drag stays here.
        for (Node* above = Scrolls(along) ? nullptr : node.Parent(); above; above = above->Parent()) {
            auto* outer = above->Get<ScrollArea>();
            if (!outer || !outer->Scrolls(along)) continue;
            Service<Pointer>().TakeOver(*above);
            outer->OnPointerDrag(event);
            return;
        }
        // Sets `held` as well, because a drag can arrive without a press here when a child took
        // the press.
        held = dragging = gliding = true;
        OnDragBegin();
    }
    Vec2 moved = viewport.World().Inverse().ApplyVector(event.moved);
    for (int axis : {X, Y}) {
        if (!Scrolls(axis)) continue;
        float way = moved[axis] * Sign(axis), beyond = Beyond(axis);
        // Equal signs mean that the drag leads further out. In a view of 400, an overscroll of 100
        // leaves 0.55 * 0.75 * 0.75 = 0.31 of the way.
        if (beyond * way > 0) {  // resistance grows with the overscroll
            float left = 1 - std::min(std::abs(beyond) / std::max(1.0f, viewport.Size()[axis]), 1.0f);
            way *= 0.55f * left * left;
        }
        Push(axis, way);
        pushed[axis] += way;
    }
}

void ScrollArea::OnPointerUp(const PointerEvent&) {
    // Movement in the frame of the release hasn't been measured by OnUpdate() yet. Without any,
    // the velocity stays as it is instead of being averaged with 0.
    if (pushed != Vec2(0, 0)) MeasureVelocity();
    held = dragging = false;
}

void ScrollArea::MeasureVelocity() {  // measures the drag velocity, smoothed over a few frames
    Vec2 now = std::exchange(pushed, Vec2(0)) / std::max(0.001f, static_cast<float>(Loop().RealDelta().value));
    // The first measurement counts in full; after that, 600 followed by 200 gives 400. A resting
    // finger halves the velocity in each frame.
    velocity = velocity == Vec2(0) ? now : Lerp(velocity, now, 0.5f);
}

// ---- the wheel ------------------------------------------------------------------------------------------------------

// The nearest area that scrolls up and down, or else sideways.
ScrollArea* ScrollArea::UnderWheel() {
    for (int axis : {Y, X}) {
        for (Node* above = Service<Pointer>().Last().hit.Get(); above; above = above->Parent()) {
            auto* area = above->Get<ScrollArea>();
            if (area && area->Scrolls(axis)) return area;
        }
    }
    return nullptr;
}

// It leaves no velocity: the next press is a click, not one that only stops the list.
void ScrollArea::FollowWheel() {
    constexpr float Notch = 200;
    auto& pointer = Service<Pointer>();
    pointer.TakeWheel(node);
    Stop();
    OnDragBegin();
    // Wheel up is positive but leads towards the start, hence the minus: half a notch moves back
    // by 100.
    Push(Scrolls(Y) ? Y : X, -pointer.Wheel() * Notch);
}

// ---- inertia --------------------------------------------------------------------------------------------------------

void ScrollArea::OnUpdate() {
    auto& pointer = Service<Pointer>();
    auto isBelow = [&] { return pointer.Last().hit && pointer.Last().hit->IsBelow(node); };
    // A press on a child with its own hooks doesn't reach OnPointerDown(), so a fast glide is
    // caught here. The child gets its release but no click.
    if (gliding && !held && pointer.WentDown() && glm::length(velocity) > CatchSpeed && isBelow()) {
        held = true;
        velocity = {0, 0};
        pointer.TakeOver(node);
    }
    if (pointer.Wheel() != 0 && UnderWheel() == this && Interactable(node)) FollowWheel();
    if (held) return MeasureVelocity();
    if (!gliding) return;
    // Glide() sets this again if its axis is still moving, so the glide ends once both axes rest.
    gliding = false;
    for (int axis : {X, Y}) {
        // A long frame counts as 0.1 s at most, so that the content doesn't leap after a pause.
        if (On(axis)) Glide(axis, static_cast<float>(std::min(Loop().RealDelta().value, 0.1)));
    }
}

void ScrollArea::Glide(int axis, float seconds) {
    constexpr float slowing = 2;  // exponential decay per second
    constexpr float spring = 14;
    float& speed = velocity[axis];
    float beyond = Beyond(axis);
    // A critically damped spring, solved exactly, so that it doesn't overshoot from rest at any
    // frame rate. An overscroll of 100 at speed 0 shrinks to 84.4 within 0.05 s.
    if (std::abs(beyond) > 0.5f) {
        float decay = std::exp(-spring * seconds), pull = speed + spring * beyond;
        float next = (beyond + pull * seconds) * decay;
        speed = (speed - pull * spring * seconds) * decay;
        Push(axis, next - beyond);
    } else {
        // The exact way under exponential decay: a speed of 1000 covers no more than 500 in total.
        Push(axis, speed * (1 - std::exp(-slowing * seconds)) / slowing);
        speed *= std::exp(-slowing * seconds);
        if (std::abs(speed) < 10) speed = 0;
    }
    // Uses the same half unit as the spring above; with a smaller limit, a rest that the spring
    // ignores would keep the glide alive.
    gliding |= speed != 0 || std::abs(Beyond(axis)) > 0.5f;
}

bool ScrollArea::Arrange() {
    // A finger may hold the content past its end, and a glide brings it back by itself; a
    // correction here would make it jump.
    if (held || gliding) return false;
    for (int axis : {X, Y}) {
        if (On(axis)) Push(axis, -Beyond(axis));  // its content has changed
    }
    return false;
}

void ScrollArea::OnLateUpdate() {
    if (horizontalBar) horizontalBar->Show(PartOn(X), ShownOn(X));
    if (verticalBar) verticalBar->Show(PartOn(Y), ShownOn(Y));
    Vec2 now = Position();
    // The first call only notes the position, so listeners hear of changes, not of the initial
    // place.
    if (!last) last = now;
    if (glm::distance(now, *last) < 1e-5f) return;
    last = now;
    // The script call may destroy this area, so `scrolled` is touched only if it still exists.
    Ref<ScrollArea> self = this;
    scroll.Call(node, fmt::format("{}, {}", now.x, now.y));
    if (self) scrolled(now);
}

// ---- the scroll bar -------------------------------------------------------------------------------------------------

void Scrollbar::OnCreate() {
    if (!node.Get<Graphic>()) node.Add<ClickArea>();
}

void Scrollbar::Show(float position, float part) {
    node.SetActive(part < 1);  // hidden if there is nothing to scroll
    Node* handle = node.Find("handle");
    if (!handle) return;
    // The handle keeps at least 5% of the bar. Position 0.25 with a part of 0.2 puts a vertical
    // handle from 0.6 to 0.8, since position 0 is at the top. OnPointerDrag() needs the same value
    // for the way back.
    shown = std::clamp(part, 0.05f, 1.0f);
    Node::Frame frame = handle->GetFrame();
    float low = (1 - shown) * (vertical ? 1 - position : position);
    frame.anchorMin[vertical] = low;
    frame.anchorMax[vertical] = low + shown;
    const Node::Frame& now = handle->GetFrame();
    if (frame.anchorMin != now.anchorMin || frame.anchorMax != now.anchorMax) handle->SetFrame(frame);
}

void Scrollbar::OnPointerDrag(const PointerEvent& event) {  // centres the handle on the pointer
    // A handle that fills the bar would lead to a division by 0 below.
    if (shown >= 1 || !Interactable(node)) return;
    Vec2 part = (node.ToLocal(event.world) - node.LocalRect().min) / glm::max(node.Size(), Vec2(1));
    // The reverse of Show(): a pointer at 0.7 with a handle of 0.2 gives 0.6 / 0.8 = 0.75, which
    // is position 0.25 on a vertical bar.
    float along = (part[vertical] - shown / 2) / (1 - shown);
    dragged(std::clamp(vertical ? 1 - along : along, 0.0f, 1.0f));
}
