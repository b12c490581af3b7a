#include "Framework/Ui/Bindings.h"

#include "Engine/Assets/Assets.h"
#include "Engine/Json.h"
#include "Engine/Scene/Layout.h"
#include "Framework/Ui/ViewBase.h"

static bool IsDrawn(const Node& root) { return root.source && root.tag != Bindings::Plain; }

Bindings::Bindings() : root(component::Building::Current()), drawn(IsDrawn(root)) {}

// Its own nodes by name, the nearest level first.
std::span<const Bindings::Name> Bindings::Find(std::string_view name) {
    if (names.empty()) {
        auto add = [&](const Node& parent, int level) {
            for (size_t i = 0; i < parent.ChildCount(); ++i) names.push_back({parent.Child(i).name, &parent.Child(i), level});
        };
        add(root, 0);
        for (size_t i = 0; i < names.size(); ++i) {
            if (!names[i].node->Get<ViewBase>()) add(*names[i].node, names[i].level + 1);
        }
        std::ranges::stable_sort(names, {}, &Name::name);
    }
    return std::ranges::equal_range(names, name, {}, &Name::name);
}

Object* Bindings::Look(Node& at, const Kind& kind) {
    if (Object* own = kind.get(at)) return own;
    for (size_t i = 0; i < at.ChildCount(); ++i) {
        if (at.Child(i).Get<ViewBase>() && !kind.get(at.Child(i))) continue;
        if (Object* found = Look(at.Child(i), kind)) return found;
    }
    return nullptr;
}

Object& Bindings::Hold(Object& widget) {
    pins.emplace_back(widget);
    if (auto* component = dynamic_cast<Component*>(&widget)) pins.emplace_back(component->node);
    return widget;
}

Object& Bindings::Make(Node& parent, std::string_view name, const Kind& kind) {
    Node* made = nullptr;
    for (std::string_view folder : {"UI/Kit/", "UI/Views/"}) {
        std::string address = fmt::format("{}{}", folder, kind.name);
        if (!made && Service<Assets>().Has<Layout>(address)) made = Build(address, parent);
    }
    if (!made) made = &parent.AddChild("");
    made->name = name;
    Object* widget = Look(*made, kind);
    if (!widget && kind.add) widget = kind.add(*made);
    if (!widget) throw std::logic_error(fmt::format("a {} can't be made for '{}'", kind.name, name));
    names.clear();  // found anew when it is asked for next
    return *widget;
}

void Bindings::Miss(std::string_view name, const Kind& kind) const {
    if (drawn) Log::Once(LogLevel::Error, fmt::format("{}: there is no {} '{}'", root.source->where, kind.name, name));
}

Node& Bindings::PlaceFor(const Kind& kind) const {
    Node* place = drawn ? nullptr : root.FindBelow(kind.name == "Button" ? "buttons" : "body");
    return place ? *place : root;
}

Object& Bindings::Bind(std::string_view name, const Kind& kind, bool optional) {
    auto found = Find(name);
    Object* widget = nullptr;
    for (const Name& candidate : found) {
        Object* match = Look(*candidate.node, kind);
        if (widget && match && candidate.level == found.front().level && drawn) {
            Log::Once(LogLevel::Error, fmt::format("{}: there are several '{}'", root.source->where, name));
        }
        if (!widget) widget = match;
    }
    if (widget) return Hold(*widget);
    if (optional && drawn) {
        Node* hidden = root.Find("standIns");
        if (!hidden) {
            hidden = &root.AddChild("standIns");
            hidden->SetActive(false);
        }
        return Hold(Make(*hidden, name, kind));
    }
    Miss(name, kind);
    if (!found.empty() && kind.add) return Hold(*kind.add(*found.front().node));
    return Hold(Make(PlaceFor(kind), name, kind));
}

std::vector<Object*> Bindings::BindAll(std::string_view name, const Kind& kind, int count) {
    std::vector<Object*> list;
    auto take = [&](Node& node) {
        if (Object* widget = Look(node, kind)) list.push_back(&Hold(*widget));
    };
    auto found = Find(name);
    if (found.size() == 1 && found[0].node->ChildCount() && (!kind.add || !kind.get(*found[0].node))) {
        for (size_t i = 0; i < found[0].node->ChildCount(); ++i) take(found[0].node->Child(i));
    } else {
        for (const Name& candidate : found) take(*candidate.node);
    }
    if (!list.empty()) return list;
    Miss(name, kind);
    Kind holder{"Cells", Kind::Of<Node>("").get, nullptr};
    auto& cells = static_cast<Node&>(Make(PlaceFor(kind), name, holder));
    for (int i = 0; i < count; ++i) list.push_back(&Hold(Make(cells, fmt::format("{}{}", name, i), kind)));
    return list;
}

void Bindings::SetValues(const Json& authored) {
    std::string_view where = root.source ? std::string_view(root.source->where) : "a layout";
    where = where.substr(0, where.rfind(':'));
    for (size_t i = 0; i < authored.names.size(); ++i) {
        const Json& json = authored.items[i];
        auto value = std::ranges::find(values, authored.names[i], &Value::name);
        Log::Guard("values of a layout", [&] {
            if (value == values.end()) throw JsonError(where, json.line, fmt::format("there is no value '{}'", authored.names[i]));
            ReadJson(json, *value->type, value->place, {where, true});
        });
    }
}
