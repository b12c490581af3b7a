// The one pointer, a finger or the mouse. Presses go to the topmost graphic under it, then up the tree to the nearest
// component with the hook (see Component.h). The window and the tests move it through the same functions:
//     pointer.Click(button.node);      two frames later it has been clicked
#pragma once

#include <deque>
#include <vector>

#include "Engine/Draw/Graphic.h"
#include "Engine/MainLoop.h"

struct PointerEvent {
    Vec2 position{0, 0};  // in pixels from the bottom left
    Vec2 world{0, 0};     // the same, where the main camera sees it
    Vec2 start{0, 0};     // where the press began, in pixels
    Vec2 moved{0, 0};     // since the last frame, in the world
    Ref<Node> hit;        // the topmost thing under it; none over empty ground
};

class Pointer {
  public:
    Pointer();

    // ---- this frame; says the truth while the interface is locked, too
    bool WentDown() const { return downFrame == Loop().Frame(); }
    bool Held() const { return held; }
    bool WentUp() const { return upFrame == Loop().Frame(); }
    Vec2 Position() const { return now.position; }  // in pixels from the bottom left
    Vec2 World() const;
    float Wheel() const { return wheel; }  // notches of a mouse's wheel, upwards
    const PointerEvent& Last() const { return now; }

    // Every graphic under a point that catches hits, the topmost first.
    static std::vector<Graphic*> HitsAt(Vec2 point);

    // Calls one hook of a node's own components; false when none of them has it.
    static bool Send(Node& node, ComponentType::Hook hook, const PointerEvent& event);

    // The press goes on as a drag of this node: who got it is told that it is over, and nothing is clicked.
    void TakeOver(Node& node);

    // ---- what the device or a test does. It happens in the next frames: a press and its release never fall into one.
    void Press(Vec2 point) { steps.push_back({Step::Press, point}); }
    void Press(const Node& node);  // its middle, as the main camera sees it
    void Move(Vec2 point) { steps.push_back({Step::Move, point}); }
    void Release() { steps.push_back({Step::Release}); }
    void Cancel() { steps.push_back({Step::Cancel}); }  // the device has taken the finger away: no click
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

    std::deque<Step> steps;
    PointerEvent now;
    Vec2 dragged{0, 0};  // where the last drag was told
    bool held = false, dragging = false;
    uint64_t downFrame = UINT64_MAX, upFrame = UINT64_MAX;
    float wheel = 0;
    Ref<Node> pressed, clicked, dragTarget;  // who gets the release, the click, the drags
    Subscription updating;
};

// Whether widgets on this node should react: no TransparencyGroup above switches it off.
bool Interactable(const Node& node);

// A layer of the interface that can be asked by itself whether the pointer is over it. It answers for everything below
// it, but for what another raycaster below it answers for. While it is off, none of that is hit.
class Raycaster : public Component {
  public:
    std::vector<Graphic*> HitsAt(Vec2 point) const;
};

// Catches hits in its node's rectangle and shows nothing.
class ClickArea : public Graphic {
  public:
    void Draw(Painter&) override {}
};

// Makes the whole rectangle of a node hittable, unless the node has an image that decides this itself.
void CatchHits(Node& node);
