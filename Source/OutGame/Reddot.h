// Whether something of the player's is new or can be improved: what cards, tabs and buttons put their marks on.
#pragma once

namespace Table {
struct PlayerUnit;
}

namespace Reddot {

bool CanNewUnit(int unit);  // a myth unit that the player has not seen yet
bool CanNewUnitSkin(int unit);
bool CanUpgradeUnit(int unit);                      // what it needs is there: cards, or myth points, and gold
bool IsWaveCleanOk(const Table::PlayerUnit& unit);  // the wave is cleared that unlocks it

}  // namespace Reddot
