// Asks the player to confirm a price in gold or diamonds. It buys nothing itself, and stays open until its opener hides
// it, so that a refused purchase can be tried again.
#pragma once

#include "Data/Reward.h"
#include "Engine/Action.h"
#include "Framework/ItemParam.h"

struct BuyCheckParam {
    ::FixedReward FixedReward;  // What is bought.
    int CostId = 0;             // The currency.
    int CostPrice = 0;
    Action<> OnClickBuy;
    static BuyCheckParam Example() { return {{ItemParam::Unit, 3001, 4}, 101, 400, {}}; }
};
