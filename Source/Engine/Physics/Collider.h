// The shape by which a node is found in an area, and the triggers that notice who enters them. Nothing is ever pushed.
#pragma once

#include <string>

#include "Engine/Action.h"
#include "Engine/Geometry.h"
#include "Engine/Scene/Component.h"

using LayerMask = uint32_t;  // see Physics::Layer

namespace physics {

struct Shape {  // a circle, or a turned box
    Vec2 center{0, 0};
    float radius = 0;  // 0 for a box
    Vec2 half{0, 0};   // of a box's sides
    Vec2 right{1, 0};  // along its width, length 1

    static Shape Box(Vec2 center, Vec2 size, Vec2 right) { return {center, 0, size * 0.5f, right}; }
    Rect Bounds() const;
    bool Touches(const Shape& other) const;  // a common edge is enough
};

}  // namespace physics

class Collider : public Component {
  public:
    // search results and reports come in ascending order of it; the game gives it an id that peers share
    int64_t key = 0;

    bool trigger = false;
    // What a trigger tells, per collider of any layer, in the fixed step. When either collider is switched off, put
    // aside or destroyed, `Left` comes at once, within that call, while the other's node can still be asked.
    Action<Collider&> Entered, Stayed, Left;

    Vec2 Offset() const { return offset; }
    void SetOffset(Vec2 value) { offset = value, seen = 0; }
    const physics::Shape& Shape() const;  // as it stands in the world now
    Rect Bounds() const { return Shape().Bounds(); }
    LayerMask Layer() const;

  protected:
    virtual physics::Shape Place(const Affine& world) const = 0;
    Vec2 offset{0, 0};
    mutable uint32_t seen = 0;  // the node's version for which the shape holds, plus 1; 0: none yet

  private:
    friend class Physics;
    void OnEnable() override;
    void OnDisable() override;

    mutable physics::Shape shape;
    mutable uint32_t shapes = 0;  // how many there were
    mutable std::string layerName;
    mutable LayerMask layer = 0;
    uint32_t serial = 0;  // settles equal keys; 0 while it takes no part
};

class CircleCollider final : public Collider {
  public:
    struct Authored {
        Vec2 offset{0, 0};
        float radius = 0.5f;
        bool trigger = false;
    };
    void Apply(const Authored& authored);

    float Radius() const { return radius; }
    void SetRadius(float value) { radius = value, seen = 0; }

  private:
    physics::Shape Place(const Affine& world) const override;
    float radius = 0.5f;
};

class BoxCollider final : public Collider {
  public:
    struct Authored {
        Vec2 offset{0, 0};
        Vec2 size{1, 1};
        bool trigger = false;
    };
    void Apply(const Authored& authored);

    Vec2 Size() const { return size; }
    void SetSize(Vec2 value) { size = value, seen = 0; }

  private:
    physics::Shape Place(const Affine& world) const override;
    Vec2 size{1, 1};
};
