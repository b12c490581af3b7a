// Recipes for procedurally drawn sprites, used for addresses that have no file. Content/Pictures.json holds them all:
//
//     "pictures": {
//       "UI/Button/*": {"size": [96, 96], "border": [40, 40, 40, 40], "shapes": [
//           {"round": 36, "fill": ["*Light", "*"], "edge": "ink", "width": 6, "shadow": 8}]},
//       "Icon/PlayerUnit/icon_*_uiprofile": {"shapes": [{"glyph": "{unit}", "edge": "white", "width": 8}]} },
//     "sets": {
//       "unit": {"1001": "🏹", "2*": "🛡️ 🗡️ 🪓", "*": "🧙"} }
//
// The pattern that matches the most characters of an address wins; "*" matches any text. In the recipe's strings, * is
// replaced by that text, and {unit} by the entry for it in the set "unit". Where an entry lists several words, the
// number in the address picks one. Colours may be names from the theme.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "Engine/Geometry.h"

struct Recipe {
    // A box, unless it has points (0 to 1, y down), rays or a glyph. Shapes are painted in order.
    struct Shape {
        std::string glyph;  // text, from the colour emoji font where possible
        std::vector<Vec2> points;
        int rays = 0;
        std::variant<float, std::array<float, 4>> margin;  // left, top, right, bottom
        float round = 0;                                   // corner radius
        std::vector<std::string> fill;                     // a vertical gradient; a glyph uses the first colour
        bool glow = false;                                 // makes the gradient radial
        std::string edge;                                  // outline colour: inside a box, around a glyph
        float width = 0;
        float shadow = 0;  // shadow radius
        float rotate = 0, opacity = 1;
    };
    std::string use;  // another recipe, painted first
    std::optional<Vec2> size;
    std::optional<std::array<float, 4>> border;
    float scale = 1;  // enlarges the recipe that it uses
    std::vector<Shape> shapes;
};
