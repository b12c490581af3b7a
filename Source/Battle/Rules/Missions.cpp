#include "Battle/Rules/Missions.h"

void Mission::CheckMission(EMissionCheckType) {}
