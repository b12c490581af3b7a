/*
 * Places the road's stops and bends the road between them in half sine waves.
 */
#include "Screens/Lobby/RoadPath.h"

#include <algorithm>
#include <cmath>

#include "Engine/Numbers.h"

namespace RoadPath {

constexpr float Heights[LastStop + 1] = {-1.91f, 3.16f,  8.2f,   13.27f, 18.3f,  23.44f, 28.51f, 33.62f, 38.69f, 43.72f,
                                         48.79f, 53.86f, 58.96f, 63.96f, 69.12f, 74.1f,  79.2f,  84.27f, 89.67f};
constexpr float Sway = 2;  // The sprites "Road/Island" and "Road/Bridge" are drawn for this width of a bend.

float Height(int stop) { return Heights[std::clamp(stop, 0, LastStop)]; }

float Side(int stop) { return stop % 2 ? 1 : -1; }

Vec2 PositionAt(float height) {
    // Stop 17 is the last start, since past it both heights would be equal and part would divide
    // by zero.
    int stop = 0;
    while (stop + 1 < LastStop && height >= Height(stop + 1)) ++stop;
    float part = (height - Height(stop)) / (Height(stop + 1) - Height(stop));
    // Height 5.68 is halfway from stop 1 to stop 2, so x is 2.
    return {Side(stop) * Sway * std::sin(Pi * part), height};
}

}  // namespace RoadPath
