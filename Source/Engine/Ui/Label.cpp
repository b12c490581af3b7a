#include "Engine/Ui/Label.h"

#include <cairo.h>

#include <cmath>

#include "Engine/Assets/Assets.h"
#include "Engine/Draw/Around.h"
#include "Engine/Draw/Canvas.h"
#include "Engine/Draw/PaintBudget.h"
#include "Engine/Log.h"
#include "Engine/MainLoop.h"
#include "Engine/Scene/Stage.h"

REGISTER_COMPONENT(Label);

namespace {
// Whether the text may contain colour emoji. A false positive only means that its texture is shared less.
bool MayHoldEmoji(std::string_view text) {
    for (size_t i = 0; i + 2 < text.size(); ++i) {
        auto byte = [&](size_t at) { return static_cast<uint8_t>(text[at]); };
        if (byte(i) >= 0xF0) return true;                                                // from U+10000 on
        if (byte(i) == 0xE2 && byte(i + 1) >= 0x80 && byte(i + 2) >= 0xBC) return true;  // some of U+203C to U+2BFF
        if (byte(i) == 0xE2 && byte(i + 1) > 0x80) return true;                          // the rest
        if (byte(i) == 0xEF && byte(i + 1) == 0xB8 && byte(i + 2) == 0x8F) return true;  // the emoji variation selector
    }
    return false;
}

struct LabelStyle {
    float size = 36;
    Color color{0.1f, 0.1f, 0.15f, 1};
    Color outline{0, 0, 0, 0};
    bool bold = false, wrap = false;
    Label::Fit fit = Label::Fit::Overflow;
};

struct ThemeStyles {
    OrderedMap<std::string, LabelStyle> styles;

    ThemeStyles() {
        Log::Guard("Theme.json", [&] {
            auto text = Service<Assets>().ReadFile("Theme.json");
            Json theme = text ? Json::Parse(*text, "Theme.json") : Json();
            if (const Json* json = theme.Find("styles"))
                styles = FromJson<decltype(styles)>(*json, {"Theme.json", true});
        });
    }
};

LabelStyle StyleOf(const std::string& name) {
    if (name.empty()) return {};
    if (const LabelStyle* style = Service<ThemeStyles>().styles.Get(name)) return *style;
    Log::Once(LogLevel::Error, fmt::format("Theme.json has no text style '{}'", name));
    return {};
}
}  // namespace

void Label::Apply(const Authored& authored) {
    LabelStyle style = StyleOf(authored.style);
    size = authored.size.value_or(style.size);
    color = authored.color.value_or(style.color);
    outline = authored.outline.value_or(style.outline);
    bold = authored.bold.value_or(style.bold);
    wrap = authored.wrap.value_or(style.wrap);
    fit = authored.fit.value_or(style.fit);
    align = authored.align;
    vertical = authored.vertical;
    catchesHits = authored.catchesHits;
    layoutMarkup = authored.markup;
    if (authored.key.empty())
        SetText(authored.text);
    else
        Say(authored.key);
}

void Label::SetText(std::string value, bool withMarkup) {
    if (text == value && markup == withMarkup) return;
    text = std::move(value);
    markup = withMarkup;
    manyColors = markup || MayHoldEmoji(text);
    block = nullptr;
}

// ---- text layout ----------------------------------------------------------------------------------------------------

const TextBlock& Label::Block() const {
    Setting now{{.size = size, .bold = bold, .align = align, .width = {}, .height = {}}, {}};
    if (wrap || fit != Fit::Overflow) now.available = node.Size();
    if (wrap || fit == Fit::Cut) now.style.width = now.available.x;
    if (fit == Fit::Cut) {
        now.style.cut = true;
        if (wrap) now.style.height = now.available.y;
    }
    if (block && now == setting) return *block;

    setting = now;
    bands.clear();
    block = std::make_shared<TextBlock>(text, markup, now.style);
    wholeSize = block->Size();
    if (fit != Fit::Shrink) return *block;
    constexpr float smallest = 0.4f;
    auto fits = [&] { return block->Size().x <= now.available.x + 0.5f && block->Size().y <= now.available.y + 0.5f; };
    for (float part = 1; part > smallest && !fits();) {
        Vec2 over = now.available / glm::max(block->Size(), Vec2(1));
        part *= wrap ? 0.93f : std::min(0.99f, std::min(over.x, over.y));
        TextStyle smaller = now.style;
        smaller.size = size * std::max(part, smallest);
        block = std::make_shared<TextBlock>(text, markup, smaller);
    }
    return *block;
}

Vec2 Label::Corner(const TextBlock& shown) const {
    Rect available = node.LocalRect();
    Vec2 free = available.size - shown.Size();
    float x = align == Align::Left ? 0 : align == Align::Right ? free.x : free.x / 2;
    float y = vertical == Vertical::Top ? 0 : vertical == Vertical::Bottom ? free.y : free.y / 2;
    return {available.min.x + x, available.Max().y - y};
}

Vec2 Label::PreferredSize() const {
    Block();
    return wholeSize;
}

std::string Label::LinkAt(Vec2 world) const {
    const TextBlock& shown = Block();
    return shown.LinkAt((node.ToLocal(world) - Corner(shown)) * Vec2(1, -1));
}

Rect Label::CaretAt(size_t index) const {
    const TextBlock& shown = Block();
    Rect caret = shown.CaretAt(index);
    Vec2 corner = Corner(shown);
    return {{corner.x + caret.min.x, corner.y - caret.Max().y}, caret.size};
}

size_t Label::IndexAt(Vec2 local) const {
    const TextBlock& shown = Block();
    return shown.IndexAt((local - Corner(shown)) * Vec2(1, -1));
}

// ---- painting -------------------------------------------------------------------------------------------------------

namespace {

constexpr float BandHeight = 1024, WidestBand = 8192;  // pixels
constexpr float OutlinePart = 0.08f;                   // as a fraction of the font size

struct PaintedTexts {  // a cache shared by labels with the same text
    std::unordered_map<std::string, std::shared_ptr<Texture>> textures;
    size_t pixels = 0, limit = 8'000'000;
    std::string scene;

    // Unused textures are evicted when the cache is full, and in a new scene, which shows other texts.
    void Add(const std::string& key, const std::shared_ptr<Texture>& texture) {
        textures[key] = texture;
        pixels += texture->Pixels().size();
        bool isNewScene = std::exchange(scene, Service<Stage>().ActiveScene()) != Service<Stage>().ActiveScene();
        if (pixels <= limit && !isNewScene) return;
        std::erase_if(textures, [](const auto& entry) { return entry.second.use_count() == 1; });
        pixels = 0;
        for (const auto& [name, kept] : textures) pixels += kept->Pixels().size();
        limit = std::max<size_t>(8'000'000, pixels * 2);
    }
};

}  // namespace

void Label::Split(const TextBlock& shown) {
    float reach = outline.a > 0 ? size * OutlinePart * 2 : 0;
    Vec2 low = glm::floor((shown.Ink().min - reach) * look.scale - 1.0f);
    Vec2 high = glm::ceil((shown.Ink().Max() + reach) * look.scale + 1.0f);
    float width = std::min(high.x - low.x, WidestBand);
    for (float y = low.y; y < high.y; y += BandHeight)
        bands.push_back({{{low.x, y}, {width, std::min(BandHeight, high.y - y)}}, nullptr});
}

std::shared_ptr<Texture> Label::Paint(const TextBlock& shown, size_t band) const {
    std::string key =
        fmt::format("{}|{}|{}|{}|{}|{}|{}|{}|{}|{}|{}|{}", band, look.scale, size, bold, markup,
                    static_cast<int>(align), static_cast<int>(fit), setting.available.x,
                    fit != Fit::Overflow ? setting.available.y : 0, look.color.Html(), look.outline.Html(), text);
    auto& painted = Service<PaintedTexts>();
    if (auto it = painted.textures.find(key); it != painted.textures.end()) return it->second;

    const Rect& area = bands[band].area;
    int width = static_cast<int>(area.size.x), height = static_cast<int>(area.size.y);
    std::unique_ptr<cairo_surface_t, decltype(&cairo_surface_destroy)> surface(
        cairo_image_surface_create(CAIRO_FORMAT_ARGB32, width, height), &cairo_surface_destroy);
    std::unique_ptr<cairo_t, decltype(&cairo_destroy)> to(cairo_create(surface.get()), &cairo_destroy);
    cairo_translate(to.get(), -area.min.x, -area.min.y);
    cairo_scale(to.get(), look.scale, look.scale);
    shown.Paint(to.get(), look.color);
    if (look.outline.a > 0) {
        // The outline would shine through strokes that are thinner than about a pixel, and turn white text grey. So
        // small text is painted over itself: the smaller it is, the more opaquely.
        constexpr float Largest = 23, Smallest = 16;  // line heights in pixels
        float opacity = (Largest - shown.CaretAt(0).size.y * look.scale) / (Largest - Smallest);
        cairo_identity_matrix(to.get());
        cairo_set_source_surface(to.get(), surface.get(), 0, 0);
        cairo_paint_with_alpha(to.get(), std::clamp(opacity, 0.0f, 1.0f));
        PaintAround(surface.get(), look.outline, size * OutlinePart * look.scale);
    }
    auto texture = std::make_shared<Texture>(width, height, StraightAlpha(surface.get()));
    painted.Add(key, texture);
    return texture;
}

// The factor from a new text's scale to the one at which it will probably rest: that of its canvas. Most screens open
// with an animation, and painting their texts for its first frame and again after its last would take twice as long.
static float ScaleAtRest(const Node& node) {
    const Canvas* canvas = node.GetAbove<Canvas>();
    float factor = canvas ? canvas->node.World().Scale().x / node.World().Scale().x : 1;
    return factor > 0.7f && factor < 2 ? factor : 1;
}

void Label::Draw(Painter& painter) {
    if (text.empty()) return;
    // Texts far outside the view, as in a long scroll area, aren't even laid out. None is longer than this.
    float longest = size * static_cast<float>(text.size());
    Rect area = node.LocalRect();
    if (!painter.Visible({area.min - longest, area.size + longest * 2})) return;

    const TextBlock& shown = Block();
    Vec2 sides = glm::abs(painter.place.Scale());
    float scale = std::max(sides.x, sides.y);
    if (std::min(sides.x, sides.y) * size < 1) return;  // Also when one side is scaled to 0.

    // Single-colour text is painted white and tinted when drawn; multi-colour text is painted in its colours.
    bool mixed = manyColors || (outline.a > 0 && outline.r + outline.g + outline.b > 0);
    Look now{scale, mixed ? Color{color.r, color.g, color.b, 1} : Color(), outline};
    // While its scale is changing the texture is stretched; it is repainted once the scale is stable.
    bool rests = std::abs(scale - std::exchange(lastScale, scale)) <= scale * 0.001f;
    float ratio = scale / std::max(look.scale, 1e-6f);
    if (rests ? std::abs(ratio - 1) < 0.001f : ratio > 0.5f && ratio < 1.4f) now.scale = look.scale;
    if (look.scale == 0) now.scale = scale * ScaleAtRest(node);
    // A text that changes is replaced at once, so that it doesn't flicker.
    auto& budget = Service<PaintBudget>();
    PaintBudget::Exemption exemption(budget, look.scale != 0);
    if (bands.empty() || !(now == look)) {
        look = now;
        bands.clear();
        Split(shown);
    }

    Vec2 corner = Corner(shown);
    if (look.scale == now.scale && painter.place.xy == 0) {  // snap to whole pixels
        Vec2 pixel = painter.place.Apply(corner);
        corner += (glm::round(pixel) - pixel) / Vec2(painter.place.xx, painter.place.yy);
    }
    Color tone = mixed ? Color{1, 1, 1, color.a} : color;
    for (size_t i = 0; i < bands.size(); ++i) {
        Band& band = bands[i];
        Vec2 extent = band.area.size / look.scale;
        Rect target{{corner.x + band.area.min.x / look.scale, corner.y - band.area.min.y / look.scale - extent.y},
                    extent};
        if (!painter.Visible(target)) continue;
        if (!band.texture) {
            float pixels = band.area.size.x * band.area.size.y;
            if (!budget.Affords(pixels)) {
                look = {};
                return bands.clear();
            }
            band.texture = Paint(shown, i);
            budget.Spend(pixels);
        }
        painter.Draw(*band.texture, {{0, 0}, band.area.size}, target, tone);
    }
}
