// How pictures are drawn that have no file. Content/Pictures.json holds all recipes:
//
//     "pictures": {
//       "UI/Button/*": {"size": [96, 96], "border": [40, 40, 40, 40], "shapes": [
//           {"round": 36, "fill": ["*Light", "*"], "edge": "ink", "width": 6, "shadow": 8}]},
//       "Icon/PlayerUnit/icon_*_uiprofile": {"shapes": [{"glyph": "{unit}", "edge": "white", "width": 8}]} },
//     "sets": {
//       "unit": {"1001": "🏹", "2*": "🛡️ 🗡️ 🪓", "*": "🧙"} }
//
// The address that matches most letters serves; "*" stands for any text. In its words, * is that text, and {unit} is
// what the set "unit" has for it. Where a set offers several words, each number gets one of them. Colours are those of
// the theme.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "Engine/Geometry.h"

struct Recipe {
    // Boxes, unless it has points (0 to 1, y downwards), rays or a glyph; painted one over the other.
    struct Shape {
        std::string glyph;  // letters, from the colour emoji font where it has them
        std::vector<Vec2> points;
        int rays = 0;
        std::variant<float, std::array<float, 4>> margin;  // from the picture's sides: left, top, right, bottom
        float round = 0;                                   // the corners
        std::vector<std::string> fill;                     // colours from top to bottom; of a glyph's letters the first
        bool glow = false;                                 // colours from the middle to the outside instead
        std::string edge;                                  // a line: inside a box, around a glyph
        float width = 0;
        float shadow = 0;  // how far it reaches
        float rotate = 0, opacity = 1;
    };
    std::string use;  // another picture, whose shapes lie below
    std::optional<Vec2> size;
    std::optional<std::array<float, 4>> border;
    float scale = 1;  // of all that it uses: the same picture, so much larger
    std::vector<Shape> shapes;
};
