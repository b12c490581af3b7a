/*
 * Judges what is on the screen by geometry, without comparing pixels: where a node lies, what the
 * masks above it leave, and which click handler a tap would end at. Its answers rest on the
 * graphics that the cameras draw and on the pointer's hit test, so they hold only for the moment
 * of the call. Display faults are found graphic by graphic, followed by a walk over the nodes for
 * unbound widgets. Input faults first gather widgets and labels from one list of drawn graphics
 * and then probe points on them. The stage must have a main camera, because every conversion to
 * screen pixels goes through it.
 */
#include "Support/LookCheck.h"

#include <fmt/format.h>

#include <regex>

#include "Engine/Draw/Camera.h"
#include "Engine/Draw/Screen.h"
#include "Engine/Draw/Visible.h"
#include "Engine/Ui/Pointer.h"
#include "Engine/Ui/ScrollArea.h"
#include "Engine/Ui/TextInput.h"
#include "Framework/Ui/View.h"
#include "Framework/Ui/Widgets.h"

namespace {

constexpr float Tolerance = 2;        // In pixels or canvas units.
constexpr float LineBoxSlack = 0.3f;  // A line is this much higher than its glyphs, as a fraction of the font size.

Rect WholeScreen() { return {{0, 0}, Vec2(Service<Screen>().Width(), Service<Screen>().Height())}; }

// Each edge of `inner` may stick out by Tolerance, so that rounding isn't taken for a fault: for
// an outer span of 0 to 100, an inner one of -2 to 102 still passes.
bool Encloses(const Rect& outer, const Rect& inner) {
    return glm::all(glm::lessThanEqual(outer.min - Tolerance, inner.min)) &&
           glm::all(glm::lessThanEqual(inner.Max(), outer.Max() + Tolerance));
}

bool HasArea(const Rect& area) { return area.size.x > 0 && area.size.y > 0; }

Rect VisiblePart(const Node& node, Rect area) {  // What the masks above the node leave of it.
    // Starts at the parent, so a mask on the node itself doesn't clip the node's own area.
    for (const Node* above = node.Parent(); above; above = above->Parent()) {
        if (above->Get<Mask>()) area = area.Intersect(ScreenRect(*above));
    }
    return area;
}

// Says nothing about whether the widget is enabled. Callers ask Interactable for that, since a
// disabled button still counts as the handler of its area.
bool HandlesClicks(const Node& node) {
    return std::ranges::any_of(node.Components(), [](const auto& component) {
        return component->Running() && (component->Type().hooks & ComponentType::PointerClick);
    });
}

// The node itself comes first, then its ancestors. The result is null when no running handler is
// found up to the root, and also for a null node.
const Node* ClickHandlerOf(const Node* node) {
    while (node && !HandlesClicks(*node)) node = node->Parent();
    return node;
}

// Compares the handler of the first hit with the handler of the target. A target that handles
// clicks must get the tap itself, so a nested button that takes it makes this false. For any other
// target it is enough that the hit lies below it or leads to the same handler. A hit that ends at
// a disabled handler never counts.
bool Reaches(const Node& target, Vec2 point) {
    std::vector<Graphic*> hits = Pointer::HitsAt(point);
    const Node* wanted = ClickHandlerOf(&target);
    if (hits.empty()) return false;
    const Node& hit = hits.front()->node;
    const Node* handler = ClickHandlerOf(&hit);
    if (handler && !Interactable(*handler)) return false;
    if (wanted == &target) return handler == wanted;
    return hit.IsBelow(target) || (wanted && handler == wanted);  // A widget's container, or a label on a button.
}

// The graphics that are drawn, wherever they are; FindVisible's list doesn't survive a hit test.
std::vector<Visible> Drawn() {
    std::vector<Visible> all;
    for (const Camera* camera : Camera::All()) std::ranges::copy(FindVisible(*camera), std::back_inserter(all));
    return all;
}

void CheckLabel(const Label& label, const std::function<void(std::string)>& report) {
    // Matches either a whole text that is one identifier with an underscore, or a lower-case one
    // inside a longer text. "Shop_Title" and "Buy shop_title now" are both reported, but "Buy
    // Shop_Title now" is not.
    static const std::regex key(R"(^!?[A-Za-z][A-Za-z0-9]*(_[A-Za-z0-9]+)+$|\b[a-z]{2,}(_[a-z0-9]+)+\b)");
    // Only numbered placeholders count: "{0}" and "{1:N0}" match, "{name}" doesn't.
    static const std::regex placeholder(R"(\{\d+([:,][^}]*)?\})");
    static const std::regex tag(R"(<(color|size|link)=|</(color|size|link|b|i|u|s)>|<br/?>)");
    static const std::regex escapedTag(R"(&lt;(color|size|link)=)");
    const std::string& text = label.Text();
    if (text.empty() || label.color.a <= 0) return;

    if (!label.node.GetAbove<TextInput>()) {  // The player may type anything, and the field scrolls.
        std::string plain = PlainText(label);
        if (std::regex_search(plain, key)) report(fmt::format("shows a text key: \"{}\"", text));
        if (std::regex_search(plain, placeholder)) report(fmt::format("shows a placeholder: \"{}\"", text));
        // Searches the raw text, as PlainText has already removed tags and resolved escapes. With
        // markup on, a tag is visible only if it was escaped; with markup off, any raw tag is.
        if (std::regex_search(text, label.HasMarkup() ? escapedTag : tag))
            report(fmt::format("shows markup: \"{}\"", text));

        Vec2 shown = label.ShownSize(), box = label.node.Size();
        bool tooWide = box.x > 0 && shown.x > box.x + Tolerance;  // A side of 0 only anchors the text.
        // For a font size of 40 and a box 50 high, the text may be 50 + 12 + 2 = 64 high before it
        // is reported.
        bool tooHigh = box.y > 0 && shown.y > box.y + label.size * LineBoxSlack + Tolerance;
        if (tooWide || tooHigh) {
            report(fmt::format("overflows: \"{}\" is {:.0f} x {:.0f} in a box of {:.0f} x {:.0f}", text, shown.x,
                               shown.y, box.x, box.y));
        }
    }
}

bool HasOwnNode(const Node& parent, std::string_view name) {  // Not counting the insides of nested views.
    for (size_t i = 0; i < parent.ChildCount(); ++i) {
        const Node& child = parent.Child(i);
        // The placeholder itself has the name that is sought, so searching here would make every
        // placeholder look like a fault.
        if (child.name == "placeholders") continue;
        if (child.name == name || (!child.Get<ViewBase>() && HasOwnNode(child, name))) return true;
    }
    return false;
}

// A class in a used layout binds before that layout is changed. An optional widget that is added or renamed afterwards
// is never drawn to, because the class has made a placeholder for it.
void CheckBindings(const Node& tree, std::vector<std::string>& faults) {
    for (size_t i = 0; i < tree.ChildCount(); ++i) {
        const Node& child = tree.Child(i);
        // A placeholder alone is fine, as the widget is optional. It is a fault only if a real
        // node of that name also exists in the same view.
        if (tree.name == "placeholders" && HasOwnNode(*tree.Parent(), child.name)) {
            faults.push_back(fmt::format("{}/{} is not bound: it must be in the layout that names the class",
                                         PathOf(*tree.Parent()), child.name));
        }
        CheckBindings(child, faults);
    }
}

// In screen pixels, without the empty parts of the label's node.
Rect TextRect(const Label& label) {
    Rect box = label.node.LocalRect();
    Vec2 size = label.ShownSize();
    float x = label.align == TextAlign::Left ? 0 : label.align == TextAlign::Right ? 1 : 0.5f;
    // Heights count upwards, so Top is 1. In a box of 200 x 60 at the origin, a left and top
    // aligned text of 100 x 20 begins at (0, 40).
    float y = label.vertical == Label::Vertical::Bottom ? 0 : label.vertical == Label::Vertical::Top ? 1 : 0.5f;
    return ScreenRect(label.node, {box.min + (box.size - size) * Vec2(x, y), size});
}

// Another widget that covers a part of a button's text. Transparent widgets above whole buttons are intended.
const Node* WidgetOver(const Label& label, const std::vector<Visible>& drawn) {
    // The position in the list stands for the draw order. A graphic that isn't in the list gets
    // the end, and so counts as drawn after all others.
    auto place = [&](const Graphic* graphic) { return std::ranges::find(drawn, graphic, &Visible::graphic); };
    const Node* own = ClickHandlerOf(&label.node);
    Rect text = VisiblePart(label.node, TextRect(label)).Intersect(WholeScreen());
    if (label.Text().empty() || !own || !HasArea(text)) return nullptr;
    const auto* list = own->GetAbove<ScrollArea>();
    // Only the height is compared, so a list that scrolls sideways gets no allowance below.
    bool scrolls = list && list->content.Size().y > list->viewport.Size().y;
    // Fifteen points are probed. The outer columns lie close to the ends of the text, so that a
    // widget over just the first or last letter is noticed.
    for (float y : {0.25f, 0.5f, 0.75f}) {
        for (float x : {0.02f, 0.25f, 0.5f, 0.75f, 0.98f}) {
            std::vector<Graphic*> hits = Pointer::HitsAt(text.min + text.size * Vec2(x, y));
            const Node* widget = hits.empty() ? nullptr : ClickHandlerOf(&hits.front()->node);
            // Skips points where nothing takes the tap, where the button itself or a disabled
            // widget does, and where the button is nested in the widget that was hit.
            if (!widget || widget == own || !Interactable(*widget) || own->IsBelow(*widget)) continue;
            if (place(hits.front()) < place(&label)) continue;      // The text is on top, and lets taps through.
            if (scrolls && !widget->IsBelow(list->node)) continue;  // The text can be scrolled from under it.
            // A widget that encloses the whole button passes as an intended overlay, so only
            // partial cover is reported.
            if (!Encloses(ScreenRect(*widget), ScreenRect(*own))) return widget;
        }
    }
    return nullptr;
}

}  // namespace

std::string PlainText(const Label& label) {
    if (!label.HasMarkup()) return label.Text();
    // The order matters. Line breaks go before the general tag pattern, which would delete them.
    // Tags go before the escapes, so that "&lt;b&gt;" stays readable as "<b>". The ampersand comes
    // last, so that "&amp;lt;" becomes "&lt;" and not "<".
    static const std::pair<std::regex, const char*> replacements[] = {{std::regex("<br/?>"), "\n"},
                                                                      {std::regex("<[^<>]*>"), ""},
                                                                      {std::regex("&lt;"), "<"},
                                                                      {std::regex("&gt;"), ">"},
                                                                      {std::regex("&amp;"), "&"}};
    std::string text = label.Text();
    // Without these two characters no pattern can match, which saves five regex passes for the
    // usual plain text.
    if (text.find_first_of("<&") == text.npos) return text;
    for (const auto& [pattern, replacement] : replacements) text = std::regex_replace(text, pattern, replacement);
    return text;
}

Rect ScreenRect(const Node& node) { return ScreenRect(node, node.LocalRect()); }
// Converts two opposite corners and takes their difference as the size. It uses the main camera
// even for a node that another camera draws.
Rect ScreenRect(const Node& node, Rect local) {
    const Camera& camera = *Service<Stage>().MainCamera;
    Rect world = node.World().Around(local);
    Vec2 min = camera.ToScreen(world.min);
    return {min, camera.ToScreen(world.Max()) - min};
}

std::string PathOf(const Node& node) {
    std::string path, fromScreen;
    for (const Node* at = &node; at; at = at->Parent()) {
        std::string below = path.empty() ? "" : "/" + path;
        // Overwritten at each view on the way up, so the outermost one wins and the names above it
        // are dropped. `below` was taken before this node's name is added, so the view's class
        // name stands in place of its node name. Nodes without a name leave no gap in the path.
        if (const auto* view = at->Get<ViewBase>()) fromScreen = std::string(view->Type().name) + below;
        if (!at->name.empty()) path = at->name + below;
    }
    return fromScreen.empty() ? path : fromScreen;
}

bool TakesTaps(const Node& node) { return HandlesClicks(node) && Interactable(node); }

// Tries up to 25 points of the part that is on the screen and not masked, beginning with its
// centre. For an area of 100 x 200 at the origin these are (50, 100), (25, 100), (75, 100) and so
// on.
std::optional<Vec2> TapPoint(const Node& node) {
    Rect area = VisiblePart(node, ScreenRect(node)).Intersect(WholeScreen());
    if (!HasArea(area)) return std::nullopt;
    constexpr float Samples[] = {0.5f, 0.25f, 0.75f, 0.03f, 0.97f};  // A popup's shade is free at its edges only.
    for (float y : Samples) {
        for (float x : Samples) {
            Vec2 point = area.min + area.size * Vec2(x, y);
            if (Reaches(node, point)) return point;
        }
    }
    return std::nullopt;
}

std::string CoverOf(const Node& node) {
    // This is the centre of the whole rectangle, which may be masked or off screen, unlike the
    // points that TapPoint tries.
    std::vector<Graphic*> hits = Pointer::HitsAt(ScreenRect(node).Center());
    return hits.empty() ? "nothing" : PathOf(hits.front()->node);
}

std::vector<Node*> NodesInView() {
    std::vector<Node*> nodes;
    for (const Visible& visible : Drawn()) {
        Node& node = visible.graphic->node;
        Rect area = ScreenRect(node);
        area.size = glm::max(area.size, Vec2(1));  // Labels and sprites may have no rectangle.
        if (HasArea(VisiblePart(node, area).Intersect(WholeScreen()))) nodes.push_back(&node);
    }
    return nodes;
}

std::vector<std::string> FindDisplayFaults(const Node& tree) {
    std::vector<std::string> faults;
    for (const Visible& visible : Drawn()) {
        const Graphic* graphic = visible.graphic;
        if (!graphic->node.IsBelow(tree)) continue;
        auto report = [&](const std::string& fault) { faults.push_back(PathOf(graphic->node) + " " + fault); };
        if (auto* label = dynamic_cast<const Label*>(graphic)) CheckLabel(*label, report);
        auto* image = dynamic_cast<const Image*>(graphic);
        auto* sprite = dynamic_cast<const Sprite*>(graphic);
        if ((image && image->picture == MissingPicture()) || (sprite && sprite->picture == MissingPicture()))
            report("shows the missing-picture tile");
        // An image without a picture but with another tint or opacity passes as a plain coloured
        // area.
        if (image && !image->picture && image->color == Color{1, 1, 1, 1})
            report("has no picture and shows a white box");
    }
    // Unlike the loop above, this visits nodes that aren't drawn, too.
    CheckBindings(tree, faults);
    return faults;
}

std::vector<std::string> FindInputFaults(const Node& tree) {
    std::vector<const Node*> widgets;
    std::vector<const Label*> labels;
    // WidgetOver compares positions in this same list, so it is fetched once and passed on.
    std::vector<Visible> drawn = Drawn();
    for (const Visible& visible : drawn) {
        const Node* widget = ClickHandlerOf(&visible.graphic->node);
        auto* label = dynamic_cast<const Label*>(visible.graphic);
        if (label && label->node.IsBelow(tree)) labels.push_back(label);
        // Several graphics of one button lead to the same handler, so duplicates are dropped here.
        if (widget && visible.catchesHits && widget->IsBelow(tree) && Interactable(*widget) &&
            std::ranges::find(widgets, widget) == widgets.end())
            widgets.push_back(widget);
    }
    std::vector<std::string> faults;
    // A part of a scrolling screen, shown by itself, may be higher than the screen.
    bool needsScrolling = ScreenRect(tree).size.y > WholeScreen().size.y + Tolerance;
    for (const Node* widget : widgets) {
        Rect whole = ScreenRect(*widget), area = VisiblePart(*widget, whole);
        // A widget that its list clips, even partly, can be scrolled into view, so it isn't
        // judged.
        if (widget->GetAbove<ScrollArea>() && !Encloses(area, whole)) continue;
        if ((needsScrolling || widget->GetAbove<Carousel>()) && !Encloses(WholeScreen(), whole)) continue;
        // The second half accepts areas larger than the screen. At 1080 x 1920, a shade that
        // covers the screen and more passes, but a button from x = 1000 to 1100 is reported.
        if (!Encloses(WholeScreen(), area) && !Encloses(area, WholeScreen()))
            faults.push_back(PathOf(*widget) + " is outside the screen");
        else if (!TapPoint(*widget))
            faults.push_back(fmt::format("{} can't be tapped: the tap hits {}", PathOf(*widget), CoverOf(*widget)));
    }
    for (const Label* label : labels) {
        if (const Node* widget = WidgetOver(*label, drawn))
            faults.push_back(
                fmt::format("{} \"{}\" lies under {}", PathOf(label->node), label->Text(), PathOf(*widget)));
    }
    return faults;
}

void SaveScreenshot(const std::string& pngFile) {
    auto& screen = Service<Screen>();
    screen.OpenHidden(screen.Width(), screen.Height());
    screen.DrawFrame();  // Scaled texts are sharp from the second frame on.
    screen.Save(pngFile);
    screen.Close();  // Frames are much faster without drawing.
}
