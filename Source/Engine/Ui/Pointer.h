// Pointer input from one finger or the mouse. A press hits the topmost graphic under it and bubbles up to the nearest
// component with the hook (see Component.h). The window and tests feed it through the same functions:
//     pointer.Click(button.node);      two frames later it has been clicked
#pragma once

#include <deque>
#include <vector>

#include "Engine/Draw/Graphic.h"
#include "Engine/MainLoop.h"

struct PointerEvent {
    Vec2 position{0, 0};  // in pixels from the bottom left
    Vec2 world{0, 0};     // the same point in the world, through the main camera
    Vec2 start{0, 0};     // where the press began, in pixels
    Vec2 moved{0, 0};     // since the last frame, in world units
    Ref<Node> hit;        // the topmost node under the pointer, if any
};

class Pointer {
  public:
    Pointer();

    // ---- raw state in this frame, also while the UI is blocked
    bool WentDown() const { return downFrame == Loop().Frame(); }
    bool Held() const { return held; }
    bool WentUp() const { return upFrame == Loop().Frame(); }
    Vec2 Position() const { return now.position; }  // in pixels from the bottom left
    Vec2 World() const;
    float Travel() const;  // How far it has moved since the last press, in units of layouts.
    // How far the mouse wheel scrolls in this frame, in notches; positive is up. Each turn is spread over a few frames,
    // until the next press. It scrolls what `Last().hit` belongs to.
    float Wheel() const { return wheel; }
    const PointerEvent& Last() const { return now; }

    // All graphics that catch hits at this point, topmost first.
    static std::vector<Graphic*> HitsAt(Vec2 point, bool transparentToo = true);

    // The nearest node that takes clicks, from this one up. Null if there is none.
    static Node* Clickable(Node* node);

    // Calls a hook on a node's own components. Returns false if none of them has it.
    static bool Send(Node& node, ComponentType::Hook hook, const PointerEvent& event);

    // Turns the current press into a drag of this node. The previous receiver gets a release, and there is no click.
    void TakeOver(Node& node);
    // Sends the rest of the wheel's turn to this node, because a list may remove the row that was hit.
    void TakeWheel(Node& node) { now.hit = node; }

    // ---- input from the device or a test; it takes effect in the next frames, a press and its release never in one
    void Press(Vec2 point) { steps.push_back({Step::Press, point}); }
    void Press(const Node& node);  // at the node's centre
    void Move(Vec2 point) { steps.push_back({Step::Move, point}); }
    void Release() { steps.push_back({Step::Release}); }
    void Cancel() { steps.push_back({Step::Cancel}); }  // the system cancelled the touch: no click
    void Turn(float notches) { steps.push_back({Step::Turn, {0, notches}}); }
    void Click(const Node& node) { Press(node), Release(); }

  private:
    struct Step {
        enum Kind : uint8_t { Press, Move, Release, Cancel, Turn } kind;
        Vec2 point{0, 0};
    };
    void Update();
    void Place(Vec2 point);
    void GoDown();
    void GoUp(bool click);
    void Drag();
    void Scroll(float notches);

    std::deque<Step> steps;
    PointerEvent now;
    Vec2 dragged{0, 0};  // the position of the last drag event
    bool held = false, dragging = false;
    uint64_t downFrame = UINT64_MAX, upFrame = UINT64_MAX;
    float wheel = 0, wheelLeft = 0;          // the notches of this frame, and of the next ones
    Ref<Node> pressed, clicked, dragTarget;  // the receivers of the release, the click and the drags
    Subscription updating;
};

// False if a TransparencyGroup on this node or above it disables interaction.
bool Interactable(const Node& node);

// A UI layer that can be hit-tested on its own. It covers its subtree, except what belongs to a nested raycaster. While
// it is disabled, none of that is hit.
class Raycaster : public Component {
  public:
    std::vector<Graphic*> HitsAt(Vec2 point) const;
};

// An invisible graphic that catches hits in its node's rectangle.
class ClickArea : public Graphic {
  public:
    ClickArea() { color.a = 0; }
    void Draw(Painter&) override {}
};

// Makes the whole rectangle of a node hittable, unless the node has an image that decides this itself.
void CatchHits(Node& node);
