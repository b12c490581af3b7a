/*
 * Splits a call written in a layout into target, operation and arguments, and makes that call when
 * asked. The receiver is looked up by climbing from the calling node on each call, so no pointer
 * to it is kept between calls.
 */
#include "Engine/Ui/Wire.h"

#include "Engine/Log.h"

bool Wire::Parse(std::string_view text) {
    std::string_view name = text.substr(0, text.find('('));
    if (name.size() < text.size()) {
        if (!text.ends_with(')')) return false;
        arguments = text.substr(name.size() + 1, text.size() - name.size() - 2);
    }
    size_t dot = name.rfind('.');
    if (dot != name.npos) target = name.substr(0, dot);
    operation = name.substr(dot == name.npos ? 0 : dot + 1);
    // Empty text passes as no call, but text without an operation, such as "shopView." or "(3)",
    // is refused.
    return operation.empty() == text.empty();
}

Component* Wire::Receiver(const Node& from) const {
    std::string_view wantedClass = target.starts_with('^') ? std::string_view(target).substr(1) : std::string_view();
    auto on = [&](const Node& node) -> Component* {
        for (const auto& component : node.Components()) {
            if ((wantedClass.empty() || component->Type().name == wantedClass) && component->Has(operation))
                return component.Get();
        }
        return nullptr;
    };
    for (const Node* node = &from; node; node = node->Parent()) {
        if (target.empty() || !wantedClass.empty()) {
            if (Component* found = on(*node)) return found;
        } else if (const Node* named = node->name == target ? node : node->FindBelow(target)) {
            // The first node found with that name decides: if none of its components has the
            // operation, the result is null, and the search doesn't climb further.
            return on(*named);
        }
    }
    return nullptr;
}

void Wire::Call(const Node& from, std::string_view value) const {
    if (operation.empty()) return;
    Component* receiver = Receiver(from);
    if (!receiver)
        return Log::Error("{}: no receiver for {}{}{}", from.name, target, target.empty() ? "" : ".", operation);
    Pin pin(*receiver);
    receiver->Invoke(operation,
                     fmt::format("{}{}{}", arguments, arguments.empty() || value.empty() ? "" : ", ", value));
}
