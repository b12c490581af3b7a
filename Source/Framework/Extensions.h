// Small helpers for colours, directions, nodes, text and animation, shared by screens and battle objects.
#pragma once

#include <cmath>
#include <span>
#include <string>
#include <string_view>

#include "Engine/Motion/Tween.h"

class Animator;
class Grid;
class Label;
class TextInput;

namespace ColorConstants {
inline constexpr Color GrayColor{0.521f, 0.521f, 0.521f, 1};
inline constexpr Color TransparentColor{1, 1, 1, 0};
inline constexpr Color HalfBlackTransColor{0, 0, 0, 0.58f};
inline constexpr Color WhiteColor{1, 1, 1, 1};
}  // namespace ColorConstants

std::string ToHex(const Color& color);  // RRGGBBAA, truncated: 0.5 gives 7F.
std::string ToHexWithoutAlpha(const Color& color);
std::string ToColorText(std::string_view text, const Color& color);   // Wraps the escaped text in a colour tag.
Color InterpolateColor(std::span<const Color> colors, float amount);  // 0 is the first colour, 1 the last.

// These convert a direction to an angle in degrees and add `degree`.
float GetDirToRot(Vec2 direction, float degree = 0);
float GetLook(const Node& node, Vec2 position, float degree = 0);  // From the node towards the position.
void LookAt2D(Node& node, Vec2 direction, float degree = 0);       // Rotates the node.

Vec2 ToRight(Vec2 direction);  // (-y, x) normalised, or zero.

inline bool IsFloatEqual(float a, float b) { return std::abs(a - b) < 1e-6f; }
float LimitToNDecimals(float value, int decimals);
template <class T>
T NumInRange(T value, T min, T max) {
    return value < min ? min : value <= max ? value : max;
}

void SetIdentity(Node& node);  // Resets the local position, rotation and scale.
void SetParentAndIdentity(Node& node, Node& parent);
Node& AcquireChild(Node& node, std::string_view path);  // Finds or creates a child with an identity transform.
void SetFullScreen(Node& node);                         // Stretches the node to fill its parent.

// The point on an arc at time t, 0 to 1. Outside that range only the height keeps changing.
Vec2 Parabola2D(Vec2 start, Vec2 end, float height, float t);

// The scroll offset of a cell; 0 if the grid has no fixed column count.
float GetCellY(const Grid& grid, const Node& content, int index);
bool IsPadSize();  // True if the screen has a tablet's aspect ratio.

std::string TrimString(std::string_view text, int length);  // Truncates with "..."; empty for a negative length.
void LimitWeight(TextInput& input, int limit);              // Limits the length; a non-ASCII character counts as two.

// Animates a number on a label: DOCounter(label, 0, 1200, RealMs(500), "{0:N0}").Ease(Ease::OutCubic)
Tween DOCounter(Label& label, int from, int to, Pace time, std::string format = "{0}");
void SetAnimationFrameTo(Animator& animator, std::string_view state, int frame);  // Pauses there. Frames start at 1.
