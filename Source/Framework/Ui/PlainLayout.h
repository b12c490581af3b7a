// Generates a layout for a screen that has no layout file, from the widgets and operations that its class declares. The
// factories fall back to it, and `draw --layout NAME` prints it as a starting point.
#pragma once

#include <string>
#include <string_view>

struct ScreenClass;

std::string PlainLayout(const ScreenClass& screen);
