// What a camera sees, in the order in which it is drawn: the screen draws this list, the pointer searches it from its
// end.
//
// Canvases, sorting groups and sprites that stand in neither share one order: by layer, order, depth (far first), then
// place in the tree. On a canvas graphics follow the tree; a canvas inside another has a place of its own only if it
// overrides. In a sorting group, sprites and groups are ordered among themselves. Sprites and sorting groups on a
// canvas take their place among the canvases.
#pragma once

#include <optional>
#include <vector>

#include "Engine/Draw/Graphic.h"

class Camera;

struct Visible {
    Graphic* graphic = nullptr;
    float opacity = 1;         // of the groups above it
    bool catchesHits = true;   // whether those groups let a pointer through to it
    std::optional<Rect> clip;  // in pixels from the top left
};

// Without those that the groups above hide altogether, unless they are asked for: they still catch hits.
// The list is good until the next call; whoever calls others while reading it takes a copy.
const std::vector<Visible>& FindVisible(const Camera& camera, bool transparentToo = false);
