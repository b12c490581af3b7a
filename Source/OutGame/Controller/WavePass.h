// Server actions on the wave pass and the wave road.
#pragma once

#include "Engine/Task.h"

namespace Controller {

class WavePass {
  public:
    static Task<bool> GiveWavePassReward();  // Claims all reached levels, and returns while the rewards are showing.
    static Task<bool> GiveWaveRoadReward(int rowId);  // Waits until the player has closed the rewards.
    static Task<bool> WavePassBoost();                // The caller plays the video first.
};

}  // namespace Controller
