// Asks the player to confirm a price in gold or diamonds.
#pragma once

#include "Data/Reward.h"
#include "Engine/Action.h"

struct BuyCheckParam {
    ::FixedReward FixedReward;  // What is bought.
    int CostId = 0, CostPrice = 0;
    Action<> OnClickBuy;
};
