#include "Protocol/Shop.h"

#include "Data/Tables/Shops.h"
#include "Engine/Log.h"

const Table::ShopProduct* GDShopProductItem::TableData() const { return Table::ShopProduct::Get(configId); }

ResetPeriod GDShopProductItem::Period() const {
    const auto* product = TableData();
    if (!product) return {};
    if (product->Subscribe) return ResetPeriod::Daily(product->Subscribe->DurationDays);
    return ResetPeriod::Cooltime(static_cast<float>(product->Cooltime));
}

const Table::ShopTrigger* GDShopTriggerItem::Trigger() const {
    const auto* trigger = Table::ShopTrigger::Get(id);
    if (!trigger) Log::Once(LogLevel::Error, fmt::format("Cannot Find ShopTrigger: {}", id));
    return trigger;
}

static DateTime After(int64_t start, float seconds) {
    return ResetCalculator::GetEndDate(DateTime::FromUnixSeconds(start).ToLocal(), seconds);
}

bool GDShopTriggerItem::CanShowTrigger() const { return Trigger() && ResetCalculator::Now() < GetEndDate(); }
bool GDShopTriggerItem::CanRetrigger() const {
    return Trigger() && ResetCalculator::Now() >= After(lastTriggeredTime, Trigger()->Cooltime);
}
DateTime GDShopTriggerItem::GetEndDate() const {
    return Trigger() ? After(lastTriggeredTime, Trigger()->Duration) : ResetCalculator::Now();
}

DateTime GDLinkShopItem::GetEndDate() const {
    const auto* shop = Table::Shop::Get(shopId);
    return After(lastResetTime, shop ? shop->Duration : 0);
}
