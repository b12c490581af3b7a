/*
 * Draws a picture with the effects of its material by painting it several times over itself:
 * shifted white copies for an outline, then the colours, grey copies and a white flash. The passes
 * share one Painter, whose look and clip are changed only for the time of a pass. Sprites supply a
 * picture and a rectangle centred on their node, and layer names become numbers by their place in
 * one shared list.
 */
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

// With the layers "Back", "Default" and "Front", the name "Front" gives 2 and an unknown name
// gives 1.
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
    // A 200 x 100 picture with 100 pixels per unit spans (-1, -0.5) to (1, 0.5).
    Vec2 extent = size ? *size : picture ? picture->Size() / picture->pixelsPerUnit : Vec2(0);
    return {extent * -0.5f, extent};
}

void Sprite::Draw(Painter& painter) {
    if (picture) DrawPicture(painter, *picture, Bounds(), flipX);
}

// ---- materials ------------------------------------------------------------------------------------------------------

std::shared_ptr<Material> Material::Decode(std::string_view json, std::string_view address) {
    auto material = std::make_shared<Material>(FromJson<Material>(json, {fmt::format("{}.material", address), true}));
    if (material->name.empty()) material->name = address.substr(address.rfind('/') + 1);
    return material;
}

void Graphic::DrawPicture(Painter& painter, const Picture& picture, Rect target, bool flipX) const {
    if (!material) return painter.Draw(picture, target, color, flipX);
    auto part = [&](const std::string& name, float otherwise = 0) {
        return std::clamp(material->Float(name, otherwise), 0.0f, 1.0f);
    };
    auto draw = [&](std::optional<Texture::Look> look, const Color& tone, Vec2 shift = {0, 0}) {
        painter.look = look;
        painter.Draw(picture, {target.min + shift, target.size}, tone, flipX);
        painter.look = {};
    };
    // The smaller target replaces the given one, so the outline, the grey part and the flash
    // shrink with the picture.
    if (float ring = part("_RingRadius", 1); ring < 1)
        target = {target.Center() - target.size * ring * 0.5f, target.size * ring};
    // The outline comes first, so that the picture covers all but the rim of the shifted copies.
    if (float line = part("_OutlineAlpha"); line > 0) {
        Color tone = material->Tone("_OutlineColor").Fade(line * color.a);
        float width = std::min(target.size.x, target.size.y) * 0.03f;
        for (int i = 0; i < 8; ++i)
            draw(Texture::White, tone, Vec2(std::cos(i * Pi / 4), std::sin(i * Pi / 4)) * width);
    }
    float amount = part("_Amount", 1), gray = part("_Gray");
    if (gray < 1) draw({}, color);
    if (gray > 0) draw(Texture::Gray, color.Fade(gray));
    // Painter::Clip can only narrow the clip, hence the saved copy. With an amount of 0.3, a
    // target 100 high is grey from 30 upwards.
    if (amount < 1) {
        auto clip = painter.clip;
        Rect upper{{target.min.x, target.min.y + target.size.y * amount},
                   {target.size.x, target.size.y * (1 - amount)}};
        painter.Clip(upper);
        draw(Texture::Gray, color);
        painter.clip = clip;
    }
    if (float flash = part("_HitEffectBlend"); flash > 0)
        draw(Texture::White, material->Tone("_HitEffectColor").Fade(flash * color.a));
}
