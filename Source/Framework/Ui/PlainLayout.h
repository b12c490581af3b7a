// The layout of a screen that nobody has drawn yet, written from what its class asks for: titles on top, lists in
// grids, a button for every operation. Factories use it where a file is missing; `draw --layout NAME` prints it, as a
// start.
#pragma once

#include <string>
#include <string_view>

struct ScreenClass;

std::string PlainLayout(const ScreenClass& screen);
