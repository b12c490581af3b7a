// The conditions for the red-dot badges on cards, tabs and buttons: something is new or can be upgraded.
#pragma once

namespace Table {
struct PlayerUnit;
}

namespace Reddot {

void Refresh();  // Repaints the dots of the lobby's tab bar, which listens to Event_Refresh_Lobby_Tab_Reddot.

bool CanNewUnit(int unit);  // True for a myth unit that the player has not seen yet.
bool CanNewUnitSkin(int unit);
bool CanUpgradeUnit(int unit);                      // The player has enough gold, and cards or myth points.
bool IsWaveCleanOk(const Table::PlayerUnit& unit);  // The wave that unlocks it has been cleared.

}  // namespace Reddot
