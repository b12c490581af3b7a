// A text, plain or with markup, in its node's rectangle.
//     waveText.Set("第{0}波", wave);            values are filled in; nothing in them is markup
//     reward.SetMarkup("<color=#FFCC33>+{0}</color>", count);   own texts only: values are escaped
// Engine/Draw/Text.h lists the tags. A text is painted when it changes, at the size at which it is seen.
#pragma once

#include "Engine/Draw/Graphic.h"
#include "Engine/Draw/Text.h"
#include "Engine/Format.h"

class Label : public Graphic {
  public:
    using Align = TextAlign;
    enum class Vertical : uint8_t { Top, Middle, Bottom };
    enum class Fit : uint8_t { Overflow, Cut, Shrink };  // what happens to a text that is larger than the node
    struct Authored {
        std::string text;
        bool markup = false;
        float size = 36;
        Color color{0.1f, 0.1f, 0.15f, 1};
        Align align = Align::Center;
        Vertical vertical = Vertical::Middle;
        bool bold = false, wrap = false;
        Fit fit = Fit::Overflow;
        Color outline{0, 0, 0, 0};
        bool catchesHits = true;
    };
    void Apply(const Authored& authored);

    template <class... A>
    void Set(std::string_view pattern, const A&... values) {
        SetText(Format(pattern, values...), false);
    }
    template <class... A>
    void SetMarkup(std::string_view pattern, const A&... values) {
        SetText(Format(pattern, Escape(values)...), true);
    }
    const std::string& Text() const { return text; }
    void SetText(std::string value, bool withMarkup = false);  // as it stands, braces and all

    float size = 36;  // of the letters
    Align align = Align::Center;
    Vertical vertical = Vertical::Middle;
    bool bold = false;
    bool wrap = false;  // breaks lines at the node's width
    Fit fit = Fit::Overflow;
    Color outline{0, 0, 0, 0};  // around the letters, for bright or busy grounds

    void Draw(Painter& painter) override;
    Vec2 PreferredSize() const override;
    std::string LinkAt(Vec2 world) const;  // the id of the link there, empty when there is none

    // For text inputs. Places are bytes of a plain text, points are local to the node.
    Rect CaretAt(size_t index) const;  // its line's height, no width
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
    Vec2 Corner(const TextBlock& block) const;  // its upper left one

    std::string text;
    bool markup = false;
    bool manyColors = false;  // may hold letters with colours of their own

    struct Setting {  // what the block was made from
        TextStyle style;
        Vec2 room{0, 0};
        bool operator==(const Setting&) const = default;
    };
    mutable std::shared_ptr<const TextBlock> block;  // none once the text has changed
    mutable Setting setting;
    mutable Vec2 wholeSize{0, 0};  // before it was shrunk

    struct Look {  // what the bands were painted for
        float scale = 0;
        Color color, outline;
        bool operator==(const Look&) const = default;
    };
    struct Band {   // long texts are painted in bands, as they come into view
        Rect area;  // in pixels, from the block's corner
        std::shared_ptr<Texture> texture;
    };
    void Split(const TextBlock& block);
    std::shared_ptr<Texture> Paint(const TextBlock& block, size_t band) const;
    Look look;
    mutable std::vector<Band> bands;  // none once the block has changed
    float lastScale = 0;
};
