// The goals of a match, the same for both players. Each reaches them for himself and is paid once; rules tell what has
// changed.
//     for (const auto& mission : Mission::Missions()) Show(Mission::GetCount(player, mission),
//     Mission::MaxCount(mission));
#pragma once

#include <string>
#include <vector>

#include "Data/Enums.h"

class NetPlayer;
namespace Table {
struct Mission;
}

namespace Mission {

struct RoomMission {  // as this match has it
    const Table::Mission* TableData = nullptr;
    std::vector<float> Parameters;
};

void SetUp(int seed);  // at the start of a match, on every peer
const std::vector<RoomMission>& Missions();
int GetCount(const NetPlayer& player, const RoomMission& mission);  // so far
int MaxCount(const RoomMission& mission);                           // to reach
std::string GetDescription(const RoomMission& mission);
void CheckMission(EMissionCheckType what);  // something of that kind may have changed for the player before the screen

}  // namespace Mission
