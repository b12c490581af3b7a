// Offers the paid track of the wave pass. The opener buys the product and closes the popup.
#pragma once

#include "Engine/Action.h"

struct PremiumPassParam {
    Action<> OnClickBuy;
};
