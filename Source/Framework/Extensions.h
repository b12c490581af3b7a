// Small helpers on colours, directions and ways that screens and battle objects share.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "Engine/Geometry.h"

class Grid;
class Node;

namespace ColorConstants {
inline constexpr Color GrayColor{0.521f, 0.521f, 0.521f, 1};
inline constexpr Color TransparentColor{1, 1, 1, 0};
inline constexpr Color HalfBlackTransColor{0, 0, 0, 0.58f};
inline constexpr Color WhiteColor{1, 1, 1, 1};
}  // namespace ColorConstants

std::string ToColorText(std::string_view text, const Color& color);          // markup; nothing in the text itself is
Color InterpolateColor(std::span<const Color> colors, float amount);         // 0: the first, 1: the last

// Directions as angles in degrees; `degree` is added.
float GetDirToRot(Vec2 direction, float degree = 0);
float GetLook(const Node& node, Vec2 position, float degree = 0);            // from where the node stands
void LookAt2D(Node& node, Vec2 direction, float degree = 0);                 // turns it there

// A point of a thrown thing's way at time t, 0 to 1. Beyond that it falls on, above or below where it began or ended.
Vec2 Parabola2D(Vec2 start, Vec2 end, float height, float t);

float GetCellY(const Grid& grid, const Node& content, int index);            // how far to scroll to a cell; 0 without fixed columns
bool IsPadSize();                                                            // the screen has the shape of a tablet
