// A text set in type: where its lines and letters stand, and how they are painted. Labels and drawn pictures use it.
// Markup: <color=#RRGGBB[AA]> or a colour of the theme, <size=40> or <size=150%>, <b>, <i>, <u>, <s>, <link=id>, <br>;
// &lt; &gt; &amp; for the characters themselves. Any other tag is a text like any other.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Engine/Geometry.h"

typedef struct _PangoLayout PangoLayout;
typedef struct _cairo cairo_t;

enum class TextAlign : uint8_t { Left, Center, Right };

struct TextStyle {
    float size = 36;
    bool bold = false;
    TextAlign align = TextAlign::Left;
    std::optional<float> width;  // where lines break
    bool cut = false;            // what doesn't fit the width, or the height, ends in "…"
    std::optional<float> height;
    bool operator==(const TextStyle&) const = default;
};

// All points count from the block's upper left corner, y downwards.
class TextBlock {
  public:
    TextBlock(std::string_view text, bool markup, const TextStyle& style);

    Vec2 Size() const { return size; }
    Rect Ink() const { return ink; }  // what is painted may reach beyond it
    void Paint(cairo_t* to, const Color& color) const;

    std::string LinkAt(Vec2 point) const;          // empty when there is none
    Rect CaretAt(size_t index) const;              // before the letter that begins at this byte
    size_t IndexAt(Vec2 point) const;              // the nearest place for a caret
    size_t Step(size_t index, int letters) const;  // that many places on, or back

    static std::string Escape(std::string_view text);  // keeps its characters from being read as markup

  private:
    struct Link {
        size_t begin, end;
        std::string id;
    };
    std::shared_ptr<PangoLayout> layout;
    std::vector<Link> links;
    Vec2 size;
    Rect ink;
};
