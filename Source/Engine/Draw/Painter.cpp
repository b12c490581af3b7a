/*
 * Turns quads, fills and triangles given in local coordinates into SDL calls in screen pixels. A
 * picture is first split into its nine slices if it has borders, and each piece then takes one of
 * three ways: triangles if the transform rotates or skews it, rows of plain colour if it is a
 * large stretched part without horizontal detail, or else a texture copy, from a mipmap where it
 * is drawn small. The place, tint, clip and look must be set before a draw, and the clip reaches
 * SDL only when a draw needs it. A texture that the frame's budget can't afford yet is skipped, so
 * its graphic appears in a later frame.
 */
#include "Engine/Draw/Painter.h"

#include <SDL.h>

#include <cmath>
#include <cstring>

#include "Engine/Draw/PaintBudget.h"
#include "Engine/MainLoop.h"

namespace {

// Clamping comes before the conversion, so that a colour brighter than 1 stays at 255 instead of
// wrapping around. 0.5 becomes 128.
uint8_t Byte(float part) { return static_cast<uint8_t>(std::lround(std::min(std::max(part, 0.0f), 1.0f) * 255)); }
SDL_Color ToSdl(const Color& c) { return {Byte(c.r), Byte(c.g), Byte(c.b), Byte(c.a)}; }

// The pixels between two corners. Both edges are rounded, so that neighbours leave no gap in a whole-pixel renderer.
Rect PixelsBetween(Vec2 a, Vec2 b) {
    // The corners may come in any order. An edge at 20.6 becomes 21 both as the end of one quad
    // and as the start of the next.
    Vec2 low = glm::round(glm::min(a, b));
    return {low, glm::round(glm::max(a, b)) - low};
}

void FillRect(SDL_Renderer* renderer, const SDL_FRect& area, SDL_Color c) {
    SDL_SetRenderDrawBlendMode(renderer, c.a == 255 ? SDL_BLENDMODE_NONE : SDL_BLENDMODE_BLEND);
    SDL_SetRenderDrawColor(renderer, c.r, c.g, c.b, c.a);
    SDL_RenderFillRectF(renderer, &area);
}

// Whether every row of this part of a texture has a single colour, as in the middle of most panels and buttons.
bool HasPlainRows(const Texture& texture, const SDL_Rect& part) {
    // The pixels are read through a bare pointer below, so a part that is empty or reaches beyond
    // the texture is turned down first.
    if (part.x < 0 || part.y < 0 || part.w < 1 || part.h < 1) return false;
    if (part.x + part.w > texture.width || part.y + part.h > texture.height) return false;
    const uint32_t* row = texture.Pixels().data() + part.y * texture.width + part.x;
    for (int y = 0; y < part.h; ++y, row += texture.width) {
        if (std::any_of(row + 1, row + part.w, [&](uint32_t pixel) { return pixel != *row; })) return false;
    }
    return true;
}

// Stretches such a part by filling rows. SDL's software renderer would first stretch it into a temporary surface of the
// target's size, in every frame.
void StretchRows(SDL_Renderer* renderer, const Texture& texture, const SDL_Rect& part, const SDL_FRect& to,
                 const Color& tint, const std::optional<Rect>& clip) {
    // HasPlainRows must have accepted this part: the first pixel of a row stands for the whole
    // row.
    const uint32_t* first = texture.Pixels().data() + part.y * texture.width + part.x;
    auto colorOf = [&](int y) {
        uint32_t pixel = first[y * texture.width];
        auto channel = [&](int shift) { return static_cast<float>(pixel >> shift & 255) / 255; };
        return Color{channel(0), channel(8), channel(16), channel(24)};
    };
    auto colorAt = [&](float y) {  // between the two nearest rows
        float last = static_cast<float>(part.h - 1);
        // Pixel centres are mapped to row centres. With 2 rows stretched to 8 pixels, y = 0 gives
        // -0.375, clamped to the first row, y = 3 gives 0.375, a mix with 37.5% of the second row,
        // and y = 7 is clamped to the second.
        float row = std::clamp((y + 0.5f) * static_cast<float>(part.h) / to.h - 0.5f, 0.0f, last);
        float above = std::floor(row), below = std::min(above + 1, last);
        return ToSdl(Lerp(colorOf(static_cast<int>(above)), colorOf(static_cast<int>(below)), row - above) * tint);
    };
    auto isSame = [](const SDL_Color& a, const SDL_Color& b) { return std::memcmp(&a, &b, sizeof a) == 0; };
    // Both limits count from the top of the target. Rows outside the clip are skipped here, which
    // saves computing their colours.
    float top = clip ? std::max(0.0f, std::floor(clip->min.y) - to.y) : 0;
    float end = clip ? std::min(to.h, std::ceil(clip->Max().y) - to.y) : to.h;
    while (top < end) {
        SDL_Color color = colorAt(top);
        // Neighbouring rows that round to the same colour become one rectangle, so a part of a
        // single colour needs just one fill.
        float next = top + 1;
        while (next < end && isSame(colorAt(next), color)) ++next;
        if (color.a > 0) FillRect(renderer, {to.x, to.y + top, to.w, next - top}, color);
        top = next;
    }
}

}  // namespace

Painter::Painter(SDL_Renderer* renderer) : renderer(renderer) {}
Painter::~Painter() = default;

void Painter::UseClip() {
    // The flag makes the first call reach SDL even without a clip, when both optionals are empty
    // and therefore equal.
    if (clip == used && clipping) return;
    clipping = true;
    used = clip;
    if (!clip) {
        SDL_RenderSetClipRect(renderer, nullptr);
        return;
    }
    // Rounds outwards, so that pixels which are partly inside stay visible: 10.5 to 20.2 becomes
    // 10 to 21.
    Vec2 low = glm::vec2(std::floor(clip->min.x), std::floor(clip->min.y)), high = clip->Max();
    SDL_Rect area{static_cast<int>(low.x), static_cast<int>(low.y), static_cast<int>(std::ceil(high.x) - low.x),
                  static_cast<int>(std::ceil(high.y) - low.y)};
    SDL_RenderSetClipRect(renderer, &area);
}

void Painter::Clear(const Color& color) {
    // The clip stays empty afterwards, so whatever is drawn next is unclipped until a new one is
    // set.
    clip = std::nullopt;
    UseClip();
    SDL_Color c = ToSdl(color);
    SDL_SetRenderDrawColor(renderer, c.r, c.g, c.b, 255);
    SDL_RenderClear(renderer);
}

bool Painter::Visible(const Rect& local) const {
    if (!clip) return true;
    Rect pixels = place.Around(local);
    Vec2 low = glm::max(clip->min, pixels.min), high = glm::min(clip->Max(), pixels.Max());
    // The comparison is strict: areas that merely touch the clip at an edge don't count as
    // visible.
    return low.x < high.x && low.y < high.y;
}

void Painter::Clip(const Rect& local) {
    Rect pixels = place.Around(local);
    clip = clip ? clip->Intersect(pixels) : pixels;
}

void Painter::Draw(const Picture& picture, const Rect& target, const Color& color, bool flipX, bool flipY) {
    const auto [left, top, right, bottom] = picture.border;
    if (!picture.Sliced()) {
        Rect flipped = target;
        // A flip is passed on as a negative size: x = 10 with a width of 40 becomes x = 50 with a
        // width of -40. The other Draw notices that the corners have changed sides.
        if (flipX) flipped.min.x += target.size.x, flipped.size.x = -target.size.x;
        if (flipY) flipped.min.y += target.size.y, flipped.size.y = -target.size.y;
        Draw(*picture.texture, picture.area, flipped, color);
        return;
    }
    PaintBudget::Exemption now(Service<PaintBudget>(), true);  // Icons and texts mustn't appear before their panel.
    // Nine-slice: the corners keep their size unless the target is smaller than they are.
    float shrinkX = std::min(1.0f, target.size.x / std::max(1.0f, left + right));
    // With borders of 20 and 20 and a target of 30, the factor is 0.75 and each border takes 15.
    // The inner maximum avoids a division by zero when there are no borders.
    float shrinkY = std::min(1.0f, target.size.y / std::max(1.0f, top + bottom));
    const Rect& from = picture.area;
    float fromX[] = {from.min.x, from.min.x + left, from.Max().x - right, from.Max().x};
    float fromY[] = {from.min.y, from.min.y + top, from.Max().y - bottom, from.Max().y};
    // All parts use the same mipmap, or their edges wouldn't match. The middle keeps a pixel of it.
    float middle = std::min(fromX[2] - fromX[1], fromY[2] - fromY[1]);
    // A middle of 4 pixels keeps the scale at 0.25 or more, which allows two halvings, from 4
    // pixels to 1.
    Vec2 scale = glm::max(glm::abs(place.Scale()) * Vec2(shrinkX, shrinkY), 1 / std::max(middle, 1.0f));
    float toX[] = {target.min.x, target.min.x + left * shrinkX, target.Max().x - right * shrinkX, target.Max().x};
    // Runs from the top down, as local y points up and texture y down. Index 0 is thus the top row
    // in both fromY and toY.
    float toY[] = {target.Max().y, target.Max().y - top * shrinkY, target.min.y + bottom * shrinkY, target.min.y};
    for (int y = 0; y < 3; ++y) {
        for (int x = 0; x < 3; ++x) {
            Rect part{{toX[x], toY[y + 1]}, {toX[x + 1] - toX[x], toY[y] - toY[y + 1]}};
            // The middle vanishes when the borders fill the whole target.
            if (part.size.x <= 0 || part.size.y <= 0) continue;
            Draw(*picture.texture, {{fromX[x], fromY[y]}, {fromX[x + 1] - fromX[x], fromY[y + 1] - fromY[y]}}, part,
                 color, scale);
        }
    }
}

void Painter::Draw(const Texture& texture, const Rect& area, const Rect& target, const Color& color,
                   std::optional<Vec2> scale) {
    Color tinted = color * tint;
    if (tinted.a <= 0 || !Visible(target)) return;
    bool upright = place.xy == 0 && place.yx == 0;
    if (!upright) {
        Vec2 pixels = glm::abs(target.size * place.Scale());
        constexpr float most = 800;  // larger triangles overflow in SDL's software renderer
        // Halves the longer side until it fits: 2000 pixels become two pieces of 1000, then four
        // of 500. The pieces get the untinted colour, because each call applies the tint itself.
        if (std::max(pixels.x, pixels.y) > most) {
            int axis = pixels.x > pixels.y ? 0 : 1;
            Rect near = target, far = target, nearArea = area, farArea = area;
            near.size[axis] = far.size[axis] = target.size[axis] / 2;
            far.min[axis] += far.size[axis];
            // In a vertical split the near half is the lower one on the target, so it takes the
            // part of the texture with the larger y.
            nearArea.size[axis] = farArea.size[axis] = area.size[axis] / 2;
            (axis == 0 ? farArea : nearArea).min[axis] += area.size[axis] / 2;  // texture y points down
            Draw(texture, nearArea, near, color);
            return Draw(texture, farArea, far, color);
        }
        Vec2 low = target.min, high = target.Max(), from = area.min, to = area.Max();
        Vertex corners[] = {{{low.x, high.y}, from, color},
                            {{high.x, high.y}, {to.x, from.y}, color},
                            {high, to, color},
                            {{low.x, low.y}, {from.x, to.y}, color}};
        // Corner 2 is the lower right one. Its texel is already set above, only its position still
        // has to move down.
        corners[2].position = {high.x, low.y};
        constexpr int order[] = {0, 1, 2, 0, 2, 3};
        Triangles(corners, order, &texture);
        return;
    }
    UseClip();
    // The upper left and lower right corners as seen locally. If they have changed sides on the
    // screen, the texture must be mirrored.
    Vec2 a = place.Apply({target.min.x, target.Max().y}), b = place.Apply({target.Max().x, target.min.y});
    int flip = (b.x < a.x ? SDL_FLIP_HORIZONTAL : 0) | (b.y < a.y ? SDL_FLIP_VERTICAL : 0);
    auto [low, size] = PixelsBetween(a, b);
    if (size.x <= 0 || size.y <= 0) return;
    const Texture* seen = &Seen(texture);
    Rect part = area;
    // Use a mipmap when drawing at half the size or less, but keep a spark of one pixel bright.
    Vec2 shown = scale ? *scale : std::min(size.x, size.y) > 1 ? size / part.size : Vec2(1);
    // At a fifth of the size, 0.2 grows to 0.4 and then to 0.8, so two halvings are used and an
    // area 100 wide becomes 25. The axis that shrinks less decides, which keeps its detail.
    for (; std::max(shown.x, shown.y) <= 0.5f; shown *= 2.0f) {
        seen = &seen->As(Texture::Half);
        part = {part.min * 0.5f, part.size * 0.5f};
    }
    for (int axis = 0; clip && !flip && axis < 2; ++axis) {  // SDL would stretch the whole texture before clipping
        float stretch = size[axis] / part.size[axis];
        if (size[axis] < 2048 || stretch < 1) continue;
        // Cuts at whole texels, so that the visible ones keep their place. With 64 texels on 4096
        // pixels and a clip from 1000 to 2000, texels 15 to 32 remain, drawn from 960 to 2048.
        float first = std::max(0.0f, std::floor((clip->min[axis] - low[axis]) / stretch));
        float last = std::min(part.size[axis], std::ceil((clip->Max()[axis] - low[axis]) / stretch));
        part.min[axis] += first;
        part.size[axis] = last - first;
        low[axis] += std::round(first * stretch);
        size[axis] = std::round((last - first) * stretch);
    }
    part = PixelsBetween(part.min, part.Max());
    SDL_Rect from{static_cast<int>(part.min.x), static_cast<int>(part.min.y), static_cast<int>(part.size.x),
                  static_cast<int>(part.size.y)};
    SDL_FRect to{low.x, low.y, size.x, size.y};
    constexpr float Large = 64 * 64;  // pixels
    SDL_Texture* source = seen->Uploaded(renderer);
    // The budget of this frame is used up. The graphic is left out and tries again when it is next
    // drawn.
    if (!source) return;
    // The scan of the pixels comes last, after the cheap tests. By now Uploaded has seen to it
    // that a deferred texture is painted.
    if (!flip && size != part.size && size.x * size.y >= Large && HasPlainRows(*seen, from))
        return StretchRows(renderer, *seen, from, to, tinted, clip);
    SDL_Color c = ToSdl(tinted);
    // SDL keeps these values with the texture, so they are set again for each copy.
    SDL_SetTextureColorMod(source, c.r, c.g, c.b);
    SDL_SetTextureAlphaMod(source, c.a);
    if (flip)
        SDL_RenderCopyExF(renderer, source, &from, &to, 0, nullptr, static_cast<SDL_RendererFlip>(flip));
    else
        SDL_RenderCopyF(renderer, source, &from, &to);
}

void Painter::Fill(const Rect& target, const Color& color) {
    Color tinted = color * tint;
    if (tinted.a <= 0) return;
    if (place.xy != 0 || place.yx != 0) {
        Vec2 low = target.min, high = target.Max();
        Vertex corners[] = {
            {low, {}, color}, {{high.x, low.y}, {}, color}, {high, {}, color}, {{low.x, high.y}, {}, color}};
        constexpr int order[] = {0, 1, 2, 0, 2, 3};
        Triangles(corners, order);
        return;
    }
    UseClip();
    Vec2 a = place.Apply(target.min), b = place.Apply(target.Max());
    // An empty area must be dropped before the size is raised to a full pixel, or it would show up
    // as a line.
    if (a.x == b.x || a.y == b.y) return;
    auto [low, size] = PixelsBetween(a, b);
    size = glm::max(size, 1.0f);  // A thin line, such as the caret of a text, stays visible in a small window.
    FillRect(renderer, {low.x, low.y, size.x, size.y}, ToSdl(tinted));
}

void Painter::Triangles(std::span<const Vertex> vertices, std::span<const int> indices, const Texture* texture) {
    UseClip();
    converted.clear();
    for (const Vertex& v : vertices) {
        Vec2 at = place.Apply(v.position);
        // SDL expects texture coordinates from 0 to 1. They also fit the grey and white variants,
        // which have the same size.
        Vec2 texel = texture ? v.texel / Vec2(texture->width, texture->height) : Vec2(0);
        converted.push_back({{at.x, at.y}, ToSdl(v.color * tint), {texel.x, texel.y}});
    }
    SDL_Texture* source = texture ? Seen(*texture).Uploaded(renderer) : nullptr;
    if (texture && !source) return;
    if (source) {
        // The vertices already carry the tinted colour, so what an earlier Draw left on the
        // texture must not be applied as well.
        SDL_SetTextureColorMod(source, 255, 255, 255);
        SDL_SetTextureAlphaMod(source, 255);
    }
    // FillRect may have switched blending off, which would affect triangles without a texture.
    SDL_SetRenderDrawBlendMode(renderer, SDL_BLENDMODE_BLEND);
    SDL_RenderGeometry(renderer, source, converted.data(), static_cast<int>(converted.size()), indices.data(),
                       static_cast<int>(indices.size()));
}
