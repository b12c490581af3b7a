// A node tree authored in JSON (a prefab): a screen, a unit, an effect, a map. It is parsed and checked once, and can
// be instantiated any number of times.
//
//     { "name": "panel", "anchor": "top", "at": [0, -40], "size": [900, 600],
//       "Image": {"picture": "ui/panel"},                            a capital letter: a component and its values
//       "children": [
//         {"name": "title", "anchor": "fill", "margin": [20, 20, 20, 20], "Label": {"text": "商店"}},
//         {"name": "items", "use": "UI/Views/ItemView", "repeat": 10,     another layout, ten times
//          "changes": {"icon/frame": {"active": false}}} ] }              and what is different inside it
//
// docs/layouts.md lists every key. Errors name the file and the line. A used layout that can't be loaded is logged and
// leaves a plain node.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "Engine/Geometry.h"
#include "Engine/Scene/Node.h"

struct LayoutAnchor {  // the part of the parent's rectangle that a node is anchored to
    Vec2 min{0.5f, 0.5f}, max{0.5f, 0.5f};
    // "center", "top", "bottom-left", "fill", "fill-top", "fill-middle", "fill-left" ...
    bool Parse(std::string_view text);
};

struct LayoutPlace {  // a node's own properties; absent ones are left unchanged
    std::optional<std::string> name, tag, layer;
    std::optional<bool> active, ignoreLayout;
    std::optional<LayoutAnchor> anchor;
    std::optional<Vec2> pivot;  // defaults to the anchor if that is a point
    std::optional<Vec2> at, size;
    std::optional<std::array<float, 4>> margin;  // left, top, right, bottom, from the edges of a "fill" anchor
    std::optional<std::variant<float, Vec2>> scale;
    std::optional<float> rotate, depth;

    void Apply(Node& node) const;
};

struct LayoutNode {
    struct Part {
        const ComponentType* type;
        std::shared_ptr<const void> authored;
        std::shared_ptr<const Json> json;                     // set if it overrides a component of a used layout
        mutable std::shared_ptr<const void> base, changed{};  // the used layout's values, without and with the override
    };
    struct Change;

    LayoutPlace place;
    std::vector<Part> parts;
    std::vector<std::shared_ptr<const LayoutNode>> children;
    std::shared_ptr<const class Layout> used;
    std::vector<Change> changes;
    std::string where;  // file and line, for messages
};
struct LayoutNode::Change {
    std::string path;
    std::shared_ptr<const LayoutNode> values;
};

class Layout {
  public:
    static constexpr std::string_view Endings[] = {".json"};
    static std::shared_ptr<Layout> Decode(std::string_view text, std::string_view address);

    // Generates a layout that has no file, through the function given to SetAuthor, which returns its JSON or "".
    static std::shared_ptr<Layout> WithoutFile(std::string_view address);
    static void SetAuthor(std::function<std::string(std::string_view address)> write);

    Node& Build(Node& parent, bool active = true) const;
    const LayoutNode& Root() const { return *root; }

    // Instantiates the original's layout again under `parent`, with the original's current placement and active state.
    static Node& Copy(const Node& original, Node& parent);

  private:
    static void AddParts(Node& node, const LayoutNode& spec);
    static Own<Node> BuildNode(const std::shared_ptr<const LayoutNode>& spec);
    std::shared_ptr<const LayoutNode> root;
};

// Instantiates the layout at this address under `parent`. Logs an error and returns null if it can't be loaded.
Ref<Node> Build(std::string_view address, Node& parent);
