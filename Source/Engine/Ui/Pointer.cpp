/*
 * Turns queued input steps into press, drag, release and click hooks on scene nodes. Update() runs
 * in the early phase of a frame, takes the steps in order, then sends a drag for the movement that
 * is left and spreads the wheel's turn. GoDown() picks separate receivers for press, click and
 * drags by walking up from the topmost hit, GoUp() releases and clicks them, and TakeOver()
 * replaces them in mid-press. Hit testing walks the visible graphics from front to back, and
 * raycasters filter its result.
 */
#include "Engine/Ui/Pointer.h"

#include "Engine/Draw/Camera.h"
#include "Engine/Draw/Screen.h"
#include "Engine/Draw/Visible.h"
#include "Engine/Log.h"
#include "Engine/Scene/Stage.h"
#include "Engine/Ui/Label.h"
#include "Engine/Ui/LastTap.h"

REGISTER_COMPONENT(Raycaster);
REGISTER_COMPONENT(ClickArea);

// ---- hit testing ----------------------------------------------------------------------------------------------------

std::vector<Graphic*> Pointer::HitsAt(Vec2 point, bool transparentToo) {
    // Cameras and their graphics are both walked backwards, so that the topmost graphic comes
    // first in the result.
    std::vector<Camera*> cameras = Camera::All();
    std::ranges::reverse(cameras);
    // Points count y from the bottom, while clips and ToPixels() count it from the top.
    Vec2 pixel{point.x, static_cast<float>(Service<Screen>().Height()) - point.y};

    std::vector<Graphic*> hits;
    for (const Camera* camera : cameras) {
        std::vector<Visible> visible = FindVisible(*camera, transparentToo);
        Affine toPixels = camera->ToPixels();
        for (auto it = visible.rbegin(); it != visible.rend(); ++it) {
            Graphic& graphic = *it->graphic;
            if (!graphic.catchesHits || !it->catchesHits || (it->clip && !it->clip->Contains(pixel))) continue;
            Affine place = toPixels * graphic.node.World();
            // A flattened node has no inverse, so this test has to come before Inverse().
            if (place.xx * place.yy == place.xy * place.yx) continue;  // scale 0
            if (!graphic.Bounds().Contains(place.Inverse().Apply(pixel))) continue;
            if (std::ranges::find(hits, &graphic) != hits.end()) continue;  // two cameras see it
            // Only the nearest raycaster counts: a disabled one hides its graphics even if another
            // further up is running. Without any, the graphic can be hit.
            const auto* raycaster = graphic.node.GetAbove<Raycaster>();
            if (!raycaster || raycaster->Running()) hits.push_back(&graphic);
        }
    }
    return hits;
}

std::vector<Graphic*> Raycaster::HitsAt(Vec2 point) const {
    std::vector<Graphic*> hits = Pointer::HitsAt(point);
    // A graphic below a nested raycaster has that one as its nearest, so it drops out here.
    std::erase_if(hits, [&](const Graphic* graphic) { return graphic->node.GetAbove<Raycaster>() != this; });
    return hits;
}

void CatchHits(Node& node) {
    if (auto* label = node.Get<Label>()) label->catchesHits = true;
    if (!node.Get<Graphic>()) node.Add<ClickArea>();
}

// One running group that forbids interaction is enough; a group further down can't allow it again.
bool Interactable(const Node& node) {
    for (const Node* above = &node; above; above = above->Parent()) {
        const auto* group = above->Get<TransparencyGroup>();
        if (group && group->Running() && !group->interactable) return false;
    }
    return true;
}

// ---- dispatch -------------------------------------------------------------------------------------------------------

namespace {

bool Has(const Component& component, uint32_t hooks) { return component.Running() && (component.Type().hooks & hooks); }

// Starts at the node itself and gives null once the root is passed. A null node gives null, so
// callers can hand in an empty hit.
Node* Nearest(Node* node, uint32_t hooks) {
    auto takes = [&](const auto& component) { return Has(*component, hooks); };
    while (node && std::ranges::none_of(node->Components(), takes)) node = node->Parent();
    return node;
}

Node* HitAt(Vec2 point) {
    auto hits = Pointer::HitsAt(point);
    return hits.empty() ? nullptr : &hits.front()->node;
}

}  // namespace

Node* Pointer::Clickable(Node* node) { return Nearest(node, ComponentType::PointerClick); }

bool Pointer::Send(Node& node, ComponentType::Hook hook, const PointerEvent& event) {
    std::vector<Ref<Component>> takers;  // a copy, because hooks may change the node
    for (const auto& component : node.Components()) {
        if (Has(*component, hook)) takers.emplace_back(*component);
    }
    // An earlier hook may have destroyed or disabled a later taker, so each is checked again. The
    // result still counts the skipped ones.
    for (const Ref<Component>& taker : takers) {
        if (!taker || !taker->Running()) continue;
        Log::Guard(taker->Type().name, [&] {
            if (hook == ComponentType::PointerDown)
                taker->OnPointerDown(event);
            else if (hook == ComponentType::PointerUp)
                taker->OnPointerUp(event);
            else if (hook == ComponentType::PointerClick)
                taker->OnPointerClick(event);
            else
                taker->OnPointerDrag(event);
        });
    }
    return !takers.empty();
}

// ---- the press ------------------------------------------------------------------------------------------------------

Pointer::Pointer() { updating = Loop().On(Phase::Early, Action<>(this, &Pointer::Update)); }

static Vec2 ToWorld(Vec2 point) {
    // Without a main camera, pixels pass for world units.
    const Camera* camera = Service<Stage>().MainCamera.Get();
    return camera ? camera->ToWorld(point) : point;
}

Vec2 Pointer::World() const { return ToWorld(now.position); }

float Pointer::Travel() const { return glm::distance(now.start, now.position) / Service<Screen>().Unit(); }

void Pointer::Press(const Node& node) {
    const Camera* camera = Service<Stage>().MainCamera.Get();
    Press(camera ? camera->ToScreen(node.WorldCenter()) : node.WorldCenter());
}

// A click queued in one go takes two frames: the press sets downFrame, so the release stays in the
// queue until the next frame. Moves behind a waiting step wait too, which keeps the order.
void Pointer::Update() {
    now.moved = {0, 0};
    float turned = 0;
    while (!steps.empty()) {
        Step step = steps.front();
        bool changes = step.kind != Step::Move && step.kind != Step::Turn;
        // one press or release per frame, so that polling code sees each
        if (changes && (WentDown() || WentUp())) break;
        steps.pop_front();
        switch (step.kind) {
            case Step::Press: Place(step.point), GoDown(); break;
            case Step::Move: Place(step.point); break;
            case Step::Turn: turned += step.point.y; break;
            case Step::Release: GoUp(true); break;
            case Step::Cancel: GoUp(false); break;
        }
    }
    Drag();
    Scroll(turned);
}

void Pointer::Scroll(float notches) {
    constexpr float Quickness = 10;  // The exponential decay of the rest, per second.
    if (held) notches = wheelLeft = 0;
    // The target is looked up only when a new turn arrives. While the rest runs out, a node given
    // to TakeWheel() stays the target.
    if (notches != 0) now.hit = HitAt(now.position);
    wheelLeft += notches;
    // With 3 notches and a frame of 0.016 s, part is 0.148, so 0.44 go out now and 2.56 remain. A
    // rest below 0.01 goes out at once, so that it ends at exactly 0.
    const float part = 1 - std::exp(-Quickness * static_cast<float>(Loop().RealDelta().value));
    wheel = std::abs(wheelLeft) < 0.01f ? wheelLeft : wheelLeft * part;
    wheelLeft -= wheel;
}

void Pointer::Place(Vec2 point) {
    now.position = point;
    now.world = World();
}

void Pointer::GoDown() {
    // A second press without a release ends the first one without a click.
    if (held) GoUp(false);
    held = true;
    downFrame = Loop().Frame();
    now.start = dragged = now.position;
    now.hit = HitAt(now.position);
    pressed = Nearest(now.hit.Get(), ComponentType::PointerDown | ComponentType::PointerUp);
    clicked = Clickable(now.hit.Get());
    // If LastTap refuses the press, only the click is lost; the release and the drags keep their
    // receivers.
    if (!Service<LastTap>().Press(now.start, clicked)) clicked = nullptr;
    dragTarget = Nearest(now.hit.Get(), ComponentType::PointerDrag);
    // A copy, because the hook may call TakeOver(), which can empty `pressed`.
    if (Ref<Node> target = pressed) Send(*target, ComponentType::PointerDown, now);
}

void Pointer::GoUp(bool click) {
    if (!held) return;
    // The last movement goes out before the release, while `held` is still true, because Drag()
    // does nothing without it.
    Drag();
    held = false;
    upFrame = Loop().Frame();
    Ref<Node> target = std::exchange(clicked, nullptr), dragger = std::exchange(dragTarget, nullptr);
    // The dragged node gets a release of its own only after a real drag, and not if it is also the
    // pressed node, which would then get two.
    if (!std::exchange(dragging, false) || dragger == pressed) dragger = nullptr;
    if (Ref<Node> releasing = std::exchange(pressed, nullptr)) Send(*releasing, ComponentType::PointerUp, now);
    if (dragger) Send(*dragger, ComponentType::PointerUp, now);
    // Movement or the hooks may have changed what lies under the pointer. A click needs the same
    // clickable node at the press and at the release.
    now.hit = HitAt(now.position);
    if (!click || !target || target != Clickable(now.hit.Get()) || !Interactable(*target)) return;
    Service<LastTap>().Click(target);
    Send(*target, ComponentType::PointerClick, now);
}

void Pointer::Drag() {
    if (!held || !dragTarget || now.position == dragged) return;
    constexpr float Slip = 23;  // In units of layouts. A finger is never quite still.
    const float slip = Slip * Service<Screen>().Unit();
    // With a unit of 2, slip is 46 pixels. A move from x = 100 to 150 sets `dragged` to 146, so
    // the first drag covers 4 pixels.
    if (!dragging) {
        Vec2 way = now.position - now.start;
        if (glm::length(way) < slip) return;
        dragged = now.start + glm::normalize(way) * slip;  // so that the dragged object doesn't jump
        TakeOver(*dragTarget);
    }
    now.moved = ToWorld(now.position) - ToWorld(std::exchange(dragged, now.position));
    if (Ref<Node> target = dragTarget) Send(*target, ComponentType::PointerDrag, now);
}

// Has an effect only during a press. If the node is already the pressed one, it keeps that role
// and gets its release in GoUp(). Otherwise `pressed` is emptied before the release is sent, so
// that GoUp() doesn't release the old receiver again.
void Pointer::TakeOver(Node& node) {
    if (!held) return;
    dragging = true;
    dragTarget = node;
    if (clicked != &node) clicked = nullptr;
    if (pressed == &node) return;
    if (Ref<Node> before = std::exchange(pressed, nullptr)) Send(*before, ComponentType::PointerUp, now);
}
