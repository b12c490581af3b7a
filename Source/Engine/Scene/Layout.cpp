/*
 * Turns layout JSON into a tree of LayoutNode specs, and those specs into live nodes. Decode
 * parses one text through Parser, which loads used layouts on the way, while a shared stack of
 * file names catches a layout that reaches itself. BuildNode then works from the inside out: the
 * used layout's tree, the node's own place, its children, its changes, and finally its components.
 * Instances share their specs, and each built node keeps its own in `source`, from which Copy can
 * build it again.
 */
#include "Engine/Scene/Layout.h"

#include "Engine/Assets/Assets.h"
#include "Engine/Log.h"
#include "Engine/Scene/Stage.h"

// ---- placing --------------------------------------------------------------------------------------------------------

bool LayoutAnchor::Parse(std::string_view text) {
    // The flags are taken from the whole text before the loop below eats it. "fill-top" starts as
    // the point (0.5, 1); x then stretches to 0..1 and y stays at 1, the parent's top edge.
    // "fill-middle" and "fill-center" name the axis that must not stretch.
    bool fill = text.starts_with("fill");
    bool top = text.contains("top"), bottom = text.contains("bottom"), left = text.contains("left"),
         right = text.contains("right");
    bool middle = text == "fill-middle", column = text == "fill-center";
    // Strips each word at most once and in this order, so "top-left" is used up, but "left-top"
    // leaves "top" and is rejected. On failure min and max keep their old values.
    for (std::string_view word : {"fill", "center", "middle", "top", "bottom", "left", "right"}) {
        if (size_t at = text.find(word); at != text.npos && at == 0) text.remove_prefix(word.size());
        if (text.starts_with('-')) text.remove_prefix(1);
    }
    if (!text.empty()) return false;
    float x = left ? 0.0f : right ? 1.0f : 0.5f, y = bottom ? 0.0f : top ? 1.0f : 0.5f;
    min = max = {x, y};
    if (fill && !left && !right && !column) min.x = 0, max.x = 1;
    if (fill && !top && !bottom && !middle) min.y = 0, max.y = 1;
    return true;
}

void LayoutPlace::Apply(Node& node) const {
    if (name) node.name = *name;
    if (tag) node.tag = *tag;
    if (layer) node.layer = *layer;
    if (ignoreLayout) node.ignoreLayout = *ignoreLayout;
    if (rotate) node.SetRotation(*rotate);
    if (scale) {
        if (const float* both = std::get_if<float>(&*scale))
            node.SetScale(*both);
        else
            node.SetScale(std::get<Vec2>(*scale));
    }
    if (anchor || pivot || size || margin) {
        Node::Frame frame = node.GetFrame();
        if (anchor) {
            frame.anchorMin = anchor->min;
            frame.anchorMax = anchor->max;
            frame.pivot = (anchor->min + anchor->max) * 0.5f;
        }
        if (pivot) frame.pivot = *pivot;
        if (size) frame.size = *size;
        if (at) frame.position = *at;
        // Affects stretched axes only, and there replaces `size` and `at`. Left 20, right 40 and
        // pivot 0.5 give size.x -60 and position.x -10: in a parent 900 wide the node is 840 wide
        // with its centre at 440, so it spans 20 to 860.
        if (margin) {
            auto [left, top, right, bottom] = *margin;
            if (frame.anchorMin.x != frame.anchorMax.x) {
                frame.size.x = -left - right;
                frame.position.x = left * (1 - frame.pivot.x) - right * frame.pivot.x;
            }
            if (frame.anchorMin.y != frame.anchorMax.y) {
                frame.size.y = -top - bottom;
                frame.position.y = bottom * (1 - frame.pivot.y) - top * frame.pivot.y;
            }
        }
        node.SetFrame(frame);
    } else if (at) {
        node.HasFrame() ? node.SetAnchoredPosition(*at) : node.SetPosition(*at);
    }
    if (depth) node.SetPosition(Vec3(Vec2(node.Position()), *depth));
    if (active) node.SetActive(*active);
}

// ---- reading --------------------------------------------------------------------------------------------------------

namespace {

struct Author {
    std::function<std::string(std::string_view)> write;
};

struct Parser {
    std::string_view source;
    JsonReading reading{source, true};

    [[noreturn]] void Fail(const Json& json, std::string_view problem) const {
        throw JsonError(source, json.line, problem);
    }

    // A missing part leaves a plain node, but a layout that is a variant of a missing one is nothing without it.
    void NoLayout(const Json& address, bool isRoot) const {
        JsonError missing(source, address.line, fmt::format("there is no layout '{}'", address.text));
        if (isRoot) throw missing;
        Log::Once(LogLevel::Error, missing.what());
    }

    std::shared_ptr<const LayoutNode> Node(const Json& json, bool changes = false, bool isRoot = false) const {
        if (!json.Is(Json::Kind::Object)) Fail(json, "expected a node");
        auto node = std::make_shared<LayoutNode>();
        node->where = fmt::format("{}:{}", source, json.line);
        Json place = json;  // the keys left over are the node's own properties
        place.names.clear();
        place.items.clear();
        // A node that uses a layout may name components which that layout's root already has, so
        // its parts must keep their JSON for merging, like those under "changes".
        changes |= json.Find("use") != nullptr;
        for (size_t i = 0; i < json.names.size(); ++i) {
            const std::string& name = json.names[i];
            const Json& value = json.items[i];
            if (!name.empty() && std::isupper(static_cast<unsigned char>(name[0]))) {
                node->parts.push_back(Part(name, value, changes));
            } else if (name == "children") {
                for (const Json& child : value.items) Children(*node, child);
            } else if (name == "use") {
                node->used = Service<Assets>().Load<Layout>(value.text);
                if (!node->used) NoLayout(value, isRoot);
            } else if (name == "changes") {
                for (size_t c = 0; c < value.names.size(); ++c)
                    node->changes.push_back({value.names[c], Node(value.items[c], true)});
            } else if (name != "repeat") {
                place.names.push_back(name);
                place.items.push_back(value);
            }
        }
        // Moves the types marked `last` behind the others and keeps the written order within both
        // groups, since AddParts creates components in list order.
        std::ranges::stable_partition(node->parts, [](const LayoutNode::Part& part) { return !part.type->last; });
        node->place = FromJson<LayoutPlace>(place, reading);
        return node;
    }

    // Parses the child once and stores the same pointer `count` times, so "repeat": 10 costs one
    // spec. With 0 the child is still parsed, so its errors are reported, but nothing is added.
    void Children(LayoutNode& parent, const Json& json) const {
        int64_t count = 1;
        if (const Json* repeat = json.Find("repeat")) {
            count = repeat->whole;
            if (!repeat->Is(Json::Kind::Int) || count < 0 || count > 10'000)
                Fail(*repeat, "the repeat count must be 0 to 10000");
        }
        auto child = Node(json);
        parent.children.insert(parent.children.end(), static_cast<size_t>(count), child);
    }

    LayoutNode::Part Part(const std::string& name, const Json& value, bool changes) const {
        const ComponentType* type = ComponentType::Find(name);
        if (!type || !type->make) Fail(value, fmt::format("there is no component '{}'", name));
        bool plain = value.Is(Json::Kind::Bool) || (value.Is(Json::Kind::Object) && value.names.empty());
        if (!type->read && !plain) Fail(value, fmt::format("a {} takes no values", name));
        // For a type that has values, `{}` is read and later applied as the class's defaults,
        // while a boolean leaves `authored` null, so that AddParts applies nothing.
        if (!type->read || value.Is(Json::Kind::Bool))
            return {.type = type, .authored = nullptr, .json = nullptr, .base = nullptr};
        return {type, type->read(value, reading, nullptr), changes ? std::make_shared<Json>(value) : nullptr, nullptr};
    }
};

struct Decoding {
    std::vector<std::string> files;  // Each is used by the one before it.
};

}  // namespace

void Layout::SetAuthor(std::function<std::string(std::string_view)> write) {
    Service<Author>().write = std::move(write);
}

std::shared_ptr<Layout> Layout::WithoutFile(std::string_view address) {
    const auto& write = Service<Author>().write;
    std::string text = write ? write(address) : std::string();
    return text.empty() ? nullptr : Decode(text, address);
}

std::shared_ptr<Layout> Layout::Decode(std::string_view text, std::string_view address) {
    std::string source = fmt::format("{}.json", address);
    auto& files = Service<Decoding>().files;
    // With a using b and b using a, the stack holds a.json and b.json when a.json arrives again,
    // and loading ends here instead of recursing forever.
    if (std::ranges::count(files, source) > 0) throw std::runtime_error("it uses itself");
    files.push_back(source);
    // Pops on leaving the scope, also when parsing throws; otherwise a later attempt at the same
    // file would seem to use itself.
    Subscription done([&] { files.pop_back(); });
    auto layout = std::make_shared<Layout>();
    layout->root = Parser{source}.Node(Json::Parse(text, source), false, true);
    return layout;
}

// ---- building -------------------------------------------------------------------------------------------------------

void Layout::AddParts(Node& node, const LayoutNode& spec) {
    for (const LayoutNode::Part& part : spec.parts) {
        Component* component = node.Find(*part.type);
        if (!component) component = &node.Add(*part.type);
        if (!part.authored) continue;
        std::shared_ptr<const void> values = part.authored;
        // The merge starts from a copy of the component's present values and changes what the JSON
        // names. It is cached for one base: ten repeated items share the same base pointer, so the
        // JSON is read once. Holding the base in a shared_ptr keeps its address from being reused,
        // which would make the comparison lie.
        if (part.json && component->authored) {
            if (part.base != component->authored) {
                part.base = component->authored;
                part.changed = part.type->read(*part.json, {}, part.base.get());
            }
            values = part.changed;
        }
        // Stored so that a layout further out can merge its own changes into this result.
        component->authored = values;
        part.type->apply(*component, values);
    }
}

// Tries the exact path first, then looks for its first name at any depth and follows the rest from
// there. "icon/frame" thus finds "body/icon/frame", but just the nearest "icon" is tried.
static Node* Locate(const Node& root, std::string_view path) {
    if (Node* found = root.Find(path)) return found;
    size_t slash = path.find('/');
    Node* first = root.FindBelow(path.substr(0, slash));
    return first && slash != path.npos ? first->Find(path.substr(slash + 1)) : first;
}

Own<Node> Layout::BuildNode(const std::shared_ptr<const LayoutNode>& spec) {
    Own<Node> node = spec->used ? BuildNode(spec->used->root) : Make<Node>();
    // Replaces the spec that the used layout's build stored, so Copy repeats the outer spec with
    // its changes.
    node->source = spec;
    spec->place.Apply(*node);
    // The new node isn't built yet, so AddChild runs no OnCreate; that waits until the finished
    // tree is added to a built parent.
    for (const auto& child : spec->children) node->AddChild(BuildNode(child));
    for (const auto& [path, values] : spec->changes) {
        Node* changed = Locate(*node, path);
        if (!changed) {
            Log::Once(LogLevel::Error, fmt::format("{}: there is no '{}' to change", spec->where, path));
            continue;
        }
        values->place.Apply(*changed);
        for (const auto& child : values->children) changed->AddChild(BuildNode(child));
        AddParts(*changed, *values);
    }
    AddParts(*node, *spec);  // last, because components look up children in their constructors
    return node;
}

Node& Layout::Build(Node& parent, bool active) const {
    Own<Node> node = BuildNode(root);
    // Comes before AddChild, so that the components are created under a built parent but don't
    // start running.
    if (!active) node->SetActive(false);
    return parent.AddChild(std::move(node));
}

// Builds afresh from the spec: children and component values come as authored, not as they are now
// in the original.
Node& Layout::Copy(const Node& original, Node& parent) {
    if (!original.source) throw std::logic_error(fmt::format("'{}' was not built from a layout", original.name));
    Own<Node> copy = BuildNode(original.source);
    copy->name = original.name;
    copy->SetActive(original.ActiveSelf());
    if (original.HasFrame()) copy->SetFrame(original.GetFrame());
    copy->SetPosition(original.Position());
    copy->SetRotation(original.Rotation());
    copy->SetScale(original.Scale());
    return parent.AddChild(std::move(copy));
}

Ref<Node> Build(std::string_view address, Node& parent) {
    auto layout = Service<Assets>().Load<Layout>(address);
    return layout ? &layout->Build(parent) : nullptr;
}
