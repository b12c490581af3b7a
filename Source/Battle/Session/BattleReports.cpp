/*
 * Reports of a cleared wave or killed boss send nothing here.
 */
#include "Battle/Session/BattleReports.h"

void BattleReports::ClearWave(int) {}
void BattleReports::KillBoss(int) {}
