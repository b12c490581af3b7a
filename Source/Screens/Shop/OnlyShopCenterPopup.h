// The skin offer and the weekly myth offer, one page each while they last. A purchase closes the popup; after the
// weekly myth's rewards it opens again if an offer is left.
#pragma once

#include "OutGame/OfferParams.h"

struct OnlyShopCenterParam {};

// The page of the weekly myth.
struct MythOnlyPresentParam {
    const Table::ShopProduct* WeeklyMythTable = nullptr;
    const Table::ShopTrigger* TableData = nullptr;  // Names the product if WeeklyMythTable is null.
    ProductAction OnClickBuy;                       // Called after every attempt to buy, unless the player declined it.
    bool IsRetrigger = false;                       // For analytics: the offer was shown before.

    const Table::ShopProduct* Product() const;
    static MythOnlyPresentParam Example();
};
