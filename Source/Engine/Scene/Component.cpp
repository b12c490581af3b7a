/*
 * Keeps a registry of component types by name and drives the lifecycle of components. SetEnabled
 * and OnEnd both go through Refresh, which compares the wanted state with `running` and calls
 * OnEnable or OnDisable only on a change. Operations let text call a component: Invoke finds one
 * by name, while NextArgument and ReadArgument split and convert argument text.
 */
#include "Engine/Scene/Component.h"

#include "Engine/Log.h"
#include "Engine/Scene/Node.h"
#include "Engine/Scene/Stage.h"

namespace {
std::map<std::string_view, const ComponentType*>& Known() {
    // Built on first use, so Add also works during static initialisation. The keys are views of
    // the types' names.
    static std::map<std::string_view, const ComponentType*> types;
    return types;
}
}  // namespace

void ComponentType::Add(const ComponentType& type) {
    if (!Known().emplace(type.name, &type).second) {
        fmt::print(stderr, "two components are called {}\n", type.name);
        std::abort();
    }
}

const ComponentType* ComponentType::Find(std::string_view name) {
    auto it = Known().find(name);
    return it == Known().end() ? nullptr : it->second;
}

void ComponentType::ThrowUnregistered(std::string_view name) {
    throw std::logic_error(fmt::format("the class {} is not registered", name));
}

Component::Component() : node(component::Building::Current()) {}

void Component::SetEnabled(bool value) {
    enabled = value;
    Refresh();
}

void Component::Show(bool on) { node.SetActive(on); }

void Component::Refresh() {
    bool should = enabled && created && Alive() && node.Active();
    if (should == running) return;
    // Set before Begin and the hook, so that a nested Refresh from either compares against the new
    // state.
    running = should;
    if (running) Service<Stage>().Begin(*this);
    uint32_t hook = running ? ComponentType::Enable : ComponentType::Disable;
    if (type->hooks & hook) Log::Guard(type->name, [&] { running ? OnEnable() : OnDisable(); });
}

void Component::OnEnd() {
    // Clearing `enabled` first makes Refresh run OnDisable on a running component before
    // OnDestroy.
    enabled = false;
    Refresh();
    if (created && (type->hooks & ComponentType::Destroy)) Log::Guard(type->name, [&] { OnDestroy(); });
}

bool Component::Invoke(std::string_view operation, std::string_view argument) {
    for (const Operation* known : operations) {
        if (known->name != operation) continue;
        Log::Guard(fmt::format("{}::{}", type->name, operation), [&] { known->call(argument); });
        return true;
    }
    return false;
}

bool Component::Has(std::string_view operation) const {
    return std::ranges::any_of(operations, [&](const Operation* known) { return known->name == operation; });
}

std::string_view Operation::NextArgument(std::string_view& rest) {
    while (rest.starts_with(' ')) rest.remove_prefix(1);
    // A quoted text is the last argument, so it needs no escapes for the commas and quotes that a player types.
    if (rest.size() >= 2 && rest.starts_with('"') && rest.ends_with('"')) {
        std::string_view quoted = std::exchange(rest, {});
        return quoted.substr(1, quoted.size() - 2);
    }
    // From `5, "a, b"` this returns `5` and leaves ` "a, b"`; the next call drops the space,
    // returns `a, b` and leaves nothing.
    size_t comma = rest.find(',');
    std::string_view argument = rest.substr(0, comma);
    rest = comma == std::string_view::npos ? std::string_view() : rest.substr(comma + 1);
    return argument;
}

void Operation::ReadArgument(std::string_view text, const TypeInfo& type, void* value) {
    if (text.empty()) return;  // keeps the default
    if (type.kind == TypeInfo::Kind::Text)
        *static_cast<std::string*>(value) = text;
    else
        ReadJson(Json::Parse(text, "argument"), type, value);
}
