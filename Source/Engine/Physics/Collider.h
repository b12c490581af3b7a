// Colliders for overlap queries, and triggers that report what enters them. There is no collision response.
#pragma once

#include <string>

#include "Engine/Action.h"
#include "Engine/Geometry.h"
#include "Engine/Scene/Component.h"

using LayerMask = uint32_t;  // see Physics::Layer

namespace physics {

struct Shape {  // a circle or a rotated box
    Vec2 center{0, 0};
    float radius = 0;  // 0 for a box
    Vec2 half{0, 0};   // a box's half extents
    Vec2 right{1, 0};  // the unit vector along a box's width

    static Shape Box(Vec2 center, Vec2 size, Vec2 right) { return {center, 0, size * 0.5f, right}; }
    Rect Bounds() const;
    bool Touches(const Shape& other) const;  // touching edges count
};

}  // namespace physics

class Collider : public Component {
  public:
    // Query results and trigger callbacks are sorted by this key. The game sets it to an id that both peers share.
    int64_t key = 0;

    bool trigger = false;
    // A trigger's callbacks, called in the fixed step for colliders of any layer. If either collider is disabled,
    // deactivated or destroyed, `Left` is called at once, while the other's node is still valid.
    Action<Collider&> Entered, Stayed, Left;

    Vec2 Offset() const { return offset; }
    void SetOffset(Vec2 value) { offset = value, seen = 0; }
    const physics::Shape& Shape() const;  // in world space
    Rect Bounds() const { return Shape().Bounds(); }
    LayerMask Layer() const;

  protected:
    virtual physics::Shape Place(const Affine& world) const = 0;
    Vec2 offset{0, 0};
    mutable uint32_t seen = 0;  // the node version that `shape` was computed for, plus 1; 0 if stale

  private:
    friend class Physics;
    void OnEnable() override;
    void OnDisable() override;

    mutable physics::Shape shape;
    mutable uint32_t shapes = 0;  // counts the recomputations of `shape`
    mutable std::string layerName;
    mutable LayerMask layer = 0;
    uint32_t serial = 0;  // breaks ties between equal keys; 0 while unregistered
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
