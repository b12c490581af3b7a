// The goals of a match. Both players get the same missions, complete them separately and are paid once for each. The
// rules call CheckMission when something relevant changes.
//     for (const auto& mission : Mission::Missions())
//         Show(Mission::GetCount(player, mission), Mission::MaxCount(mission));
#pragma once

#include <string>
#include <vector>

#include "Data/Enums.h"

class NetPlayer;
namespace Table {
struct Mission;
}

namespace Mission {

struct RoomMission {  // A mission with the parameters drawn for this match.
    const Table::Mission* TableData = nullptr;
    std::vector<float> Parameters;
};

void SetUp(int seed);  // Runs on every peer at the start of a match.
const std::vector<RoomMission>& Missions();
int GetCount(const NetPlayer& player, const RoomMission& mission);  // The progress so far.
int MaxCount(const RoomMission& mission);                           // The target.
std::string GetDescription(const RoomMission& mission);
void CheckMission(EMissionCheckType what);  // Checks the local player's missions of that kind.
void CheckAll();

}  // namespace Mission
