// A player's purchases and offers: the daily shop, the weekly myth, the growing package and triggered offers.
#pragma once

#include <cstdint>

#include "Data/ResetCalculator.h"

namespace Table {
struct Shop;
struct ShopProduct;
struct ShopTrigger;
}  // namespace Table

struct GDShopProductItem {  // The purchases of one product.
    int configId = 0;
    int buyCount = 0;  // Since the last reset.
    int64_t lastResetTime = 0;

    const Table::ShopProduct* TableData() const;
    ResetPeriod Period() const;  // A subscription ends at the midnight after its last day.
    void OnReset() { buyCount = 0; }
};

struct GDShopTriggerItem {  // A triggered offer.
    int id = 0;             // The id of both the product and its trigger.
    int buyLimit = 0;       // Purchases allowed on top of the product's limit.
    int64_t lastTriggeredTime = 0;

    const Table::ShopTrigger* Trigger() const;
    bool CanShowTrigger() const;
    bool CanRetrigger() const;
    DateTime GetEndDate() const;
};

struct GDLinkShopItem {  // A package whose products unlock one after the other.
    int shopId = 0;
    int currentIndex = 0;  // Index into the shop's products; -1 for none.
    int64_t lastResetTime = 0;

    const Table::Shop* TableData() const;
    DateTime GetEndDate() const;
};

struct GDDailyShopItem {  // A slot of the daily shop.
    int id = 0;           // The product.
    float efficient = 0;  // The discount in per cent.
    int itemType = 0, itemId = 0, count = 0;
};

struct GDWeekShop {
    int weekMythId = 0;  // The unit, or below 1 for none. Its product has this id + 10000.
    int64_t lastResetTime = 0;

    ResetPeriod Period() const { return ResetPeriod::Weekly(1); }
    void OnReset() { weekMythId = -1; }
};

struct GDOrderItem {  // An order that is paid but not yet delivered.
    int goodsId = 0;
};
