// Text layout and painting, used by labels and sprite recipes.
// Markup: <color=#RRGGBB[AA]> or a theme colour, <size=40> or <size=150%>, <b>, <i>, <u>, <s>, <link=id>, <br>; &lt;
// &gt; &amp; for those characters. Any other tag is shown as text.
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
    std::optional<float> width;  // the wrapping width
    bool cut = false;            // text beyond the width or height is replaced by "…"
    std::optional<float> height;
    bool operator==(const TextStyle&) const = default;
};

// Points are relative to the block's top left corner, y down.
class TextBlock {
  public:
    TextBlock(std::string_view text, bool markup, const TextStyle& style);

    Vec2 Size() const { return size; }
    Rect Ink() const { return ink; }  // the painted area, which may exceed Size()
    void Paint(cairo_t* to, const Color& color) const;

    std::string LinkAt(Vec2 point) const;          // empty when there is none
    Rect CaretAt(size_t index) const;              // before the character at this byte offset
    size_t IndexAt(Vec2 point) const;              // the nearest caret position
    size_t Step(size_t index, int letters) const;  // moves a caret position forwards or backwards

    static std::string Escape(std::string_view text);  // keeps the text from being read as markup

  private:
    struct Link {
        size_t begin, end;
        std::string id;
    };
    std::shared_ptr<PangoLayout> layout;
    float scale;  // from the layout to the font size
    std::vector<Link> links;
    Vec2 size;
    Rect ink;
};
