// What a camera sees, in the order in which it is drawn: the screen draws this list, the pointer searches it from its end.
#pragma once

#include <optional>
#include <vector>

#include "Engine/Draw/Graphic.h"

class Camera;

struct Visible {
    Graphic* graphic = nullptr;
    float opacity = 1;          // of the groups above it
    bool catchesHits = true;    // whether those groups let a pointer through to it
    std::optional<Rect> clip;   // in pixels from the top left
};

// Without those that the groups above hide altogether, unless they are asked for: they still catch hits.
std::vector<Visible> FindVisible(const Camera& camera, bool transparentToo = false);
