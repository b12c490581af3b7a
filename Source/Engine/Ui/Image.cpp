/*
 * Draws a picture or a plain colour in the node's rectangle, whole or cut down to a gauge by
 * `fill` and `amount`, and preloads the pictures of a layout. Draw settles the full and the empty
 * case first, so the partial paths see amounts strictly between 0 and 1. Preloading walks the
 * layout tree for authored addresses, and PaintPictures then spreads the painting over frames.
 */
#include "Engine/Ui/Image.h"

#include <cmath>

#include "Engine/Assets/Assets.h"
#include "Engine/Draw/Screen.h"
#include "Engine/MainLoop.h"
#include "Engine/Scene/Layout.h"

REGISTER_COMPONENT(Image);

void Image::Apply(const Authored& authored) {
    picture = authored.picture.empty() ? nullptr : LoadPicture(authored.picture);
    color = authored.color;
    fill = authored.fill;
    amount = authored.amount;
    keepAspect = authored.keepAspect;
    catchesHits = authored.catchesHits;
    material = authored.material.empty() ? nullptr : Service<Assets>().Load<Material>(authored.material);
}

void Image::Load(std::string_view address) {
    // An empty address hides the image but keeps the old picture.
    SetEnabled(!address.empty());
    if (!address.empty()) picture = LoadPicture(address);
}

// Draws a clockwise sector of the rectangle, starting at the top, as a triangle fan.
static void DrawRadial(Painter& painter, const Picture* picture, const Rect& area, const Color& color, float amount) {
    std::vector<Painter::Vertex> vertices;
    std::vector<int> order;
    auto add = [&](Vec2 part) {  // from the centre, -1 to 1
        // The node's y axis points up and the picture's points down, hence the 1 - at.y below.
        Vec2 at = (part + 1.0f) * 0.5f;
        vertices.push_back({area.min + at * area.size,
                            picture ? picture->area.min + Vec2(at.x, 1 - at.y) * picture->area.size : Vec2(0), color});
    };
    add({0, 0});
    add({0, 1});
    // The fan needs a vertex at each corner it passes, and these lie at odd eighths of a turn. An
    // amount of 0.3 gives the top right corner at 0.125, then min(0.375, 0.3) = 0.3 as the last
    // edge. The 2.0 exceeds any amount and so ends the loop.
    for (float corner : {0.125f, 0.375f, 0.625f, 0.875f, 2.0f}) {
        float turn = std::min(corner, amount) * 2 * Pi;
        Vec2 way(std::sin(turn), std::cos(turn));
        // Dividing by the larger component pushes the point from the circle out to the square:
        // (0.71, 0.71) becomes (1, 1).
        add(way / std::max(std::abs(way.x), std::abs(way.y)));
        int last = static_cast<int>(vertices.size()) - 1;
        order.insert(order.end(), {0, last - 1, last});
        if (corner >= amount) break;
    }
    painter.Triangles(vertices, order, picture ? picture->texture.get() : nullptr);
}

void Image::Draw(Painter& painter) {
    Rect area = node.LocalRect();
    if (picture && keepAspect) {
        // A 200 x 100 picture in a 100 x 100 area has ratios 0.5 and 1; the smaller gives 100 x
        // 50, centred. The lower bound of 1 prevents a division by zero.
        Vec2 size = picture->Size(), fits = area.size / glm::max(size, Vec2(1));
        size *= std::min(fits.x, fits.y);
        area = {area.Center() - size * 0.5f, size};
    }
    float shown = std::clamp(amount, 0.0f, 1.0f);
    if (fill == Fill::All || shown == 1) {
        if (picture)
            DrawPicture(painter, *picture, area);
        else
            painter.Fill(area, color);
        return;
    }
    if (shown == 0) return;
    if (fill == Fill::Radial) return DrawRadial(painter, picture.get(), area, color, shown);
    Vec2 part = fill == Fill::Horizontal ? Vec2(shown, 1) : Vec2(1, shown);
    Rect visible{area.min, area.size * part};
    if (!picture) return painter.Fill(visible, color);
    if (picture->Sliced()) return DrawPicture(painter, *picture, visible);  // a gauge keeps its round end
    Rect from = picture->area;
    // A vertical gauge fills from the bottom, which is the end of the picture's area. At 0.25, an
    // area 100 high skips 75 and shows the last 25.
    from.min.y += from.size.y * (1 - part.y);
    from.size *= part;
    painter.Draw(*picture->texture, from, visible, color);
}

bool Image::IsOpaque() const {
    // True promises that the whole rectangle is covered. A picture that keeps its aspect may leave
    // bars at the sides, so it doesn't qualify.
    if (color.a < 1 || material || (fill != Fill::All && amount < 1)) return false;
    return !picture || (!keepAspect && picture->texture->IsOpaque());
}

// ---- preloading -----------------------------------------------------------------------------------------------------

static void Gather(const LayoutNode& node, std::vector<std::shared_ptr<Picture>>& pictures) {
    for (const LayoutNode::Part& part : node.parts) {
        // The name check is what makes the cast below valid.
        if (part.type->name != NameOf<Image>() || !part.authored) continue;
        std::string_view address = static_cast<const Image::Authored*>(part.authored.get())->picture;
        if (!address.empty()) pictures.push_back(LoadPicture(address));
    }
    // Nested layouts and changed values count too, so a picture that appears only after a change
    // is also loaded. Repeated addresses are not filtered out.
    if (node.used) Gather(node.used->Root(), pictures);
    for (const auto& child : node.children) Gather(*child, pictures);
    for (const auto& change : node.changes) Gather(*change.values, pictures);
}

Task<std::vector<std::shared_ptr<Picture>>> LoadPictures(std::string address) {
    std::vector<std::shared_ptr<Picture>> pictures;
    auto layout = co_await Service<Assets>().LoadAsync<Layout>(std::move(address));
    if (layout) Gather(layout->Root(), pictures);
    co_return pictures;
}

Task<> PaintPictures(std::string address) {
    constexpr float Enough = 200'000;  // pixels per frame
    float painted = 0;
    for (const auto& picture : co_await LoadPictures(std::move(address))) {
        if (!Service<Screen>().Opened() || picture->texture->IsPainted()) continue;  // a headless run needs no pixels
        // Checked before painting, so one large picture may exceed the budget but still gets done.
        // With three of 150,000 pixels, two are painted at once and the third a frame later.
        if (painted > Enough) {
            co_await NextFrame();
            painted = 0;
        }
        picture->texture->Pixels();
        painted += picture->Size().x * picture->Size().y;
    }
}
