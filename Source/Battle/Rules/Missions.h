// The goals of a match, the same for both players.
#pragma once

#include "Data/Enums.h"

namespace Mission {
void SetUp(int seed);  // at the start of a match: which ones it has, the same for both players
void CheckMission(EMissionCheckType what);  // something of that kind has changed for the player before the screen
}
