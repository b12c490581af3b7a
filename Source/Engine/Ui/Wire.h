// A call written in a layout, which a widget makes when it is used:
//     "OnClickNumber(3)"    on the nearest component above that has this operation (OPERATION in Component.h)
//     "shopView.OnClose"    on a component of the nearest node of that name
//     "^ShopPopup.OnBuy"    on the nearest component above of that class
#pragma once

#include <string>
#include <string_view>

#include "Engine/Scene/Node.h"

struct Wire {
    std::string target;  // a node's name, or ^ and a class; if empty, any component with the operation
    std::string operation;
    std::string arguments;

    bool Parse(std::string_view text);
    explicit operator bool() const { return !operation.empty(); }

    Component* Receiver(const Node& from) const;  // null if no component has the operation
    // The value is appended to the layout's arguments. A call without a receiver is logged.
    void Call(const Node& from, std::string_view value = {}) const;
};
