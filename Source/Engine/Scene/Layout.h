// A tree of nodes as people write it: a screen, a unit, an effect, a map. Read and checked once, built any number of
// times.
//
//     { "name": "panel", "anchor": "top", "at": [0, -40], "size": [900, 600],
//       "Image": {"picture": "ui/panel"},                            a capital letter: a component and its values
//       "children": [
//         {"name": "title", "anchor": "fill", "margin": [20, 20, 20, 20], "Label": {"text": "商店"}},
//         {"name": "items", "use": "UI/Views/ItemView", "repeat": 10,     another layout, ten times
//          "changes": {"icon/frame": {"active": false}}} ] }              and what is different inside it
//
// docs/layouts.md lists every key. Mistakes name the file and the line.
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

struct LayoutAnchor {  // which part of the parent's rectangle a node is tied to
    Vec2 min{0.5f, 0.5f}, max{0.5f, 0.5f};
    // "center", "top", "bottom-left", "fill", "fill-top", "fill-middle", "fill-left" ...
    bool Parse(std::string_view text);
};

struct LayoutPlace {  // the plain values of a node; what is missing stays as it is
    std::optional<std::string> name, tag, layer;
    std::optional<bool> active, ignoreLayout;
    std::optional<LayoutAnchor> anchor;
    std::optional<Vec2> pivot;  // of itself; where the anchor is a point, the same point unless given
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
        std::shared_ptr<const Json> json;                     // of those that change what a used layout has
        mutable std::shared_ptr<const void> base, changed{};  // its values there, and with this change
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

    // Layouts that no file holds: by address, as the text of a file; empty when there is none either.
    static std::shared_ptr<Layout> WithoutFile(std::string_view address);
    static void SetAuthor(std::function<std::string(std::string_view address)> write);

    Node& Build(Node& parent, bool active = true) const;
    const LayoutNode& Root() const { return *root; }

    // Another node like this one, built anew from its layout, next to it: as active and placed as the original is now.
    static Node& Copy(const Node& original, Node& parent);

    // "repeat": "Relic" asks here how many that is.
    static void SetCounter(std::function<int(std::string_view)> count);

  private:
    static void AddParts(Node& node, const LayoutNode& spec);
    static Own<Node> BuildNode(const std::shared_ptr<const LayoutNode>& spec);
    std::shared_ptr<const LayoutNode> root;
};

// A template by address, built below the parent; null and a log line when there is none.
Node* Build(std::string_view address, Node& parent);
