// A text, plain or with markup, in its node's rectangle.
//     waveText.Set("第{0}波", wave);            values are filled in; nothing in them is markup
//     reward.SetMarkup("<color=#FFCC33>+{0}</color>", count);   own texts only: values are escaped
#pragma once

#include "Engine/Draw/Graphic.h"
#include "Engine/Format.h"

class Label : public Graphic {
  public:
    enum class Align : uint8_t { Left, Center, Right };
    struct Authored {
        std::string text;
        bool markup = false;
        float size = 36;
        Color color{0.1f, 0.1f, 0.15f, 1};
        Align align = Align::Center;
        bool bold = false, wrap = false;
    };
    void Apply(const Authored& authored);

    template <class... A>
    void Set(std::string_view pattern, const A&... values) { SetText(Format(pattern, values...), false); }
    template <class... A>
    void SetMarkup(std::string_view pattern, const A&... values) { SetText(Format(pattern, Escape(values)...), true); }
    const std::string& Text() const { return text; }

    float size = 36;  // of the letters
    Align align = Align::Center;
    bool bold = false;
    bool wrap = false;  // breaks lines at the node's width

    void Draw(Painter& painter) override;
    Vec2 PreferredSize() const override;
    std::string LinkAt(Vec2 world) const;  // the id of the link there, empty when there is none

    static std::string Escape(std::string_view text);
    template <class T>
    static FormatValue Escape(const T& value) {
        FormatValue plain = format::Value(value);
        if (auto* words = std::get_if<std::string>(&plain)) *words = Escape(std::string_view(*words));
        return plain;
    }

  private:
    void SetText(std::string value, bool withMarkup);
    std::string text;
    bool markup = false;
};
