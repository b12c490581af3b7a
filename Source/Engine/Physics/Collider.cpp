/*
 * Turns a collider's authored offset and size into a world-space shape and tests shapes against
 * each other. Shape() caches the placed result until the node's version changes or a setter resets
 * `seen`. Each recomputation raises the `shapes` counter, by which Physics notices that its stored
 * bounds are out of date. Enabling and disabling a collider adds it to Physics and removes it.
 */
#include "Engine/Physics/Collider.h"

#include "Engine/Physics/Physics.h"
#include "Engine/Scene/Node.h"

REGISTER_COMPONENT(CircleCollider);
REGISTER_COMPONENT(BoxCollider);

// ---- shapes; the order of operations is fixed, so that all peers get bit-identical results --------------------------

using physics::Shape;

namespace {

Vec2 Up(const Shape& box) { return {-box.right.y, box.right.x}; }

// The box's half extent along a unit direction.
float Reach(const Shape& box, Vec2 direction) {
    // Sums the projections of both half axes. With right (0.6, 0.8) and half (2, 1), the reach
    // along x is 0.6 * 2 + 0.8 * 1 = 2.
    return std::abs(glm::dot(box.right, direction)) * box.half.x + std::abs(glm::dot(Up(box), direction)) * box.half.y;
}

// Measures from the circle's center to the nearest point of the box, in the box's own axes. A
// circle of radius 1 at (2, 2) misses a box with half extents (1, 1) at the origin, because 1 + 1
// > 1, although their bounds touch.
bool CircleTouchesBox(const Shape& circle, const Shape& box) {
    Vec2 between = circle.center - box.center;
    float x = std::max(std::abs(glm::dot(between, box.right)) - box.half.x, 0.0f);
    float y = std::max(std::abs(glm::dot(between, Up(box))) - box.half.y, 0.0f);
    return x * x + y * y <= circle.radius * circle.radius;
}

bool Separated(const Shape& a, const Shape& b, Vec2 direction) {
    return std::abs(glm::dot(b.center - a.center, direction)) > Reach(a, direction) + Reach(b, direction);
}

}  // namespace

Rect Shape::Bounds() const {
    // A circle of radius 0 takes the box path here and in Touches, where it acts as a single
    // point.
    Vec2 reach = radius > 0 ? Vec2(radius) : Vec2(Reach(*this, {1, 0}), Reach(*this, {0, 1}));
    return {center - reach, reach * 2.0f};
}

bool Shape::Touches(const Shape& other) const {
    if (radius > 0 && other.radius > 0) {
        Vec2 between = other.center - center;
        float reach = radius + other.radius;
        return glm::dot(between, between) <= reach * reach;
    }
    if (radius > 0) return CircleTouchesBox(*this, other);
    if (other.radius > 0) return CircleTouchesBox(other, *this);
    // Two boxes are apart exactly when a gap shows along one of their four side directions.
    return !Separated(*this, other, right) && !Separated(*this, other, Up(*this)) &&
           !Separated(*this, other, other.right) && !Separated(*this, other, Up(other));
}

// ---- colliders ------------------------------------------------------------------------------------------------------

const Shape& Collider::Shape() const {
    // The added 1 keeps a node version of 0 distinct from the stale mark 0.
    if (seen != node.Version() + 1) {
        shape = Place(node.World());
        seen = node.Version() + 1;
        ++shapes;
    }
    return shape;
}

LayerMask Collider::Layer() const {
    // A layer of 0 is looked up again on each call, as Physics gives 0 when it has no bit left.
    if (layer == 0 || layerName != node.layer) {
        layerName = node.layer;
        layer = Service<Physics>().Layer(layerName);
    }
    return layer;
}

void Collider::OnEnable() { Service<Physics>().Add(*this); }
void Collider::OnDisable() { Service<Physics>().Remove(*this); }

void CircleCollider::Apply(const Authored& authored) {
    trigger = authored.trigger;
    SetOffset(authored.offset);
    SetRadius(authored.radius);
}

Shape CircleCollider::Place(const Affine& world) const {
    Vec2 scale = glm::abs(world.Scale());
    // A circle can't become an ellipse, so the larger scale counts: radius 0.5 at scale (2, 3)
    // gives 1.5.
    return {.center = world.Apply(offset), .radius = radius * std::max(scale.x, scale.y)};
}

void BoxCollider::Apply(const Authored& authored) {
    trigger = authored.trigger;
    SetOffset(authored.offset);
    SetSize(authored.size);
}

Shape BoxCollider::Place(const Affine& world) const {
    Vec2 scale = glm::abs(world.Scale());
    // Dividing by the scale leaves a unit vector, which Reach and the touch tests need. A width
    // scaled to 0 has no direction, so the x axis is used.
    Vec2 right = scale.x > 0 ? Vec2(world.xx, world.xy) / scale.x : Vec2(1, 0);
    return Shape::Box(world.Apply(offset), size * scale, right);
}
