// A window onto something larger. The player pushes its child "content" about; it glides on, and bounces at its ends.
// Children "verticalBar" and "horizontalBar" with a Scrollbar show how far it is. If there is a child "viewport", the
// content and the mask are there.
#pragma once

#include "Engine/Scene/Arranger.h"
#include "Engine/Ui/Pointer.h"
#include "Engine/Ui/Wire.h"

// Shows which part of something is in view, by its child "handle". The player can drag it.
class Scrollbar : public Component {
  public:
    struct Authored {
        bool vertical = true;
    };
    void Apply(const Authored& authored) { vertical = authored.vertical; }
    bool vertical = true;

    void Show(float position, float part);  // 0 at the start, 1 at the end; and how much of all is in view
    Event<float> dragged;                   // the position that the player wants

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
        Wire scroll;  // gets both positions
    };
    void Apply(const Authored& a) { horizontal = a.horizontal, vertical = a.vertical, scroll = a.scroll; }
    ScrollArea();

    Node& viewport;
    Node& content;
    bool horizontal = false, vertical = true;
    Scrollbar *horizontalBar = nullptr, *verticalBar = nullptr;  // may be none

    // How far it is scrolled, 0 to 1. x: 0 is the left end; y: 1 is the top.
    virtual Vec2 Position() const { return {PartOn(X), 1 - PartOn(Y)}; }
    virtual void SetPosition(Vec2 position) { SetPart(X, position.x), SetPart(Y, 1 - position.y); }
    Event<Vec2> scrolled;  // whoever scrolls it
    Wire scroll;
    void Stop();

    void OnCreate() override;
    void OnUpdate() override;
    void OnLateUpdate() override;
    void OnDisable() override { Stop(); }  // it keeps its place, and can't be scrolled
    void OnPointerDown(const PointerEvent&) override;
    void OnPointerDrag(const PointerEvent& event) override;
    void OnPointerUp(const PointerEvent&) override;
    bool Arrange() override;

  protected:
    // Ways and ends: an axis starts at the left or at the top. A positive way goes towards its end.
    enum Axis { X, Y };
    // empty room between an end of the content and that of the viewport; else negative
    struct Gap {
        float start, end;
    };
    Gap GapOn(int axis) const;
    float Beyond(int axis) const;  // how far it is scrolled over its end; negative over its start
    void Push(int axis, float way);

    // whether content will appear when it is scrolled there
    virtual bool HasMore(bool /*atEnd*/) const { return false; }
    virtual float PartOn(int axis) const;   // 0 at its start, 1 at its end
    virtual float ShownOn(int axis) const;  // how much of all is in view
    virtual void SetPart(int axis, float part);
    virtual void Taken() {}  // the player has begun to scroll

  private:
    bool On(int axis) const { return axis == X ? horizontal : vertical; }
    bool Scrolls(int axis) const;
    void Glide(int axis, float seconds);
    void Feel();

    bool held = false;  // by a finger
    bool dragging = false;
    bool gliding = false;  // it moves by itself, or will
    Vec2 velocity{0, 0};   // ways a second
    Vec2 pushed{0, 0};     // by the finger since the last frame
    std::optional<Vec2> last;
};
