// Helpers that inspect a screen by node name.
#pragma once

#include "Screens/Common/ScreenOf.h"

// Throws for a missing name, so a renamed node fails the test with a readable message and callers
// need no null check.
inline Node& Part(const Component& view, std::string_view name) {
    Node* found = view.node.FindBelow(name);
    if (!found) throw std::runtime_error("there is no " + std::string(name));
    return *found;
}
inline bool Seen(const Component& view, std::string_view name) { return Part(view, name).Active(); }
inline std::string Text(const Component& view, std::string_view name) {
    return Part(view, name).GetBelow<Label>()->Text();
}

template <class Record>
const Record& Given(ScreenOf<Record>& screen) {
    // The cast is unchecked, so Record must be the type that the screen was opened with.
    return *static_cast<const Record*>(screen.Find()->RecordData());
}
