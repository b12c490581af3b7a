// What a player bought, and what is on offer: today's shop, the weekly myth, packages step by step, offers that come up
// by themselves.
#pragma once

#include <cstdint>

#include "Data/ResetCalculator.h"

namespace Table {
struct Shop;
struct ShopProduct;
struct ShopTrigger;
}  // namespace Table

struct GDShopProductItem {  // purchases of a product
    int configId = 0;
    int buyCount = 0;  // since the last reset
    int64_t lastResetTime = 0;

    const Table::ShopProduct* TableData() const;
    ResetPeriod Period() const;  // a subscription lasts to the midnight after its days
    void OnReset() { buyCount = 0; }
};

struct GDShopTriggerItem {  // an offer that came up by itself
    int id = 0;             // of its product and of its trigger
    int buyLimit = 0;       // purchases on top of the product's own limit
    int64_t lastTriggeredTime = 0;

    const Table::ShopTrigger* Trigger() const;
    bool CanShowTrigger() const;
    bool CanRetrigger() const;
    DateTime GetEndDate() const;
};

struct GDLinkShopItem {  // a package whose products open one after the other
    int shopId = 0;
    int currentIndex = 0;  // among the shop's products; -1: none
    int64_t lastResetTime = 0;

    const Table::Shop* TableData() const;
    DateTime GetEndDate() const;  // the client doesn't renew it
};

struct GDDailyShopItem {  // a place in today's shop
    int id = 0;           // of the product
    float efficient = 0;  // per cent off
    int itemType = 0, itemId = 0, count = 0;
};

struct GDWeekShop {
    int weekMythId = 0;  // the unit; its product is the one of 10000 more. Below 1: none
    int64_t lastResetTime = 0;

    ResetPeriod Period() const { return ResetPeriod::Weekly(1); }
    void OnReset() { weekMythId = -1; }
};

struct GDOrderItem {  // paid, but not delivered yet
    int goodsId = 0;
};
