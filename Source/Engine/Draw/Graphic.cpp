#include "Engine/Draw/Graphic.h"

#include "Engine/Draw/Canvas.h"
#include "Engine/MainLoop.h"

REGISTER_COMPONENT(Sprite);
REGISTER_COMPONENT(SortingGroup);
REGISTER_COMPONENT(TransparencyGroup);
REGISTER_COMPONENT(Mask);

namespace {
struct SortingLayers {
    std::vector<std::string> names{"Default"};
};
}  // namespace

void Sorting::SetLayers(std::vector<std::string> names) { Service<SortingLayers>().names = std::move(names); }

int Sorting::LayerIndex(std::string_view name) {
    const auto& names = Service<SortingLayers>().names;
    auto index = [&](std::string_view wanted) { return std::ranges::find(names, wanted) - names.begin(); };
    auto found = index(name);
    return static_cast<int>(found < std::ssize(names) ? found : index("Default"));
}

void Sprite::Apply(const Authored& authored) {
    picture = authored.picture.empty() ? nullptr : LoadPicture(authored.picture);
    color = authored.color;
    sorting = authored.sorting;
    size = authored.size;
    flipX = authored.flipX;
}

Rect Sprite::Bounds() const {
    Vec2 extent = size ? *size : picture ? picture->Size() / picture->pixelsPerUnit : Vec2(0);
    return {extent * -0.5f, extent};
}

void Sprite::Draw(Painter& painter) {
    if (picture) painter.Draw(*picture, Bounds(), color, flipX);
}
