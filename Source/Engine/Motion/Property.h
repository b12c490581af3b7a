// The animatable properties of a node, each as up to four numbers. Tweens and animators write through this.
#pragma once

#include <cmath>
#include <glm/vec4.hpp>
#include <limits>

#include "Engine/Draw/Graphic.h"

// A number, a point or a colour. A component that is Same is left unchanged, so that x can be animated alone.
struct Numbers : glm::dvec4 {
    static constexpr float Same = std::numeric_limits<float>::quiet_NaN();

    Numbers(double all = 0) : glm::dvec4(all) {}
    Numbers(Vec2 v) : glm::dvec4(v.x, v.y, Same, Same) {}
    Numbers(Vec3 v) : glm::dvec4(v.x, v.y, v.z, Same) {}
    Numbers(const Color& c) : glm::dvec4(c.r, c.g, c.b, c.a) {}
    explicit Numbers(const glm::dvec4& v) : glm::dvec4(v) {}

    Vec2 Flat() const { return {x, y}; }
    Color ToColor() const {
        return {static_cast<float>(x), static_cast<float>(y), static_cast<float>(z), static_cast<float>(w)};
    }
    Numbers Toward(const Numbers& to, double part) const;  // interpolates without clamping
};

struct Property {
    enum Kind : uint8_t {
        At,
        Extent,  // At and Extent are a layout's `at` and `size`
        Local,
        World,
        Scale,
        Rotation,
        Size,
        Active,
        Opacity,  // of a TransparencyGroup
        Tint,     // of a Graphic
    };
    Kind kind;
    Ref<Object> target;

    Property(Kind kind, Node& node) : kind(kind), target(node) {}
    explicit Property(TransparencyGroup& group) : kind(Opacity), target(group) {}
    explicit Property(Graphic& graphic) : kind(Tint), target(graphic) {}

    Numbers Read() const;
    void Write(const Numbers& value) const;
};
