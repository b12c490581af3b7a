// A scroll view. The player drags its child "content", which has inertia and bounces at its ends. Optional children
// "verticalBar" and "horizontalBar" hold a Scrollbar. If there is a child "viewport", it holds the content and the
// mask.
#pragma once

#include "Engine/Scene/Arranger.h"
#include "Engine/Ui/Pointer.h"
#include "Engine/Ui/Wire.h"

// A scroll bar with a draggable child "handle".
class Scrollbar : public Component {
  public:
    struct Authored {
        bool vertical = true;
    };
    void Apply(const Authored& authored) { vertical = authored.vertical; }
    bool vertical = true;

    void Show(float position, float part);  // position is 0 to 1; part is the visible fraction of the content
    Event<float> dragged;                   // the position that the player dragged it to

    void OnCreate() override;
    void OnPointerDown(const PointerEvent& event) override { OnPointerDrag(event); }
    void OnPointerDrag(const PointerEvent& event) override;

  private:
    float shown = 1;
};

class ScrollArea : public Arranger {
  public:
    struct Authored {
        bool horizontal = false, vertical = true;
        Wire scroll;  // receives the x and y positions
    };
    void Apply(const Authored& a) { horizontal = a.horizontal, vertical = a.vertical, scroll = a.scroll; }
    ScrollArea();

    Node& viewport;
    Node& content;
    bool horizontal = false, vertical = true;
    Scrollbar *horizontalBar = nullptr, *verticalBar = nullptr;  // optional

    // The scroll position, 0 to 1. x = 0 is the left end; y = 1 is the top.
    virtual Vec2 Position() const { return {PartOn(X), 1 - PartOn(Y)}; }
    virtual void SetPosition(Vec2 position) { SetPart(X, position.x), SetPart(Y, 1 - position.y); }
    Event<Vec2> scrolled;  // raised for the player's scrolling and for code's
    Wire scroll;
    void Stop();

    void OnCreate() override;
    void OnUpdate() override;
    void OnLateUpdate() override;
    void OnDisable() override { Stop(); }  // it keeps its position
    void OnPointerDown(const PointerEvent&) override;
    void OnPointerDrag(const PointerEvent& event) override;
    void OnPointerUp(const PointerEvent&) override;
    bool Arrange() override;

  protected:
    // Each axis starts at the left or at the top; positive distances go towards its end.
    enum Axis { X, Y };
    // The empty space between each end of the content and the viewport's; negative where the content reaches beyond.
    struct Gap {
        float start, end;
    };
    Gap GapOn(int axis) const;
    float Beyond(int axis) const;  // overscroll: positive past the end, negative past the start
    void Push(int axis, float way);

    // Whether more content will be created at that end.
    virtual bool HasMore(bool /*atEnd*/) const { return false; }
    virtual float PartOn(int axis) const;   // 0 at the start, 1 at the end
    virtual float ShownOn(int axis) const;  // the visible fraction of the content
    virtual void SetPart(int axis, float part);
    virtual void OnDragBegin() {}  // called when the player starts to scroll

  private:
    bool On(int axis) const { return axis == X ? horizontal : vertical; }
    bool Scrolls(int axis) const;
    static ScrollArea* UnderWheel();
    void FollowWheel();
    void Glide(int axis, float seconds);
    void MeasureVelocity();

    bool held = false;  // the pointer is down on it
    bool dragging = false;
    bool gliding = false;  // moving by inertia or springing back
    Vec2 velocity{0, 0};   // units per second
    Vec2 pushed{0, 0};     // the distance dragged since the last frame
    std::optional<Vec2> last;
};
