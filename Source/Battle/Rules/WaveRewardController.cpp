#include "Battle/Rules/WaveRewardController.h"

bool WaveRewardController::CanReward(int) const { return false; }
void WaveRewardController::StartReward(int) {}
void WaveRewardController::ChooseForOthers(int) {}
