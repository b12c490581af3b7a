#include "Battle/Rules/Missions.h"

void Mission::SetUp(int) {}
void Mission::CheckMission(EMissionCheckType) {}
