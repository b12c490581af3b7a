/*
 * Turns an address into a picture by matching it against the patterns of a book and painting the
 * recipe's shapes with Cairo. WithoutFile() follows the chain of recipes, works out size and
 * border from the lowest one up, and fills in stars, sets and colours at once. Only the pixels
 * wait: the deferred texture holds its own copy of the resolved shapes and runs PaintShapes() when
 * they are needed. Canvas then paints the shapes onto one surface, each over the earlier ones.
 */
#include "Engine/Draw/Recipe.h"

#include <cairo.h>

#include <cmath>

#include "Engine/Assets/Assets.h"
#include "Engine/Draw/Around.h"
#include "Engine/Draw/Picture.h"
#include "Engine/Draw/Text.h"
#include "Engine/Json.h"
#include "Engine/Log.h"
#include "Engine/Numbers.h"

namespace {

// Returns the text that the pattern's star matches, or nullopt if the pattern doesn't match.
std::optional<std::string_view> Match(std::string_view pattern, std::string_view text) {
    // Only the first star is a wildcard; a later one has to occur literally in the text.
    size_t star = pattern.find('*');
    if (star == pattern.npos) return pattern == text ? std::optional(std::string_view()) : std::nullopt;
    std::string_view before = pattern.substr(0, star), after = pattern.substr(star + 1);
    // The length check keeps both ends from sharing characters: "ab*ba" must not match "aba",
    // where the subtraction below would wrap around.
    if (text.size() < before.size() + after.size() || !text.starts_with(before) || !text.ends_with(after))
        return std::nullopt;
    return text.substr(before.size(), text.size() - before.size() - after.size());
}

struct RecipeBook {
    static constexpr std::string_view File = "Pictures.json";
    Json all;

    RecipeBook() {
        Log::Guard(File, [&] {
            if (auto text = Service<Assets>().ReadFile(File)) all = Json::Parse(*text, File);
        });
    }

    // Both members are borrowed: the value points into the searched table, and the key into the
    // text passed to Find().
    struct Found {
        const Json* value = nullptr;
        std::string_view key;  // the text that the star matched
    };
    static Found Find(const Json& table, std::string_view text) {
        Found best;
        size_t length = 0;
        // For "1001", the pattern "1001" counts 4 matching characters, "1*" counts 1 and "*"
        // counts 0. The test for an empty best lets "*" win with its 0 when nothing else matches.
        // On a tie, the earlier entry stays.
        for (size_t i = 0; i < table.names.size(); ++i) {
            auto key = Match(table.names[i], text);
            size_t matching = text.size() - (key ? key->size() : 0);
            if (key && (!best.value || matching > length)) best = {&table.items[i], *key}, length = matching;
        }
        return best;
    }
    Found Find(std::string_view address) const { return Find(all["pictures"], address); }

    // Expands a string in one pass. Words taken from a set are appended as they are, so a star or
    // brace in them isn't expanded again. A "{" without a closing "}" is copied literally.
    std::string Fill(std::string_view words, std::string_view key) const {
        std::string filled;
        while (!words.empty()) {
            size_t end = words[0] == '{' ? words.find('}') : words.npos;
            if (end != words.npos) {
                std::string_view set = words.substr(1, end - 1);
                Found found = Find(all["sets"][set], key);
                if (!found.value) throw std::runtime_error(fmt::format("the set '{}' has nothing for '{}'", set, key));
                filled += Choose(found.value->text, key);
                words.remove_prefix(end + 1);
            } else {
                words[0] == '*' ? filled.append(key) : filled.append(1, words[0]);
                words.remove_prefix(1);
            }
        }
        return filled;
    }

    // Picks by remainder: with three words, key "2001" gives 2001 % 3 = 0, the first word, and
    // "2002" the second. The same key gives the same word on each call. Long keys may overflow the
    // number, which just wraps around because it is unsigned.
    static std::string_view Choose(std::string_view words, std::string_view key) {
        std::vector<std::string_view> choices;
        while (!words.empty()) {
            size_t end = std::min(words.find(' '), words.size());
            // Repeated spaces yield empty words, which would otherwise take part in the choice.
            if (end > 0) choices.push_back(words.substr(0, end));
            words.remove_prefix(std::min(end + 1, words.size()));
        }
        size_t number = 0;  // consecutive ids get different words
        for (char c : key)
            number = c >= '0' && c <= '9' ? number * 10 + static_cast<size_t>(c - '0')
                                          : number * 31 + static_cast<uint8_t>(c);
        return choices.empty() ? std::string_view() : choices[number % choices.size()];
    }
};

// ---- painting -------------------------------------------------------------------------------------------------------

using SurfacePtr = std::unique_ptr<cairo_surface_t, decltype(&cairo_surface_destroy)>;
SurfacePtr NewSurface(Vec2 size) {
    return {cairo_image_surface_create(CAIRO_FORMAT_ARGB32, static_cast<int>(size.x), static_cast<int>(size.y)),
            &cairo_surface_destroy};
}

// Expands a single margin to all four sides. A shape without a margin holds the float 0, the
// variant's first alternative.
std::array<float, 4> Margins(const Recipe::Shape& shape) {
    if (auto* one = std::get_if<float>(&shape.margin)) return {*one, *one, *one, *one};
    return std::get<1>(shape.margin);
}

// Throws on an unknown name; Resolve() calls it just for that check and drops the result.
Color Tone(std::string_view name) {
    Color color;
    if (!color.Parse(name)) throw std::runtime_error(fmt::format("'{}' is not a colour", name));
    return color;
}

struct Canvas {
    cairo_t* to;
    Vec2 size;

    void Use(const Color& c, float opacity = 1) const { cairo_set_source_rgba(to, c.r, c.g, c.b, c.a * opacity); }

    Rect Area(const Recipe::Shape& shape) const {
        auto margin = Margins(shape);
        // At least one pixel remains per side: a canvas 96 wide with margins of 60 would otherwise
        // get a width of -24.
        return {{margin[0], margin[1]}, glm::max(size - Vec2(margin[0] + margin[2], margin[1] + margin[3]), Vec2(1))};
    }

    void Outline(const Recipe::Shape& shape, const Rect& area, float round) const {
        // Fill() keeps its path for the edge, so a box without an edge leaves one behind, which
        // would join this outline.
        cairo_new_path(to);
        if (!shape.points.empty()) {
            for (Vec2 point : shape.points) {
                Vec2 at = area.min + point * area.size;
                cairo_line_to(to, at.x, at.y);
            }
        } else if (shape.rays > 0) {
            // Rays and gaps are equally wide: 4 rays give a turn of 45 degrees, with wedges of
            // that width centred at 0, 90, 180 and 270. The reach is the whole diagonal, twice the
            // way from the middle to a corner, so rays run past the area.
            float turn = Pi / static_cast<float>(shape.rays), reach = glm::length(area.size);
            for (int i = 0; i < shape.rays; ++i) {
                float angle = static_cast<float>(i) * turn * 2;
                Vec2 middle = area.Center();
                cairo_move_to(to, middle.x, middle.y);
                for (float side : {-0.5f, 0.5f})
                    cairo_line_to(to, middle.x + std::cos(angle + side * turn) * reach,
                                  middle.y + std::sin(angle + side * turn) * reach);
                cairo_close_path(to);
            }
            return;
        } else {
            // The radius is at most half the shorter side, or the corners would overlap: an area
            // of 96 by 40 with round 36 gets 20. Cairo joins the four arcs with straight lines.
            float r = std::min(round, std::min(area.size.x, area.size.y) / 2);
            Vec2 low = area.min + r, high = area.Max() - r;
            cairo_arc(to, high.x, low.y, r, -Pi / 2, 0);
            cairo_arc(to, high.x, high.y, r, 0, Pi / 2);
            cairo_arc(to, low.x, high.y, r, Pi / 2, Pi);
            cairo_arc(to, low.x, low.y, r, Pi, Pi * 3 / 2);
        }
        cairo_close_path(to);
    }

    void Fill(const Recipe::Shape& shape, const Rect& area) const {
        if (shape.fill.empty()) return;
        Vec2 middle = area.Center();
        std::unique_ptr<cairo_pattern_t, decltype(&cairo_pattern_destroy)> pattern(
            shape.glow ? cairo_pattern_create_radial(middle.x, middle.y, 0, middle.x, middle.y,
                                                     std::max(area.size.x, area.size.y) / 2)
                       : cairo_pattern_create_linear(0, area.min.y, 0, area.Max().y),
            &cairo_pattern_destroy);
        // Stops are spread evenly: three colours sit at 0, 0.5 and 1. The divisor is at least 1,
        // so that a single colour lands at 0 instead of dividing by zero, and fills the whole
        // shape.
        for (size_t i = 0; i < shape.fill.size(); ++i) {
            Color c = Tone(shape.fill[i]);
            cairo_pattern_add_color_stop_rgba(
                pattern.get(), static_cast<double>(i) / std::max<double>(1, static_cast<double>(shape.fill.size()) - 1),
                c.r, c.g, c.b, c.a);
        }
        cairo_set_source(to, pattern.get());
        cairo_fill_preserve(to);
    }

    void Box(const Recipe::Shape& shape) const {
        Rect area = Area(shape);
        // With shadow 8, eight copies extend beyond the area by 4.8 down to 0.6 pixels, all moved
        // down by 4, each with a quarter of the shadow colour's opacity. They add up where they
        // overlap, so the shadow is densest near the shape.
        for (float i = 0; i < shape.shadow; ++i) {  // stacked faint copies make a soft shadow
            float reach = shape.shadow - i;
            Outline(shape, {area.min - reach * 0.6f + Vec2(0, shape.shadow * 0.5f), area.size + reach * 1.2f},
                    shape.round + reach * 0.6f);
            Use(Tone("shadow"), 2 / shape.shadow);
            cairo_fill(to);
        }
        // The outline lies inside the shape and covers the fill's edge.
        float half = shape.edge.empty() ? 0 : shape.width / 2;
        // Cairo centres a stroke on its path. With width 6, the path moves in by 3 and the radius
        // shrinks by 3, so the stroke's outer rim keeps the requested size and rounding. Polygons
        // aren't inset; their stroke straddles the outline.
        if (shape.points.empty())
            Outline(shape, {area.min + half, area.size - half * 2}, std::max(0.0f, shape.round - half));
        else
            Outline(shape, area, 0);
        // Takes the full area rather than the inset one, so the gradient spans the shape including
        // its edge.
        Fill(shape, area);
        if (half <= 0) return;
        Use(Tone(shape.edge));
        cairo_set_line_width(to, shape.width);
        cairo_set_line_join(to, CAIRO_LINE_JOIN_ROUND);
        cairo_stroke(to);
    }

    void Glyph(const Recipe::Shape& shape) const {
        Rect area = Area(shape);
        TextBlock text(shape.glyph, false, {.size = 100, .bold = true, .width = {}, .height = {}});
        Vec2 ratio = area.size / glm::max(text.Ink().size, Vec2(1));
        // The smaller ratio fits the ink without distortion: 80 by 100 in an area of 160 by 160
        // gives min(2, 1.6) = 1.6.
        float scale = std::min(ratio.x, ratio.y);
        Vec2 corner = area.Center() - text.Ink().Center() * scale;
        // The glyph gets a surface of its own, so that PaintAround() works on the glyph alone and
        // not on shapes painted before it.
        SurfacePtr sticker = NewSurface(size);
        std::unique_ptr<cairo_t, decltype(&cairo_destroy)> on(cairo_create(sticker.get()), &cairo_destroy);
        cairo_translate(on.get(), corner.x, corner.y);
        cairo_scale(on.get(), scale, scale);
        text.Paint(on.get(), shape.fill.empty() ? Color() : Tone(shape.fill[0]));
        if (!shape.edge.empty()) PaintAround(sticker.get(), Tone(shape.edge), shape.width);
        if (shape.shadow > 0) PaintAround(sticker.get(), Tone("shadow").Fade(2), shape.shadow, true);
        cairo_set_source_surface(to, sticker.get(), 0, 0);
        cairo_paint(to);
    }

    void Paint(const Recipe::Shape& shape) const {
        bool veiled = shape.opacity < 1;
        // A group fades the finished shape as a whole; fading shadow, fill and edge separately
        // would let them show through each other. Pushing and popping a group also saves and
        // restores the state, so the rotation ends with the shape either way.
        veiled ? cairo_push_group(to) : cairo_save(to);
        if (shape.rotate != 0) {
            // Turns about the middle of the canvas, not of the shape's area, so a shape with
            // uneven margins also changes place.
            cairo_translate(to, size.x / 2, size.y / 2);
            cairo_rotate(to, shape.rotate * Pi / 180);
            cairo_translate(to, -size.x / 2, -size.y / 2);
        }
        shape.glyph.empty() ? Box(shape) : Glyph(shape);
        if (!veiled) return cairo_restore(to);
        cairo_pop_group_to_source(to);
        cairo_paint_with_alpha(to, shape.opacity);
    }
};

// Scales only what is measured in pixels. Points are fractions of the area, and glyphs are fitted
// to it, so both grow with the canvas.
void Enlarge(Recipe::Shape& shape, float scale) {
    auto margins = Margins(shape);
    for (float& side : margins) side *= scale;
    shape.margin = margins;
    for (float* length : {&shape.round, &shape.width, &shape.shadow}) *length *= scale;
}

struct Step {
    Recipe recipe;
    std::string key;
};

// The recipe for an address and those that it uses, in painting order.
std::vector<Step> Steps(const RecipeBook& book, std::string address, std::string key = {}) {
    std::vector<Step> steps;
    while (!address.empty()) {
        // The limit ends chains that lead back to themselves. The key is copied before the address
        // is overwritten, since it is a view into it.
        auto found = book.Find(address);
        if (!found.value || steps.size() > 8)
            throw std::runtime_error(fmt::format("there is no recipe for '{}' to use", address));
        if (!found.key.empty()) key = found.key;  // without a star, keep the key of the recipe that uses it
        steps.insert(steps.begin(), {FromJson<Recipe>(*found.value, {RecipeBook::File, true}), key});
        address = book.Fill(steps.front().recipe.use, key);
    }
    return steps;
}

// Replaces the stars and sets in a shape. It throws on a bad colour, so that painting, which comes later, can't fail.
Recipe::Shape Resolve(const RecipeBook& book, Recipe::Shape shape, std::string_view key) {
    shape.glyph = book.Fill(shape.glyph, key);
    for (std::string& color : shape.fill) Tone(color = book.Fill(color, key));
    if (!shape.edge.empty()) Tone(shape.edge = book.Fill(shape.edge, key));
    return shape;
}

// Runs later, from the deferred texture, so it depends only on its arguments and not on the steps
// they came from.
std::vector<uint32_t> PaintShapes(const std::vector<Recipe::Shape>& shapes, Vec2 size) {
    SurfacePtr surface = NewSurface(size);
    std::unique_ptr<cairo_t, decltype(&cairo_destroy)> to(cairo_create(surface.get()), &cairo_destroy);
    for (const Recipe::Shape& shape : shapes) Canvas{to.get(), size}.Paint(shape);
    return StraightAlpha(surface.get());
}

}  // namespace

// Checks only the address's own recipe; WithoutFile() can still throw if one that it uses is
// missing or a colour is bad.
bool Picture::KnownWithoutFile(std::string_view address) {
    return Service<RecipeBook>().Find(address).value != nullptr;
}

std::shared_ptr<Picture> Picture::WithoutFile(std::string_view address) {
    const auto& book = Service<RecipeBook>();
    if (!book.Find(address).value) return nullptr;
    auto steps = Steps(book, std::string(address));
    Vec2 size(160);
    std::array<float, 4> border{};
    for (size_t i = 0; i < steps.size(); ++i) {
        const Recipe& recipe = steps[i].recipe;
        size = glm::clamp(recipe.size.value_or(size * recipe.scale), Vec2(1), Vec2(2048));
        if (recipe.border) border = *recipe.border;
        // A scale applies to every recipe below, so scales multiply: if the top one has 3 and the
        // middle one 2, the bottom shapes grow 6 times. Without a size of its own, a recipe of
        // scale 2 over one of 96 by 96 becomes 192 by 192.
        for (size_t below = 0; below < i && recipe.scale != 1; ++below) {
            for (Recipe::Shape& shape : steps[below].recipe.shapes) Enlarge(shape, recipe.scale);
        }
    }
    std::vector<Recipe::Shape> shapes;
    for (const auto& [recipe, key] : steps) {
        for (const Recipe::Shape& shape : recipe.shapes) {
            Recipe::Shape resolved = Resolve(book, shape, key);
            // Drops a glyph whose text came out empty, because Paint() would take it for a box.
            if (shape.glyph.empty() || !resolved.glyph.empty()) shapes.push_back(std::move(resolved));
        }
    }
    auto picture = std::make_shared<Picture>();
    picture->texture = Texture::Deferred(static_cast<int>(size.x), static_cast<int>(size.y),
                                         [shapes = std::move(shapes), size] { return PaintShapes(shapes, size); });
    picture->area = {{0, 0}, {picture->texture->width, picture->texture->height}};
    picture->border = border;
    return picture;
}
