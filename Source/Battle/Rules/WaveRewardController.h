// After some waves every player chooses a unit, or gambles for a better one.
#pragma once

#include "Battle/World.h"

class WaveRewardController final : public NetController<WaveRewardController> {
  public:
    bool CanReward(int wave) const;
    void StartReward(int wave);
    void ChooseForOthers(int wave);  // who hasn't, when the time is over
};
