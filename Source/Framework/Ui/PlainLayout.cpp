#include "Framework/Ui/PlainLayout.h"

#include <algorithm>
#include <cctype>

#include "Framework/Ui/ViewFactory.h"

namespace {

using Wanted = Bindings::Wanted;

constexpr float Gap = 20;

struct Piece {
    std::string name;
    std::string json;  // without its name and place
    Vec2 size;
};

std::string Lower(std::string_view text) {
    std::string lower(text);
    std::ranges::transform(lower, lower.begin(), [](unsigned char c) { return static_cast<char>(std::tolower(c)); });
    return lower;
}

// "OnClickBuyAll" and "buyAllButton" are the same thing.
std::string Core(std::string_view name) {
    std::string core = Lower(name);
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
        if (std::isupper(static_cast<unsigned char>(c)) && !words.empty()) words += ' ';
        words += c;
    }
    return words;
}

Piece ButtonPiece(const std::string& name, std::string_view operation, Vec2 size) {
    return {
        name,
        fmt::format(
            R"(, "use": "UI/Kit/Button", "Button": {{"click": "{}"}}, "changes": {{"label": {{"Label": {{"text": "{}"}}}}}})",
            operation, Words(operation.empty() ? name : operation)),
        size};
}

Piece PieceOf(const Wanted& wanted, float width) {
    Vec2 size = wanted.size;
    std::string use = wanted.address.empty() ? "" : fmt::format(R"(, "use": "{}")", wanted.address);
    if (wanted.address.empty() && wanted.type != "Node") use = fmt::format(R"(, "{}": {{}})", wanted.type);
    if (!wanted.count) {
        if (wanted.type == "Label") size.x = width;
        return {wanted.name, use, size};
    }
    int columns = std::clamp(static_cast<int>((width + Gap) / (size.x + Gap)), 1, wanted.count);
    int rows = (wanted.count + columns - 1) / columns;
    Vec2 count(columns, rows);
    return {wanted.name,
            fmt::format(R"(, "Grid": {{"cell": [{}, {}], "spacing": [{}, {}]}}, "children": [{{"repeat": {}{}}}])",
                        size.x, size.y, Gap, Gap, wanted.count, use),
            count * (size + Gap) - Gap};
}

// Pieces from left to right and from top to bottom, each line in the middle. Tells how high they are.
std::string Place(const std::vector<Piece>& pieces, float width, float top, float& height) {
    std::string json;
    height = top;
    for (size_t first = 0, last; first < pieces.size(); first = last) {
        Vec2 line = pieces[first].size;
        for (last = first + 1; last < pieces.size() && line.x + Gap + pieces[last].size.x <= width; ++last) {
            line = {line.x + Gap + pieces[last].size.x, std::max(line.y, pieces[last].size.y)};
        }
        float x = -line.x / 2;
        for (size_t i = first; i < last; ++i) {
            Vec2 size = pieces[i].size;
            json += fmt::format(
                "{}\n    {{\"name\": \"{}\", \"anchor\": \"top\", \"at\": [{:.0f}, {:.0f}], \"size\": [{:.0f}, "
                "{:.0f}]{}}}",
                json.empty() ? "" : ",", pieces[i].name, x + size.x / 2, -height - (line.y - size.y) / 2, size.x,
                size.y, pieces[i].json);
            x += size.x + Gap;
        }
        height += line.y + Gap;
    }
    return json;
}

}  // namespace

std::string PlainLayout(const ScreenClass& screen) {
    std::vector<std::string> operations;
    std::vector<Wanted> widgets = Bindings::Ask(*screen.type, operations);
    bool popup = screen.kind == ViewKind::Popup, page = screen.kind == ViewKind::Page;
    std::erase(operations, "Hide");

    std::string title;
    std::vector<Piece> pieces, buttons;
    bool cell = widgets.size() <= 3 && operations.empty();  // of a list, it seems
    float width = page ? 1000 : popup ? 820 : cell ? 200 : 560;
    for (const Wanted& wanted : widgets) {
        if (wanted.type == "Label" && title.empty() && (popup || page) && Lower(wanted.name).contains("title")) {
            title = wanted.name;
        } else if (wanted.type == "Button" && !wanted.count) {
            auto operation = std::ranges::find(operations, Core(wanted.name), Core);
            buttons.push_back(ButtonPiece(wanted.name, operation == operations.end() ? "" : *operation, wanted.size));
            if (operation != operations.end()) operations.erase(operation);
        } else {
            pieces.push_back(PieceOf(wanted, width));
        }
    }
    for (const std::string& operation : operations) buttons.push_back(ButtonPiece(operation, operation, {300, 124}));
    std::ranges::move(buttons, std::back_inserter(pieces));

    float top = page ? 240 : popup ? 90 : 24, height;
    std::string children = Place(pieces, width, top, height);
    std::string_view name = screen.type->name;
    if (screen.kind == ViewKind::View) {
        for (const Piece& piece : pieces) width = pieces.size() == 1 ? piece.size.x : width;
        return fmt::format(
            "{{ \"name\": \"{}\", \"size\": [{:.0f}, {:.0f}], \"Image\": {{\"picture\": \"UI/Row\"}}, \"{}\": {{}}, "
            "\"children\": [{}]}}\n",
            name, width + 2 * Gap, height + 4, name, children);
    }
    std::string heading =
        title.empty() ? R"("title": {"active": false})" : fmt::format(R"("title/label": {{"name": "{}"}})", title);
    if (page) {
        return fmt::format(
            "{{ \"name\": \"{}\", \"use\": \"UI/Kit/Page\", \"{}\": {{}}, \"changes\": {{{}}}, \"children\": [{}]}}\n",
            name, name, heading, children);
    }
    height += 50;
    return fmt::format(
        "{{ \"name\": \"{}\", \"use\": \"UI/Kit/Popup\", \"{}\": {{}}, \"changes\": {{{},\n  \"window\": {{\"size\": "
        "[940, {:.0f}], {}\"children\": [{}]}}}}}}\n",
        name, name, heading, height, height > 1700 ? fmt::format("\"scale\": {:.2f}, ", 1700 / height) : "", children);
}
