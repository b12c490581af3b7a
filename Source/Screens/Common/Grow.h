// For a list of widgets whose length comes from a table or the server, and not from the layout:
//     Grow(cards, rows.size(), grid);
//     cards.Fill(rows, makeParam);
#pragma once

#include "Engine/Scene/Layout.h"
#include "Framework/Ui/View.h"

// Adds views below `parent`, from the class's own layout, until the list has `count` of them.
template <class T>
void Grow(WidgetList<T>& list, size_t count, Node& parent) {
    while (list.size() < count)
        list.widgets.push_back(&Build("UI/Views/" + std::string(NameOf<T>()), parent)->template GetOrAdd<T>());
}
