// The course of the wave road, in world units. It crosses the middle at every stop and bends to alternating sides in
// between. A place on it is given by its height.
#pragma once

#include "Engine/Geometry.h"

namespace RoadPath {

constexpr int LastStop = 18;  // The airplane waits there. Stop 0 is the home below the first reward.

float Height(int stop);  // A stop out of range is clamped.
float Side(int stop);    // 1 if the road bends to the right after the stop, else -1.
Vec2 PositionAt(float height);

}  // namespace RoadPath
