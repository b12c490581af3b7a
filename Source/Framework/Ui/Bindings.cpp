/*
 * Finds the widgets that a component declares among the nodes below its root and makes those that
 * aren't there. Bind() and BindAll() take candidates from Find(), test them with Look() and fall
 * back to Make(); Hold() pins what they return. Find() works from a cache that Make() empties, so
 * its span must not be used after Make(). Ask() runs the same path on a temporary node, where
 * Make() also reports each widget to the Probing record. SetValues() writes a layout's values
 * through the pointers that BindValue() stored.
 */
#include "Framework/Ui/Bindings.h"

#include "Engine/Assets/Assets.h"
#include "Engine/Json.h"
#include "Engine/Scene/Layout.h"
#include "Framework/Ui/ViewFactory.h"

Bindings::Bindings() : root(component::Building::Current()) {}

// Returns the component's own nodes of that name, the shallowest first.
std::span<const Bindings::Name> Bindings::Find(std::string_view name) {
    if (names.empty()) {
        auto add = [&](const Node& parent, int level) {
            for (size_t i = 0; i < parent.ChildCount(); ++i)
                names.push_back({parent.Child(i).name, &parent.Child(i), level});
        };
        add(root, 0);
        // Goes by index, as add() grows the vector. Nodes are listed level by level; a nested view
        // is listed itself, but its children aren't.
        for (size_t i = 0; i < names.size(); ++i) {
            if (!names[i].node->Get<ViewBase>()) add(*names[i].node, names[i].level + 1);
        }
        // Stable, so equal names keep the order of their levels.
        std::ranges::stable_sort(names, {}, &Name::name);
    }
    return std::ranges::equal_range(names, name, {}, &Name::name);
}

Object* Bindings::Look(Node& at, const Kind& kind) {
    if (Object* own = kind.get(at)) return own;
    for (size_t i = 0; i < at.ChildCount(); ++i) {
        // A nested view is entered only if it has the wanted type itself, and then the call
        // returns at its first line.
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

namespace {
struct Probing {  // Set while Ask() collects the widgets that a class declares.
    std::vector<Bindings::Wanted>* answers = nullptr;
    Node* probe = nullptr;
};
}  // namespace

std::vector<Bindings::Wanted> Bindings::Ask(const ComponentType& type, std::vector<std::string>& operations) {
    std::vector<Wanted> wanted;
    auto& probing = Service<Probing>();
    Own<Node> probe = ::Make<Node>();
    // Put back afterwards, so that an Ask() within another one doesn't lose the outer record.
    Probing outer = std::exchange(probing, {&wanted, probe.Get()});
    Component& component = probe->Add(type);
    probing = outer;
    for (const Operation* operation : component.Operations()) operations.emplace_back(operation->name);
    return wanted;
}

Object& Bindings::Make(Node& parent, std::string_view name, const Kind& kind, int count) {
    std::string address = fmt::format("UI/Kit/{}", kind.name);
    if (const ScreenClass* screen = ScreenClass::Find(kind.name))
        address = screen->Address();
    else if (!Service<Assets>().Has<Layout>(address))
        address.clear();

    Ref<Node> made = address.empty() ? nullptr : Build(address, parent);
    if (!made) made = parent.AddChild("");
    made->name = name;
    Object* widget = Look(*made, kind);
    if (!widget && kind.add) widget = kind.add(*made);
    if (!widget) throw std::logic_error(fmt::format("a {} can't be made for '{}'", kind.name, name));
    names.clear();  // The cache is rebuilt on the next lookup.

    const Probing& probing = Service<Probing>();
    // Nested views that are built on the way have other roots, so only the asked class's own
    // widgets are reported.
    if (probing.probe == &root) {
        Vec2 size = made->Size() == Vec2(0) ? Vec2(100) : made->Size();
        probing.answers->push_back({std::string(name), std::string(kind.name), address, size, count});
    }
    return *widget;
}

void Bindings::Miss(std::string_view name, const Kind& kind) const {
    if (root.source)
        Log::Once(LogLevel::Error, fmt::format("{}: there is no {} '{}'", root.source->where, kind.name, name));
}

Object& Bindings::Bind(std::string_view name, const Kind& kind, bool optional) {
    auto found = Find(name);
    Object* widget = nullptr;
    // Goes on after the first match only to notice another one on the shallowest level; deeper
    // duplicates are passed over silently.
    for (const Name& candidate : found) {
        Object* match = Look(*candidate.node, kind);
        if (widget && match && candidate.level == found.front().level && root.source) {
            Log::Once(LogLevel::Error, fmt::format("{}: there are several '{}'", root.source->where, name));
        }
        if (!widget) widget = match;
    }
    if (widget) return Hold(*widget);
    // A probe skips this branch, so that Make() reports optional widgets as well.
    if (optional && Service<Probing>().probe != &root) {  // The placeholder accepts every call but is never visible.
        Node* hidden = root.Find("placeholders");
        if (!hidden) {
            hidden = &root.AddChild("placeholders");
            hidden->SetActive(false);
        }
        Node& placeholder = hidden->AddChild(std::string(name));
        return Hold(kind.add ? *kind.add(placeholder) : placeholder);
    }
    Miss(name, kind);
    // The node exists but lacks the component, so it is added there and keeps the node's place in
    // the layout.
    if (!found.empty() && kind.add) return Hold(*kind.add(*found.front().node));
    return Hold(Make(root, name, kind));
}

std::vector<Object*> Bindings::BindAll(std::string_view name, const Kind& kind, int count) {
    std::vector<Object*> list;
    auto take = [&](Node& node) {
        if (Object* widget = Look(node, kind)) list.push_back(&Hold(*widget));
    };
    auto found = Find(name);
    // A single node with children that isn't of the type itself is taken as the container. Node
    // has no `add`, so one "items" with three children gives those three, while two nodes named
    // "items" give the two.
    if (found.size() == 1 && found[0].node->ChildCount() && (!kind.add || !kind.get(*found[0].node))) {
        for (size_t i = 0; i < found[0].node->ChildCount(); ++i) take(found[0].node->Child(i));
    } else {
        for (const Name& candidate : found) take(*candidate.node);
    }
    if (!list.empty()) return list;
    Miss(name, kind);
    list.push_back(&Hold(Make(root, name, kind, count)));
    return list;
}

// Must run after the members are initialised: BindValue() returns the default for the member,
// which would overwrite a value set earlier.
void Bindings::SetValues(const Json& authored) {
    std::string_view where = root.source ? std::string_view(root.source->where) : "a layout";
    where = where.substr(0, where.rfind(':'));
    for (size_t i = 0; i < authored.names.size(); ++i) {
        const Json& json = authored.items[i];
        auto value = std::ranges::find(values, authored.names[i], &Value::name);
        Log::Guard("values of a layout", [&] {
            if (value == values.end())
                throw JsonError(where, json.line, fmt::format("there is no value '{}'", authored.names[i]));
            ReadJson(json, *value->type, value->place, {where, true});
        });
    }
}
