#include "Engine/Ui/Label.h"

REGISTER_COMPONENT(Label);

void Label::Apply(const Authored& authored) {
    size = authored.size;
    color = authored.color;
    align = authored.align;
    bold = authored.bold;
    wrap = authored.wrap;
    SetText(authored.text, authored.markup);
}

void Label::SetText(std::string value, bool withMarkup) {
    text = std::move(value);
    markup = withMarkup;
}

std::string Label::Escape(std::string_view text) { return std::string(text); }
void Label::Draw(Painter&) {}
Vec2 Label::PreferredSize() const { return node.Size(); }
std::string Label::LinkAt(Vec2) const { return {}; }
