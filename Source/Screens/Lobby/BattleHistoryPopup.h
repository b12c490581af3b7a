// The player's recent battles, the newest first. The lobby menu opens it.
#pragma once

struct BattleHistoryParam {};
