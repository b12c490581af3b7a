// 2D vectors, rectangles, transforms and colours. y points up; angles are in degrees, counter-clockwise.
#pragma once

#include <cstdint>
#include <glm/geometric.hpp>
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>
#include <string>
#include <string_view>

using Vec2 = glm::vec2;
using Vec3 = glm::vec3;

struct Rect {
    Vec2 min{0, 0};
    Vec2 size{0, 0};

    Vec2 Max() const { return min + size; }
    Vec2 Center() const { return min + size * 0.5f; }
    bool Contains(Vec2 p) const { return p.x >= min.x && p.y >= min.y && p.x < min.x + size.x && p.y < min.y + size.y; }
    Rect Intersect(const Rect& other) const;  // size 0 if they don't overlap
    bool operator==(const Rect&) const = default;
};

// A 2D transform: scale, then rotation, then translation.
struct Affine {
    float xx = 1, xy = 0, yx = 0, yy = 1, x = 0, y = 0;

    static Affine Make(Vec2 position, float degrees, Vec2 scale);
    Vec2 Apply(Vec2 p) const { return {xx * p.x + yx * p.y + x, xy * p.x + yy * p.y + y}; }
    Vec2 ApplyVector(Vec2 v) const { return {xx * v.x + yx * v.y, xy * v.x + yy * v.y}; }
    Rect Around(const Rect& area) const;  // the axis-aligned bounds of the transformed area
    Affine operator*(const Affine& inner) const;
    Affine Inverse() const;  // with scale 0, it maps everything to the origin
    float Degrees() const;
    Vec2 Scale() const;  // y is negative if the transform mirrors
};

struct Color {
    float r = 1, g = 1, b = 1, a = 1;

    static Color Rgb(uint32_t rrggbb, float alpha = 1);
    bool Parse(std::string_view text);  // "#RRGGBB", "#RRGGBBAA" or a theme colour such as "panel"
    std::string Html() const;           // RRGGBBAA
    Color Fade(float alpha) const { return {r, g, b, a * alpha}; }
    Color operator*(const Color& o) const { return {r * o.r, g * o.g, b * o.b, a * o.a}; }
};

// Adds a named colour to those of Theme.json, for use in layouts, markup and sprite recipes.
void NameColor(std::string name, Color color);

constexpr float Pi = 3.14159265358979f;
inline float Lerp(float a, float b, float t) { return a + (b - a) * t; }
inline Vec2 Lerp(Vec2 a, Vec2 b, float t) { return a + (b - a) * t; }
Color Lerp(const Color& a, const Color& b, float t);
