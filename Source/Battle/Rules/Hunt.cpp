// The hunt: monsters of the dungeon, one after another, until the last is killed or the time is over.
#include "Battle/Rules/InGameController.h"

void InGameController::StartDungeonMonster(int) {}
void InGameController::ClearDungeonMonster() {}
void InGameController::OnDeadHuntMonster(HuntMonster&) {}
