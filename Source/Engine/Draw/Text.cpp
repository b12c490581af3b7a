/*
 * Turns text, with or without markup, into a Pango layout that is measured once at a fixed font
 * size and painted with Cairo at the block's scale. The constructor splits markup into plain text,
 * attributes and link ranges, lays that out and stores the measured boxes. Painting, link and
 * caret methods then read this layout: points are divided by the scale on the way in, boxes
 * multiplied by it on the way out. Bold is just a mark on the text, which Paint makes visible by
 * growing the painted pixels afterwards.
 */
#include "Engine/Draw/Text.h"

#include <hb-ot.h>
#include <pango/pangocairo.h>

#include <cmath>

#include "Engine/Log.h"
#include "Engine/MainLoop.h"
#include "Engine/Numbers.h"

namespace {

constexpr const char *Family = "WenQuanYi Micro Hei", *EmojiFamily = "Noto Color Emoji";

// All text is laid out at this font size and scaled from there, because Pango needs milliseconds for every further size
// of a font, and measures each of its characters again.
constexpr float LayoutSize = 100;

template <class T>
std::shared_ptr<T> Hold(T* object) {
    // A shared_ptr calls its deleter even for a null pointer, and Check gets null when no font can
    // be loaded.
    return {object, [](T* held) {
                if (held) g_object_unref(held);
            }};
}

struct Fonts {
    std::shared_ptr<PangoContext> context = Hold(pango_font_map_create_context(pango_cairo_font_map_get_default()));

    Fonts() {
        // Without hinting, text scales linearly, so it is measured once and painted at any scale.
        cairo_font_options_t* options = cairo_font_options_create();
        cairo_font_options_set_hint_style(options, CAIRO_HINT_STYLE_NONE);
        cairo_font_options_set_hint_metrics(options, CAIRO_HINT_METRICS_OFF);
        cairo_font_options_set_antialias(options, CAIRO_ANTIALIAS_GRAY);
        pango_cairo_context_set_font_options(context.get(), options);
        cairo_font_options_destroy(options);
        // Positions rounded at the layout size would become uneven gaps once the text is scaled
        // down.
        pango_context_set_round_glyph_positions(context.get(), FALSE);

        Check(Family);
        Check(EmojiFamily);  // used automatically as a fallback font
    }
    // Pango answers with the closest font it has, so the name inside the font file tells whether
    // the wanted one was found. If nothing loads, the name stays "none" and the error is logged
    // too.
    void Check(const std::string& family) {
        PangoFontDescription* wanted = pango_font_description_from_string(family.c_str());
        pango_font_description_set_absolute_size(wanted, LayoutSize * PANGO_SCALE);
        auto font = Hold(pango_context_load_font(context.get(), wanted));
        pango_font_description_free(wanted);
        char name[100] = "none";
        unsigned size = sizeof name;
        if (font) {  // Pango's own description has the name in the user's language.
            hb_face_t* face = hb_font_get_face(pango_font_get_hb_font(font.get()));
            hb_ot_name_get_utf8(face, HB_OT_NAME_ID_FONT_FAMILY, HB_LANGUAGE_INVALID, &size, name);
        }
        if (family != name)
            Log::Once(LogLevel::Error, fmt::format("the font '{}' is not installed, using '{}'", family, name));
    }
};

uint16_t Part(float value) { return ToWhole<uint16_t>(value * 65535.0f); }
int Units(float value) { return ToWhole<int>(value * PANGO_SCALE); }
// Converts from Pango units, 1024 to a layout unit: with a scale of 0.36, a width of 102400 is 100
// in the layout and 36 in the result.
Rect Box(const PangoRectangle& r, float scale) {
    scale /= PANGO_SCALE;
    return {Vec2(r.x, r.y) * scale, Vec2(r.width, r.height) * scale};
}

// ---- bold text ------------------------------------------------------------------------------------------------------

// The font has no bold weight, and the one that Cairo makes up closes the gaps in dense characters such as 量. So bold
// text grows by these parts of its size on each side: less in height, where the gaps are narrow.
constexpr float BoldAcross = 0.02f, BoldAlong = 0.008f;

// Nothing has a line above it, so this attribute only marks the text.
PangoAttribute* MarkBold() { return pango_attr_overline_color_new(0, 0, 0); }

// Emoji have no weight.
bool IsBoldText(const PangoLayoutRun& run) {
    bool isBold = false;
    for (const GSList* at = run.item->analysis.extra_attrs; at; at = at->next)
        isBold |= static_cast<const PangoAttribute*>(at->data)->klass->type == PANGO_ATTR_OVERLINE_COLOR;
    if (!isBold) return false;
    // This is the font that Pango chose for the run, so emoji from the fallback font are
    // recognised.
    PangoFontDescription* font = pango_font_describe(run.item->analysis.font);
    bool isEmoji = pango_font_description_get_family(font) == std::string_view(EmojiFamily);
    // The family name belongs to the description, so the comparison has to come before this.
    pango_font_description_free(font);
    return !isEmoji;
}

// One for each line, unless emoji or thin text divide it.
std::vector<Rect> BoldAreas(PangoLayout* layout) {
    // Neighbouring runs are joined because Grow reaches a little beyond its area: two areas side
    // by side would thicken the pixels at their seam twice.
    std::vector<Rect> areas;
    std::unique_ptr<PangoLayoutIter, decltype(&pango_layout_iter_free)> at(pango_layout_get_iter(layout),
                                                                           &pango_layout_iter_free);
    do {
        const PangoLayoutRun* run = pango_layout_iter_get_run_readonly(at.get());
        // The iterator gives a null run at the end of a line. The continue jumps to the loop's
        // condition, so the iterator still advances.
        if (!run || !IsBoldText(*run)) continue;
        PangoRectangle area;
        pango_layout_iter_get_run_extents(at.get(), nullptr, &area);
        // Scale 1 keeps the box in layout units, which are also the user space in which Paint
        // converts it.
        Rect box = Box(area, 1);
        // A run joins the last area if both have the same top and the gap is at most 0.1 units. An
        // area that ends at 250 takes in a run that starts at 250.05, while a run on the next line
        // has another top and starts a new area.
        bool continues = !areas.empty() && areas.back().min.y == box.min.y && areas.back().Max().x >= box.min.x - 0.1f;
        if (continues)
            areas.back().size.x = box.Max().x - areas.back().min.x;
        else
            areas.push_back(box);
    } while (pango_layout_iter_next_run(at.get()));
    return areas;
}

struct Distance {  // In whole pixels and 256ths of the next one.
    ptrdiff_t bytes, next;
    uint16_t part;
    // For 2.25 pixels of 4 bytes, bytes is 8, next is 12 and part is 64. Since next is computed
    // from bytes, bytes must stay declared before it.
    Distance(float pixels, ptrdiff_t pixelBytes)
        : bytes(ToWhole<int>(pixels) * pixelBytes),
          next(bytes + pixelBytes),
          part(ToWhole<uint16_t>((pixels - std::floor(pixels)) * 256)) {}
};

// Raises each byte of a row to those at these distances to its sides, above and below. Compilers vectorise this.
void RaiseRow(uint8_t* __restrict to, const uint8_t* __restrict from, ptrdiff_t width, Distance across,
              Distance along) {
    // Blends the brighter neighbour at the whole distance with the brighter one a pixel further.
    // With part 64, values of 200 and 100 give (200 * 192 + 100 * 64) >> 8 = 175. The weights add
    // up to 256, so the sum is at most 255 * 256 = 65280 and fits into 16 bits.
    auto around = [from](ptrdiff_t x, const Distance& away) {
        auto near = static_cast<uint16_t>(std::max(from[x - away.bytes], from[x + away.bytes]) * (256 - away.part)),
             next = static_cast<uint16_t>(std::max(from[x - away.next], from[x + away.next]) * away.part);
        return static_cast<uint8_t>(static_cast<uint16_t>(near + next) >> 8);
    };
    // The byte itself takes part in the maximum, so nothing gets fainter. Neighbours are whole
    // pixels away, so a channel is compared with the same channel, and premultiplied colours stay
    // at or below their alpha.
    for (ptrdiff_t x = 0; x < width; ++x) to[x] = std::max(from[x], std::max(around(x, across), around(x, along)));
}

// Grows what is painted in an area of the surface.
void Grow(cairo_surface_t* surface, const Rect& area, Vec2 by) {
    auto edge = [](float at, int most) { return std::clamp(ToWhole<int>(at), 0, most); };
    // The area is widened by the growth and a little more, for fractions of pixels, then clamped
    // to the surface. An area entirely outside ends up empty and is skipped.
    int left = edge(area.min.x - by.x - 1, cairo_image_surface_get_width(surface)),
        right = edge(area.Max().x + by.x + 2, cairo_image_surface_get_width(surface)),
        top = edge(area.min.y - by.y - 1, cairo_image_surface_get_height(surface)),
        bottom = edge(area.Max().y + by.y + 2, cairo_image_surface_get_height(surface));
    if (left >= right || top >= bottom) return;
    // The width is in bytes, the rows are in pixels.
    ptrdiff_t width = 4 * (right - left), rows = bottom - top, stride = cairo_image_surface_get_stride(surface);
    unsigned char* pixels = cairo_image_surface_get_data(surface) + top * stride + 4 * left;

    Distance across(by.x, 4);
    // The margin lets RaiseRow look beyond the sides without checks: a width of 400 bytes with
    // across.next at 12 gives lines of 424 bytes.
    ptrdiff_t line = width + 2 * across.next;  // The copy has an empty margin.
    Distance along(by.y, line);
    std::vector<uint8_t> copy(static_cast<size_t>(line * rows + 2 * along.next));
    // Skips the empty rows above and the left margin. The furthest reads, along.next before the
    // first row and after the last, still hit the zeroed margin.
    uint8_t* first = copy.data() + along.next + across.next;
    for (ptrdiff_t y = 0; y < rows; ++y) std::copy_n(pixels + y * stride, width, first + y * line);
    // Reads from the copy, because rows that were already grown would otherwise feed into the rows
    // below them.
    for (ptrdiff_t y = 0; y < rows; ++y) RaiseRow(pixels + y * stride, first + y * line, width, across, along);
}

// ---- markup ---------------------------------------------------------------------------------------------------------

// Splits markup into plain text and Pango attributes.
struct MarkupReader {
    std::string plain;
    // Borrowed from the caller, who keeps the list alive while reading.
    PangoAttrList* attributes;
    float scale;  // of the laid out text
    struct Open {
        // Views into the markup, which must outlive the reader; the constructor copies the link
        // ids out.
        std::string_view tag, value;
        size_t begin;
    };
    std::vector<Open> open;
    std::vector<std::pair<Open, size_t>> links;  // with their end offsets

    // Tag and Entity return how many bytes they used, or 0 if the text starts with neither; then
    // one byte is copied as it is. So each round consumes something and the loop ends. Tags left
    // open are closed at the end of the text, the innermost first.
    void Read(std::string_view text) {
        while (!text.empty()) {
            size_t length = Tag(text);
            if (!length) length = Entity(text);
            if (!length) plain += text[0], length = 1;
            text.remove_prefix(length);
        }
        while (!open.empty()) Close(open.size() - 1);
    }

  private:
    static constexpr std::string_view Tags[] = {"color", "size", "b", "i", "u", "s", "link"};

    size_t Tag(std::string_view text) {
        // For "<size=40>" the end is 8, the tag "size", the value "40" and the result 9. Without a
        // closing bracket the result is 0, and Read shows the "<" as text.
        size_t end = text[0] == '<' ? text.find('>') : text.npos;
        if (end == text.npos) return 0;
        std::string_view tag = text.substr(1, end - 1), value;
        bool closes = tag.starts_with('/');
        if (closes) tag.remove_prefix(1);
        if (size_t equals = tag.find('='); equals != tag.npos) {
            value = tag.substr(equals + 1);
            if (value.size() > 1 && value.front() == '"' && value.back() == '"')
                value = value.substr(1, value.size() - 2);
            tag = tag.substr(0, equals);
        }
        if (tag == "br" || tag == "br/") {
            plain += '\n';
        } else if (std::ranges::find(Tags, tag) == std::end(Tags)) {
            return 0;
        } else if (!closes) {
            open.push_back({tag, value, plain.size()});
        } else {
            // Closes the latest open tag of this name, even if others were opened after it: in
            // "<b><i>x</b>y" the italics go on through y. A closing tag without an open one
            // vanishes without effect.
            auto last = std::find_if(open.rbegin(), open.rend(), [&](const Open& o) { return o.tag == tag; });
            if (last != open.rend()) Close(static_cast<size_t>(open.rend() - last) - 1);
        }
        return end + 1;
    }

    size_t Entity(std::string_view text) {
        // The result is not read again, so "&amp;lt;" becomes the text "&lt;" and not "<".
        for (auto [name, character] : {std::pair{"&lt;", '<'}, {"&gt;", '>'}, {"&amp;", '&'}}) {
            if (text.starts_with(name)) return plain += character, std::string_view(name).size();
        }
        return 0;
    }

    void Close(size_t index) {
        // A copy, since erasing the entry would invalidate a reference to it.
        Open tag = open[index];
        open.erase(open.begin() + static_cast<ptrdiff_t>(index));
        // The attribute covers the plain text added since the tag was opened, in bytes. The list
        // takes ownership of it.
        auto add = [&](PangoAttribute* attribute) {
            attribute->start_index = static_cast<guint>(tag.begin);
            attribute->end_index = static_cast<guint>(plain.size());
            pango_attr_list_insert_before(attributes, attribute);  // inner tags end first and must win
        };
        if (tag.tag == "color") {
            Color c;
            // An unknown colour leaves the text in the surrounding colour; the tag itself is still
            // removed.
            if (!c.Parse(tag.value)) return;
            add(pango_attr_foreground_new(Part(c.r), Part(c.g), Part(c.b)));
            // Pango takes an alpha of 0 as not set and would use the alpha of the text colour, so
            // full transparency is stored as 1 of 65535.
            if (c.a < 1) add(pango_attr_foreground_alpha_new(std::max<uint16_t>(1, Part(c.a))));
        } else if (tag.tag == "size") {
            bool percent = tag.value.ends_with('%');
            if (percent) tag.value.remove_suffix(1);
            auto number = ParseNumber<float>(tag.value);
            // The limit of 5000 layout units also keeps the conversion to Pango units well within
            // an int. Percentages refer to the block's size, not to an enclosing size tag: 150% is
            // 150 units. A plain 40 in a block of size 36 becomes 40 / 0.36 = 111.1 units, which
            // the scale turns back into 40.
            constexpr float Largest = 50 * LayoutSize;
            if (number && *number > 0)
                add(pango_attr_size_new_absolute(
                    Units(std::min(percent ? LayoutSize * *number / 100 : *number / scale, Largest))));
        } else if (tag.tag == "b") {
            add(MarkBold());
        } else if (tag.tag == "i") {
            add(pango_attr_style_new(PANGO_STYLE_ITALIC));
        } else if (tag.tag == "u") {
            add(pango_attr_underline_new(PANGO_UNDERLINE_SINGLE));
        } else if (tag.tag == "s") {
            add(pango_attr_strikethrough_new(TRUE));
        } else if (tag.tag == "link") {
            // Links get no attribute, so they look like the text around them unless other tags
            // style them.
            links.emplace_back(tag, plain.size());
        }
    }
};

}  // namespace

// A size of 36 gives a scale of 0.36. The clamp keeps the scale from becoming zero, because
// widths, heights and points are divided by it.
TextBlock::TextBlock(std::string_view text, bool markup, const TextStyle& style)
    : layout(Hold(pango_layout_new(Service<Fonts>().context.get()))),
      scale(std::clamp(style.size, 0.1f, 1000.0f) / LayoutSize) {
    PangoFontDescription* font = pango_font_description_new();
    pango_font_description_set_family_static(font, Family);
    pango_font_description_set_absolute_size(font, LayoutSize * PANGO_SCALE);
    pango_layout_set_font_description(layout.get(), font);
    pango_font_description_free(font);

    // The layout takes its own reference to the list, so this one can go at the end of the
    // constructor.
    std::unique_ptr<PangoAttrList, decltype(&pango_attr_list_unref)> attributes(pango_attr_list_new(),
                                                                                &pango_attr_list_unref);
    MarkupReader reader{.plain = {}, .attributes = attributes.get(), .scale = scale, .open = {}, .links = {}};
    if (markup)
        reader.Read(text);
    else
        reader.plain = text;
    for (const auto& [tag, end] : reader.links) links.push_back({tag.begin, end, std::string(tag.value)});
    // Pango needs valid UTF-8. GLib puts a replacement character in place of invalid bytes.
    if (!g_utf8_validate_len(reader.plain.data(), reader.plain.size(), nullptr)) {
        char* valid = g_utf8_make_valid(reader.plain.data(), static_cast<gssize>(reader.plain.size()));
        reader.plain = valid;
        g_free(valid);
    }
    pango_layout_set_text(layout.get(), reader.plain.data(), static_cast<int>(reader.plain.size()));
    // A new attribute covers the whole text unless it is given a range, so this is the same as a
    // <b> around everything.
    if (style.bold) pango_attr_list_insert(attributes.get(), MarkBold());
    pango_attr_list_insert(attributes.get(), pango_attr_insert_hyphens_new(FALSE));  // a broken word gains no hyphen
    pango_layout_set_attributes(layout.get(), attributes.get());

    // In the order of TextAlign, whose value is the index.
    constexpr PangoAlignment alignments[] = {PANGO_ALIGN_LEFT, PANGO_ALIGN_CENTER, PANGO_ALIGN_RIGHT};
    pango_layout_set_alignment(layout.get(), alignments[static_cast<size_t>(style.align)]);
    // Otherwise Pango would take the direction from the text, and right-to-left text would swap
    // left and right alignment.
    pango_layout_set_auto_dir(layout.get(), FALSE);
    pango_layout_set_spacing(layout.get(), Units(LayoutSize * 0.15f));  // between lines
    constexpr float Rounding = 0.05f;  // a text still fits into the box that was measured for it
    if (style.width) {
        // A width of 180 at scale 0.36 is 500 layout units. Negative widths become 0, as Pango
        // would read them as no limit.
        pango_layout_set_width(layout.get(), Units(std::max(*style.width, 0.0f) / scale + Rounding));
        pango_layout_set_wrap(layout.get(), PANGO_WRAP_WORD_CHAR);
    }
    if (style.cut) {
        pango_layout_set_ellipsize(layout.get(), PANGO_ELLIPSIZE_END);
        // Pango reads a negative height as a number of lines and 0 as a single line, hence at
        // least 1. Without a height, its default cuts each paragraph to one line.
        if (style.height) pango_layout_set_height(layout.get(), std::max(1, Units(*style.height / scale + Rounding)));
    }

    PangoRectangle inked, logical;
    pango_layout_get_extents(layout.get(), &inked, &logical);
    ink = Box(inked, scale);
    // Pango doesn't know about the growth that Paint adds. At size 36 it is 0.02 * 36 = 0.72 to
    // each side and 0.288 above and below.
    if (!BoldAreas(layout.get()).empty()) {
        Vec2 more = Vec2(BoldAcross, BoldAlong) * LayoutSize * scale;
        ink = {ink.min - more, ink.size + more * 2.0f};
    }
    size = Box(logical, scale).size;
    // The block reports the width it was given, even if its lines are shorter.
    if (style.width) size.x = *style.width;
}

void TextBlock::Paint(cairo_t* to, const Color& color) const {
    cairo_save(to);
    cairo_scale(to, scale, scale);
    // Without a current point Pango paints at the origin, so the caller places the block by its
    // transformation. This drops the caller's path, which cairo_save doesn't keep.
    cairo_new_path(to);
    cairo_set_source_rgba(to, color.r, color.g, color.b, color.a);
    pango_cairo_show_layout(to, layout.get());
    cairo_surface_t* surface = cairo_get_target(to);
    // Grow changes the pixels behind Cairo's back: pending drawing has to reach them first, and
    // Cairo must be told of the change afterwards.
    cairo_surface_flush(surface);
    for (const Rect& area : BoldAreas(layout.get())) {
        // Applies the block's scale and the caller's transformation. The distance variant leaves
        // out the translation, as sizes need. At size 50 on a context scaled by 2, the growth
        // across is 2 * 0.5 * 2 = 2 pixels.
        auto device = [&](Vec2 point, auto convert) {
            double x = point.x, y = point.y;
            convert(to, &x, &y);
            return Vec2(x, y);
        };
        Grow(surface, {device(area.min, cairo_user_to_device), device(area.size, cairo_user_to_device_distance)},
             device(Vec2(BoldAcross, BoldAlong) * LayoutSize, cairo_user_to_device_distance));
    }
    cairo_surface_mark_dirty(surface);
    cairo_restore(to);
}

std::string TextBlock::LinkAt(Vec2 point) const {
    int index = 0, trailing = 0;
    point /= scale;
    // Pango returns false for a point outside the text, although it still sets the nearest index;
    // such a point hits no link.
    if (links.empty() || !pango_layout_xy_to_index(layout.get(), Units(point.x), Units(point.y), &index, &trailing))
        return {};
    // Links are stored in the order in which they were closed, so of two nested ones the inner one
    // is found first. The end is exclusive.
    for (const Link& link : links) {
        if (std::cmp_greater_equal(index, link.begin) && std::cmp_less(index, link.end)) return link.id;
    }
    return {};
}

Rect TextBlock::CaretAt(size_t index) const {
    PangoRectangle strong;
    // An index beyond the text gives the caret at its end.
    index = std::min(index, std::string_view(pango_layout_get_text(layout.get())).size());
    pango_layout_get_cursor_pos(layout.get(), static_cast<int>(index), &strong, nullptr);
    return Box(strong, scale);
}

size_t TextBlock::IndexAt(Vec2 point) const {
    int index = 0, trailing = 0;
    point /= scale;
    // The result is ignored on purpose: a point outside the text still yields the nearest index.
    pango_layout_xy_to_index(layout.get(), Units(point.x), Units(point.y), &index, &trailing);
    const char* text = pango_layout_get_text(layout.get());
    // Trailing is the number of characters to pass when the point is in the far half of a letter.
    // For a three-byte character at index 6, the near half gives 6 and the far half 9.
    return static_cast<size_t>(g_utf8_offset_to_pointer(text + index, trailing) - text);
}

size_t TextBlock::Step(size_t index, int letters) const {
    std::string_view text = pango_layout_get_text(layout.get());
    int count = 0;
    // There is one entry for each character and one for the end, so "abc" has a count of 4.
    const PangoLogAttr* attributes = pango_layout_get_log_attrs_readonly(layout.get(), &count);
    long at = g_utf8_pointer_to_offset(text.data(), text.data() + std::min(index, text.size()));
    for (int step = letters < 0 ? -1 : 1; letters != 0; letters -= step) {
        // Moves at least one character, then on to the next place where a caret may stand, so
        // combining marks are not split from their letter. The range test comes first, so nothing
        // outside the attributes is read.
        do at += step;
        while (at > 0 && at < count - 1 && !attributes[at].is_cursor_position);
    }
    // Steps beyond either end stop there: from the end of "abc", 3 becomes 4 and is set back to 3.
    at = std::clamp(at, 0L, static_cast<long>(count - 1));
    return static_cast<size_t>(g_utf8_offset_to_pointer(text.data(), at) - text.data());
}

// A ">" can stay, because without a "<" before it nothing is read as a tag.
std::string TextBlock::Escape(std::string_view text) {
    std::string escaped;
    for (char c : text) {
        if (c == '<')
            escaped += "&lt;";
        else if (c == '&')
            escaped += "&amp;";
        else
            escaped += c;
    }
    return escaped;
}

#if __has_feature(address_sanitizer)
// Fontconfig keeps its caches until the process exits.
extern "C" const char* __lsan_default_suppressions() { return "leak:libfontconfig"; }
#endif
