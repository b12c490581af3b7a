// The rules of the shell game that reveals a myth unit, without widgets: what the cups hold, which two swap next, and
// where each one stands. Cups and slots count from 0, and cup i starts in slot i. MythOpenPopup shows it.
#pragma once

#include <cstdint>
#include <vector>

#include "Engine/Geometry.h"

class CupGame {
  public:
    explicit CupGame(int cups);

    // The granted unit and up to two others of `myths`, in the order of the cups.
    static std::vector<int> Deal(int granted, std::vector<int> myths, int32_t pickSeed, int32_t orderSeed);

    int SlotOf(int cup) const { return slots.at(static_cast<size_t>(cup)); }
    int CupAt(int slot) const;
    int DrawOrderOf(int cup) const { return Cups() - 1 - SlotOf(cup); }  // The first slot is in front.
    int Cups() const { return static_cast<int>(slots.size()); }

    struct Swap {
        int source, destination;  // Two different cups.
    };
    Swap NextSwap(int32_t seed) const;  // The seed stays the same for a whole game. It needs at least two cups.
    void Finish(Swap swap);

    // Where a cup is during a swap: `progress` of the way, and `height` to the left of it. Two cups that swap thus pass
    // on opposite sides.
    static Vec2 OnArc(Vec2 from, Vec2 to, float progress, float height);

  private:
    std::vector<int> slots;  // By cup.
    uint32_t swaps = 0;
};
