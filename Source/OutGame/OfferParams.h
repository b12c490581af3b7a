// The parameter records of the offer popups that a server push opens. The offer centres embed the same popups as pages.
#pragma once

#include "Engine/Action.h"

namespace Table {
struct ShopProduct;
struct ShopTrigger;
}  // namespace Table

using ProductAction = Action<const Table::ShopProduct*>;

// A triggered package. The popup takes its end from the player's trigger record.
struct ShopNewPresentParam {
    const Table::ShopProduct* TableData = nullptr;
    bool showBg = false;       // True for a popup of its own, false for a page of another.
    ProductAction OnClickBuy;  // Called after every attempt to buy, unless the player declined it.
    ProductAction OnExpired;   // Called whenever the popup has finished hiding.
    static ShopNewPresentParam Example();
};

// A skin that is on offer until its trigger's schedule ends.
struct SkinOnlyPresentParam {
    const Table::ShopProduct* skinTable = nullptr;  // Its first reward is the unit, its second the skin.
    const Table::ShopTrigger* TableData = nullptr;
    ProductAction OnClickBuy;  // Called after every attempt to buy, unless the player declined it.
    bool IsRetrigger = false;  // For analytics: the offer was shown before.
    static SkinOnlyPresentParam Example();
};
