// Draws a plain or marked-up text in its node's rectangle. Labels let taps through unless "catchesHits" is set.
//     title.Say("shop_title");                  a text by key; the table's markup is kept
//     limit.Say("shop_limit", left, name);      the values are escaped, so they may come from other players
//     waveText.Set("第{0}波", wave);            a literal pattern
// In a layout: "Label": {"style": "heading", "key": "shop_title"}. Theme.json defines the styles, and
// Engine/Draw/Text.h lists the markup tags. The text is rasterised when it changes, at its size on screen.
#pragma once

#include "Engine/Draw/Graphic.h"
#include "Engine/Draw/Text.h"
#include "Engine/Format.h"

class Label : public Graphic {
  public:
    using Align = TextAlign;
    enum class Vertical : uint8_t { Top, Middle, Bottom };
    enum class Fit : uint8_t { Overflow, Cut, Shrink };  // how to handle a text that is larger than the node
    struct Authored {
        std::string text;
        std::string key;      // A key of the text table; it replaces `text`.
        std::string style;    // A style of the theme, which supplies the optional values below.
        bool markup = false;  // Set() and SetText() interpret markup too.
        std::optional<float> size;
        std::optional<Color> color, outline;
        std::optional<bool> bold, wrap;
        std::optional<Fit> fit;
        Align align = Align::Center;
        Vertical vertical = Vertical::Middle;
        bool catchesHits = false;
    };
    Label() { catchesHits = false; }
    void Apply(const Authored& authored);

    template <class... A>
    void Say(std::string_view key, const A&... values) {
        const std::array<FormatValue, sizeof...(A)> escaped{FormatValue(Escape(values))...};
        SetText(Localize(key, escaped), true);
    }
    template <class... A>
    void Set(std::string_view pattern, const A&... values) {
        if (layoutMarkup) return SetMarkup(pattern, values...);
        SetText(Format(pattern, values...), false);
    }
    template <class... A>
    void SetMarkup(std::string_view pattern, const A&... values) {  // The values are escaped.
        SetText(Format(pattern, Escape(values)...), true);
    }
    const std::string& Text() const { return text; }
    bool HasMarkup() const { return markup; }
    void SetText(std::string value) { SetText(std::move(value), layoutMarkup); }  // Braces aren't interpreted.
    void SetText(std::string value, bool withMarkup);

    // Looks up the text of a key and fills in the values. The game installs it; by default a key stands for itself.
    static inline std::string (*Localize)(std::string_view key, std::span<const FormatValue> values) =
        [](std::string_view key, std::span<const FormatValue>) { return std::string(key); };

    float size = 36;  // font size
    Align align = Align::Center;
    Vertical vertical = Vertical::Middle;
    bool bold = false;
    bool wrap = false;  // breaks lines at the node's width
    Fit fit = Fit::Overflow;
    Color outline{0, 0, 0, 0};  // for bright or busy backgrounds

    void Draw(Painter& painter) override;
    Vec2 PreferredSize() const override;
    Vec2 ShownSize() const { return Block().Size(); }  // after wrapping, cutting and shrinking
    std::string LinkAt(Vec2 world) const;              // the id of the link at that point, or ""

    // For text inputs. Indices are byte offsets into plain text; points are local to the node.
    Rect CaretAt(size_t index) const;  // as high as the line, zero width
    size_t IndexAt(Vec2 local) const;
    size_t Step(size_t index, int letters) const { return Block().Step(index, letters); }

    static std::string Escape(std::string_view text) { return TextBlock::Escape(text); }
    template <class T>
    static FormatValue Escape(const T& value) {
        FormatValue plain = format::Value(value);
        if (auto* words = std::get_if<std::string>(&plain)) *words = Escape(std::string_view(*words));
        return plain;
    }

  private:
    const TextBlock& Block() const;
    Vec2 Corner(const TextBlock& block) const;  // top left

    std::string text;
    bool markup = false, layoutMarkup = false;
    bool manyColors = false;  // the text may contain coloured spans or emoji

    struct Setting {  // the inputs that the block was laid out with
        TextStyle style;
        Vec2 available{0, 0};
        bool operator==(const Setting&) const = default;
    };
    mutable std::shared_ptr<const TextBlock> block;  // reset when the text changes
    mutable Setting setting;
    mutable Vec2 wholeSize{0, 0};  // before shrinking

    struct Look {  // the inputs that the bands were painted with
        float scale = 0;
        Color color, outline;
        bool operator==(const Look&) const = default;
    };
    struct Band {   // long texts are painted in bands as they scroll into view
        Rect area;  // in pixels, from the block's corner
        std::shared_ptr<Texture> texture;
    };
    void Split(const TextBlock& block);
    std::shared_ptr<Texture> Paint(const TextBlock& block, size_t band) const;
    Look look;
    mutable std::vector<Band> bands;  // cleared when the block changes
    float lastScale = 0;
};
