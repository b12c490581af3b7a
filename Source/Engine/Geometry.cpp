/*
 * Implements the arithmetic of rectangles, transforms and colours. An Affine holds the images of
 * the x axis (xx, xy) and the y axis (yx, yy) and the translation (x, y), and the other transform
 * functions build on that layout. Colour names live in one ColorNames service, which loads
 * Theme.json when it is constructed; NameColor adds to it, and Color::Parse looks names up there.
 */
#include "Engine/Geometry.h"

#include <charconv>
#include <cmath>

#include "Engine/Assets/Assets.h"
#include "Engine/Json.h"
#include "Engine/Log.h"
#include "Engine/MainLoop.h"
#include "Engine/Numbers.h"

Rect Rect::Intersect(const Rect& other) const {
    Vec2 low = glm::max(min, other.min), high = glm::min(Max(), other.Max());
    // Without an overlap, high lies below low on some axis, and that side becomes 0 instead of
    // negative.
    return {low, glm::max(high - low, Vec2(0))};
}

Affine Affine::Make(Vec2 position, float degrees, Vec2 scale) {
    float radians = degrees * Pi / 180;
    float c = degrees == 0 ? 1 : std::cos(radians), s = degrees == 0 ? 0 : std::sin(radians);
    return {c * scale.x, s * scale.x, -s * scale.y, c * scale.y, position.x, position.y};
}

Rect Affine::Around(const Rect& area) const {
    Vec2 middle = Apply(area.Center()), half = area.size * 0.5f;
    // Absolute values give the farthest reach of the four corners without transforming each. A 4
    // by 2 area turned by 90 degrees has half (2, 1) and reach (1, 2), so its bounds are 2 by 4.
    Vec2 reach(std::abs(xx * half.x) + std::abs(yx * half.y), std::abs(xy * half.x) + std::abs(yy * half.y));
    return {middle - reach, reach * 2.0f};
}

Affine Affine::operator*(const Affine& inner) const {
    // The product applies inner first: each of its axes, and its translation, is mapped by this
    // transform.
    Vec2 right = ApplyVector({inner.xx, inner.xy}), up = ApplyVector({inner.yx, inner.yy}),
         at = Apply({inner.x, inner.y});
    return {right.x, right.y, up.x, up.y, at.x, at.y};
}

Affine Affine::Inverse() const {
    float determinant = xx * yy - xy * yx;
    if (determinant == 0) return {0, 0, 0, 0, 0, 0};
    Affine result{yy / determinant, -xy / determinant, -yx / determinant, xx / determinant, 0, 0};
    // The translation has to be undone before the turn and scale, so it passes through the
    // inverted axes with its sign changed.
    Vec2 at = result.ApplyVector({-x, -y});
    result.x = at.x;
    result.y = at.y;
    return result;
}

float Affine::Degrees() const { return std::atan2(xy, xx) * 180 / Pi; }

Vec2 Affine::Scale() const {
    // A mirrored transform doesn't tell which axis was flipped, so y gets the sign. Scale (-1, 1)
    // without a turn comes back as (1, -1) with 180 degrees, which is the same transform.
    float mirrored = xx * yy - xy * yx < 0 ? -1.0f : 1.0f;
    return {std::hypot(xx, xy), mirrored * std::hypot(yx, yy)};
}

namespace {
struct ColorNames {
    std::map<std::string, Color, std::less<>> colors;
    // Stays true if parsing stops with an exception. A theme file that doesn't exist isn't broken,
    // but one without names is.
    bool isBroken = true;

    ColorNames() {
        Log::Guard("Theme.json", [&] {
            auto text = Service<Assets>().ReadFile("Theme.json");
            Json theme = text ? Json::Parse(*text, "Theme.json") : Json();
            isBroken = text && theme.names.empty();
            for (size_t i = 0; i < theme.names.size(); ++i) {
                const std::string &name = theme.names[i], &value = theme.items[i].text;
                if (name == "styles") continue;  // Label reads the text styles.
                // An alias finds only names that stand before it. Parse gets only texts with '#',
                // because for a name it would ask for this service while it is still being
                // constructed. A bad value leaves the name white.
                Color color;
                auto known = colors.find(value);  // a name may be an alias of another
                if (known != colors.end())
                    color = known->second;
                else if (!value.starts_with('#') || !color.Parse(value))
                    Log::Error("Theme.json: '{}' is not a colour", value);
                colors.insert_or_assign(name, color);
            }
        });
    }
};
}  // namespace

void NameColor(std::string name, Color color) { Service<ColorNames>().colors.insert_or_assign(std::move(name), color); }

Color Color::Rgb(uint32_t rrggbb, float alpha) {
    auto part = [&](int shift) { return static_cast<float>((rrggbb >> shift) & 255) / 255.0f; };
    return {part(16), part(8), part(0), alpha};
}

bool Color::Parse(std::string_view text) {
    if (!text.starts_with('#')) {
        if (!HasLoop()) return false;
        const auto& [names, isBroken] = Service<ColorNames>();
        auto it = names.find(text);
        if (it != names.end())
            *this = it->second;
        else if (isBroken)  // Different names stay distinguishable.
            *this = Rgb(static_cast<uint32_t>(std::hash<std::string_view>()(text)) & 0xFFFFFF);
        return it != names.end() || isBroken;
    }
    text.remove_prefix(1);
    uint32_t value = 0;
    auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value, 16);
    // Checking the end rejects trailing characters that aren't hexadecimal. With 8 digits the last
    // two are the alpha: "#FF800080" gives FF8000 and 128 / 255. On failure the colour stays as it
    // was.
    if (error != std::errc() || end != text.data() + text.size() || (text.size() != 6 && text.size() != 8))
        return false;
    *this = text.size() == 6 ? Rgb(value) : Rgb(value >> 8, static_cast<float>(value & 255) / 255.0f);
    return true;
}

std::string Color::Html() const {
    // Clamped, because 1.2 would give 306, which takes three hexadecimal digits.
    auto part = [](float value) { return RoundToInt(std::min(std::max(value, 0.0f), 1.0f) * 255); };
    return fmt::format("{:02X}{:02X}{:02X}{:02X}", part(r), part(g), part(b), part(a));
}

Color Lerp(const Color& a, const Color& b, float t) {
    return {Lerp(a.r, b.r, t), Lerp(a.g, b.g, t), Lerp(a.b, b.b, t), Lerp(a.a, b.a, t)};
}
