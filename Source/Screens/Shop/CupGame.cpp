/*
 * Tracks a permutation of cups over slots. NextSwap() only proposes a pair; Finish() applies it
 * and advances the count that varies the next draw, so the two calls must alternate. Deal() and
 * OnArc() are independent of that state.
 */
#include "Screens/Shop/CupGame.h"

#include <algorithm>
#include <numeric>

#include "Data/Well512.h"

static std::vector<int> Indices(int count) {
    std::vector<int> indices(static_cast<size_t>(count));
    std::iota(indices.begin(), indices.end(), 0);
    return indices;
}

CupGame::CupGame(int cups) : slots(Indices(cups)) {}

std::vector<int> CupGame::Deal(int granted, std::vector<int> myths, int32_t pickSeed, int32_t orderSeed) {
    constexpr size_t Decoys = 2;
    // Removing the granted unit first keeps it from being drawn as a decoy and shown twice.
    std::erase(myths, granted);
    myths = RandomExtensions::Shuffle(std::move(myths), pickSeed);
    myths.resize(std::min(myths.size(), Decoys));
    myths.push_back(granted);
    return RandomExtensions::Shuffle(std::move(myths), orderSeed);
}

int CupGame::CupAt(int slot) const { return static_cast<int>(std::ranges::find(slots, slot) - slots.begin()); }

CupGame::Swap CupGame::NextSwap(int32_t seed) const {
    // The unsigned sum wraps instead of overflowing. Seed 7 after three swaps shuffles with 10.
    auto cups = RandomExtensions::Shuffle(Indices(Cups()), static_cast<int32_t>(static_cast<uint32_t>(seed) + swaps));
    return {cups.at(0), cups.at(1)};
}

void CupGame::Finish(Swap swap) {
    std::swap(slots.at(static_cast<size_t>(swap.source)), slots.at(static_cast<size_t>(swap.destination)));
    ++swaps;
}

Vec2 CupGame::OnArc(Vec2 from, Vec2 to, float progress, float height) {
    Vec2 path = to - from;
    float length = glm::length(path);
    Vec2 left = length < 1e-5f ? Vec2(0) : Vec2(-path.y, path.x) / length;
    return from + path * std::clamp(progress, 0.0f, 1.0f) + left * height;
}
