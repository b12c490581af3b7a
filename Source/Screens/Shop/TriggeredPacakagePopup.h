// A popup with the weekly myth package as a card. No screen opens it.
#pragma once

namespace Table {
struct ShopProduct;
}

struct TriggeredPacakageParam {
    const Table::ShopProduct* WeeklyMythTable = nullptr;
    bool IsRetrigger = false;  // For analytics: the offer was shown before.
};
