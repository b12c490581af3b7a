// Small helpers on colours, directions, ways, texts and animations that screens and battle objects share.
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

std::string ToHex(const Color& color);  // RRGGBBAA; a half is 7F
std::string ToHexWithoutAlpha(const Color& color);
std::string ToColorText(std::string_view text, const Color& color);   // markup; nothing in the text itself is
Color InterpolateColor(std::span<const Color> colors, float amount);  // 0: the first, 1: the last

// Directions as angles in degrees; `degree` is added.
float GetDirToRot(Vec2 direction, float degree = 0);
float GetLook(const Node& node, Vec2 position, float degree = 0);  // from where the node stands
void LookAt2D(Node& node, Vec2 direction, float degree = 0);       // turns it there

Vec2 ToRight(Vec2 direction);  // (-y, x) with length 1, or 0

inline bool IsFloatEqual(float a, float b) { return std::abs(a - b) < 1e-6f; }
float LimitToNDecimals(float value, int decimals);
template <class T>
T NumInRange(T value, T min, T max) {
    return value < min ? min : value <= max ? value : max;
}

void SetIdentity(Node& node);  // at its parent's origin, neither turned nor scaled
void SetParentAndIdentity(Node& node, Node& parent);
Node& AcquireChild(Node& node, std::string_view path);  // finds or makes it, and puts it right below the node that way
void SetFullScreen(Node& node);                         // fills its parent's rectangle

// A point of a thrown thing's way at time t, 0 to 1. Beyond that it falls on, above or below where it began or ended.
Vec2 Parabola2D(Vec2 start, Vec2 end, float height, float t);

// how far to scroll to a cell; 0 without fixed columns
float GetCellY(const Grid& grid, const Node& content, int index);
bool IsPadSize();  // the screen has the shape of a tablet

std::string TrimString(std::string_view text, int length);  // "..." after so many characters; nothing below 0
void LimitWeight(TextInput& input, int limit);              // a letter that takes more than one byte counts twice

// Counts on a label: DOCounter(label, 0, 1200, RealMs(500), "{0:N0}").Ease(Ease::OutCubic)
Tween DOCounter(Label& label, int from, int to, Pace time, std::string format = "{0}");
void SetAnimationFrameTo(Animator& animator, std::string_view state, int frame);  // and holds it; the first one is 1
