// Whoever fights beside a newcomer gets twice the gold and scrolls. The server pays the total, and the result popup
// counts it up from the half.
#pragma once

#include "Data/Enums.h"

struct NewcomerBonus {
    static constexpr int Factor = 2;
    static constexpr bool Covers(int itemType) { return itemType == ItemType::Gold || itemType == ItemType::Scroll; }
};
