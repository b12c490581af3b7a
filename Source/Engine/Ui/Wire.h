// A call that a layout names, made when something happens to a widget:
//     "OnClickNumber(3)"    on the nearest component above that has this operation (OPERATION in Component.h)
//     "shopView.OnClose"    on a component of the nearest node of that name
//     "^ShopPopup.OnBuy"    on the nearest component above of that class
#pragma once

#include <string>
#include <string_view>

#include "Engine/Scene/Node.h"

struct Wire {
    std::string target;  // a node's name, or ^ and a class; empty: whoever has the operation
    std::string operation;
    std::string arguments;

    bool Parse(std::string_view text);
    explicit operator bool() const { return !operation.empty(); }

    Component* Receiver(const Node& from) const;  // null when nobody has that operation
    // The value follows the arguments that the layout gives. A call that reaches nobody is logged.
    void Call(const Node& from, std::string_view value = {}) const;
};
