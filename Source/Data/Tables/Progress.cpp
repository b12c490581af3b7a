/*
 * Finds the points a pass level needs and the end of a wave road, and links tutorials into chains
 * in both directions.
 */
#include "Data/Tables/Progress.h"

#include "Data/TableInfo.h"

namespace Table {

REGISTER_TABLE(WavePass);
REGISTER_TABLE(WavePassConfig);
REGISTER_TABLE(WaveRoad);
REGISTER_TABLE(Tutorial);
REGISTER_TABLE(TutorialStep);
REGISTER_TABLE(TutorialConfig);
REGISTER_TABLE(Schedule);
REGISTER_TABLE(ReviewConfig);

int WavePass::GetNeedPassPoint(int level) {
    // Levels past the last row use that row, and a missing row gives 0.
    const WavePass* row = Get(std::clamp(level, 0, GetMaxLevel()));
    return row ? row->NeedPoint : 0;
}

// Tests for empty first, as back() needs an element. Rows are compared by address.
bool WaveRoad::IsEnd(int waveGroup) const { return !All(waveGroup).empty() && All(waveGroup).back() == this; }

void Tutorial::LinkAll() {
    auto& tutorials = Service<Storage>();
    // Needs its own loop: the next one sets Prev on other rows, so clearing there could erase a
    // link just made.
    for (Tutorial& tutorial : tutorials.items) tutorial.Prev = nullptr;
    for (Tutorial& tutorial : tutorials.items) {
        Tutorial* next = tutorials.Find(tutorial.NextTutorialId);
        tutorial.Next = next;
        if (next) next->Prev = &tutorial;
    }
}

std::vector<const Tutorial*> Tutorial::Heads(bool inGame) {
    std::vector<const Tutorial*> heads;
    for (const Tutorial& tutorial : Items()) {
        if (tutorial.IsHead && tutorial.IsInGame == inGame) heads.push_back(&tutorial);
    }
    return heads;
}

}  // namespace Table
