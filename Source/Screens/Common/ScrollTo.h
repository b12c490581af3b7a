// Scrolls a vertical area from code.
#pragma once

#include "Engine/Motion/Tween.h"
#include "Engine/Ui/ScrollArea.h"

// Where a node lies in the area's content; y is its distance from the top.
inline Vec2 PositionInContent(const ScrollArea& area, const Node& node) {
    Vec2 local = area.content.ToLocal(node.WorldPosition());
    return {local.x, std::abs(local.y)};
}

// Slides the content until the point `y` units below its top is at the top of the viewport, or as near as it can get.
inline Tween ScrollTo(ScrollArea& area, float y) {
    float last = std::max(0.0f, area.content.Size().y - area.viewport.Size().y);
    area.Stop();
    return Tween::MoveAnchored(area.content, {Tween::Same, std::clamp(y, 0.0f, last)}, RealMs(300));
}
