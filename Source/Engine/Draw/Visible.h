// The graphics that a camera sees, in draw order. The screen draws this list; the pointer hit-tests it from the end.
//
// Canvases, sorting groups and free sprites are sorted by layer, order, depth (far first), then tree position. Graphics
// on a canvas follow the tree; a nested canvas is sorted separately only if it overrides. Inside a sorting group,
// sprites and groups are sorted among themselves. Sprites and sorting groups on a canvas are sorted among the canvases.
#pragma once

#include <optional>
#include <vector>

#include "Engine/Draw/Graphic.h"

class Camera;

struct Visible {
    Graphic* graphic = nullptr;
    float opacity = 1;         // the product of the enclosing groups
    bool catchesHits = true;   // whether those groups allow hits
    std::optional<Rect> clip;  // in pixels from the top left
};

// Fully transparent graphics, which still catch hits, are included only on request.
// The list is valid until the next call; copy it before calling other code while iterating.
const std::vector<Visible>& FindVisible(const Camera& camera, bool transparentToo = false);
