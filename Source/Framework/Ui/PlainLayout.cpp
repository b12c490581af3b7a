/*
 * Builds the JSON text of a layout from what a screen class asks for. PlainLayout() gets widgets
 * and operations from Bindings::Ask(), pairs Button widgets with operations, and turns what
 * remains into pieces with a name, a size and further keys. Rows() packs the pieces into lines and
 * adds up their height, which then sizes a view or scales down a tall popup. Buttons must be
 * assigned to the button row or to the content before Rows() runs.
 */
#include "Framework/Ui/PlainLayout.h"

#include <algorithm>
#include <cctype>

#include "Engine/Ui/RecyclingList.h"
#include "Framework/Ui/ViewFactory.h"

namespace {

using Wanted = Bindings::Wanted;

constexpr float Gap = 20;

// `json` is either empty or starts with a comma, because Nodes() appends it directly after the
// size.
struct Piece {
    std::string name;
    std::string json;  // The node's keys, without its name and position.
    Vec2 size;
};

std::string Lower(std::string_view text) {
    std::string lower(text);
    std::ranges::transform(lower, lower.begin(), [](unsigned char c) { return static_cast<char>(std::tolower(c)); });
    return lower;
}

// Normalises a name, so that the operation "OnClickBuyAll" matches the widget "buyAllButton".
std::string Core(std::string_view name) {
    std::string core = Lower(name);
    // Longer parts come before the ones they contain. With "on" first, "buyallbutton" would shrink
    // to "buyallbutt" and keep its ending.
    for (std::string_view part : {"onclick", "button", "btn", "on"}) {
        if (core.starts_with(part)) core.erase(0, part.size());
        if (core.ends_with(part)) core.resize(core.size() - part.size());
    }
    return core;
}

std::string Words(std::string_view name) {  // "OnClickBuyAll": "Buy All"
    if (name.starts_with("OnClick")) name.remove_prefix(7);
    std::string words;
    for (char c : name) {
        // Every capital but a leading one gets a space, so "ShowVIP" becomes "Show V I P".
        if (std::isupper(static_cast<unsigned char>(c)) && !words.empty()) words += ' ';
        words += c;
    }
    return words;
}

// Without an operation the click stays empty and the label is made from the widget's name. The
// doubled braces are fmt's escape for literal ones.
Piece ButtonPiece(const std::string& name, std::string_view operation, Vec2 size) {
    return {
        name,
        fmt::format(
            R"(, "use": "UI/Kit/Button", "Button": {{"click": "{}"}}, "changes": {{"label": {{"Label": {{"text": "{}"}}}}}})",
            operation, Words(operation.empty() ? name : operation)),
        size};
}

Piece PieceOf(const Wanted& wanted, float width) {
    // A layout that fills its parent has no size of its own.
    Vec2 size(wanted.size.x > 0 ? wanted.size.x : width, wanted.size.y > 0 ? wanted.size.y : 200);
    std::string use = wanted.address.empty() ? "" : fmt::format(R"(, "use": "{}")", wanted.address);
    // Without an address the node gets the bare component, as in "Label": {}. A plain Node needs
    // none.
    if (wanted.address.empty() && wanted.type != "Node") use = fmt::format(R"(, "{}": {{}})", wanted.type);
    if (!wanted.count) {
        // A label as wide as the line leaves no room for a neighbour, so Rows() gives it a line of
        // its own.
        if (wanted.type == "Label") size.x = width;
        return {wanted.name, use, size};
    }
    // The added Gap makes up for the last cell, which has none after it. With a width of 820,
    // cells of 250 and a count of 7, 840 / 270 gives 3 columns and (7 + 2) / 3 gives 3 rows. The
    // clamp keeps one column even if a cell is wider than the line.
    int columns = std::clamp(static_cast<int>((width + Gap) / (size.x + Gap)), 1, wanted.count);
    int rows = (wanted.count + columns - 1) / columns;
    Vec2 count(columns, rows);
    return {wanted.name,
            fmt::format(R"(, "Grid": {{"cell": [{}, {}], "spacing": [{}, {}]}}, "children": [{{"repeat": {}{}}}])",
                        size.x, size.y, Gap, Gap, wanted.count, use),
            count * (size + Gap) - Gap};
}

std::string Nodes(std::span<const Piece> pieces) {
    std::string json;
    for (const Piece& piece : pieces) {
        json +=
            fmt::format(R"({}{{"name": "{}", "anchor": "center", "size": [{:.0f}, {:.0f}]{}}})",
                        json.empty() ? "\n      " : ",\n      ", piece.name, piece.size.x, piece.size.y, piece.json);
    }
    return json;
}

// Joins the pieces into centred rows of at most `width`, and adds the height of the rows to `height`.
std::string Rows(const std::vector<Piece>& pieces, float width, float& height) {
    std::string rows;
    // The first piece of a line is taken untested, so one that is wider than `width` still gets a
    // line and the loop moves on. With a width of 820, pieces of 300 go two to a line: 620 fits,
    // 940 doesn't.
    for (size_t first = 0, last; first < pieces.size(); first = last) {
        Vec2 line = pieces[first].size;
        for (last = first + 1; last < pieces.size() && line.x + Gap + pieces[last].size.x <= width; ++last) {
            line = {line.x + Gap + pieces[last].size.x, std::max(line.y, pieces[last].size.y)};
        }
        rows += fmt::format("{}\n    {{\"use\": \"UI/Kit/Line\", \"children\": [{}]}}", rows.empty() ? "" : ",",
                            Nodes(std::span(pieces).subspan(first, last - first)));
        // Counts a Gap below each line, the last one included. The height of a view relies on
        // that.
        height += line.y + Gap;
    }
    return rows;
}

// Finds out by trial: it adds the component to a temporary node and looks for a RecyclingList
// there.
bool IsList(const ComponentType& type) {
    Own<Node> probe = Make<Node>();
    probe->Add(type);
    return probe->Get<RecyclingList>() != nullptr;
}

}  // namespace

std::string PlainLayout(const ScreenClass& screen) {
    std::vector<std::string> operations;
    std::vector<Wanted> widgets = Bindings::Ask(*screen.type, operations);
    if (widgets.empty() && IsList(*screen.type)) {
        return fmt::format(R"({{ "name": "{0}", "use": "UI/Kit/RecyclingList", "size": [816, 900], "{0}": {{}} }})"
                           "\n",
                           screen.type->name);
    }
    bool popup = screen.kind == ViewKind::Popup, page = screen.kind == ViewKind::Page;
    // OpenScreen declares this operation for its subclasses. Left in, it would get a generated
    // button in the loop over the remaining operations. It has to go before `cell` tests whether
    // operations are left.
    std::erase(operations, "Hide");

    std::string title, goods;
    std::vector<Piece> pieces, buttons;
    bool cell = widgets.size() <= 3 && operations.empty();  // Probably a list cell.
    float width = page ? 1000 : popup ? 820 : cell ? 200 : 560;
    for (const Wanted& wanted : widgets) {
        // Only the first match becomes the title; further labels, and those of a view, are
        // ordinary content.
        if (wanted.type == "Label" && title.empty() && (popup || page) && Lower(wanted.name).contains("title")) {
            title = wanted.name;
        } else if (wanted.type == "TopGoodsView" && goods.empty() && (popup || page)) {
            // The trailing comma is fine because a change of the title always follows.
            goods = fmt::format(R"("goods": {{"children": [{{"name": "{}", "use": "{}"}}]}}, )", wanted.name,
                                wanted.address);
        } else if (wanted.type == "ButtonView" && !wanted.count) {
            buttons.push_back(PieceOf(wanted, width));
        } else if (wanted.type == "Button" && !wanted.count) {
            auto operation = std::ranges::find(operations, Core(wanted.name), Core);
            buttons.push_back(ButtonPiece(wanted.name, operation == operations.end() ? "" : *operation, wanted.size));
            // A used operation is removed, so that it gets no second button below. This must come
            // after ButtonPiece() has read it.
            if (operation != operations.end()) operations.erase(operation);
        } else {
            pieces.push_back(PieceOf(wanted, width));
        }
    }
    for (const std::string& operation : operations) buttons.push_back(ButtonPiece(operation, operation, {300, 124}));

    // Two buttons fit the kit's button row; more wrap like any other content.
    constexpr size_t ButtonsInRow = 2;
    if (screen.kind == ViewKind::View || buttons.size() > ButtonsInRow) {
        std::ranges::move(buttons, std::back_inserter(pieces));
        // The moved-from pieces must go, or Nodes() would still write them into the button row.
        buttons.clear();
    }
    float height = 0;
    std::string rows = Rows(pieces, width, height);
    std::string_view name = screen.type->name;

    if (screen.kind == ViewKind::View) {
        // A single piece shrinks the view to its own width. For a button of 300 x 124 the view
        // becomes 340 x 164: the height is already 144 with the Gap below the line, and one more
        // Gap pads the top.
        if (pieces.size() == 1) width = pieces.front().size.x;
        return fmt::format(
            R"({{ "name": "{0}", "size": [{1:.0f}, {2:.0f}], "Image": {{"picture": "UI/Row"}}, "{0}": {{}},)"
            "\n"
            R"(  "Column": {{"padding": {3}, "spacing": {3}, "stretch": "Across"}}, "children": [{4}] }})"
            "\n",
            name, width + 2 * Gap, height + Gap, Gap, rows);
    }
    std::string changes = goods + (title.empty() ? R"("title": {"active": false})"
                                                 : fmt::format(R"("title/label": {{"name": "{}"}})", title));
    constexpr float TallestContent = 1300;
    // Content 1625 high gets a scale of 1300 / 1625 = 0.80. Pages are not scaled.
    if (popup && height > TallestContent)
        changes += fmt::format(R"(, "window": {{"scale": {:.2f}}})", TallestContent / height);
    return fmt::format(R"({{ "name": "{0}", "use": "UI/Kit/{1}", "{0}": {{}}, "changes": {{)"
                       "\n  {2},\n"
                       R"(  "content": {{"children": [{3}]}},)"
                       "\n"
                       R"(  "buttons": {{"children": [{4}]}}}} }})"
                       "\n",
                       name, page ? "Page" : "Popup", changes, rows, Nodes(buttons));
}
