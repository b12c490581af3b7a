/*
 * Works out when a player's purchases reset and when offers start and end, by combining the stored
 * start times with durations from the shop tables. Start times are Unix seconds and go through one
 * helper that moves them to China time, the clock they are compared on.
 */
#include "Protocol/Shop.h"

#include "Data/Tables/Shops.h"
#include "Engine/Log.h"

const Table::ShopProduct* GDShopProductItem::TableData() const { return Table::ShopProduct::Get(configId); }

ResetPeriod GDShopProductItem::Period() const {
    const auto* product = TableData();
    if (!product) return {};
    // A subscription's duration takes precedence; the product's Cooltime then has no effect.
    if (product->Subscribe) return ResetPeriod::Daily(product->Subscribe->DurationDays);
    return ResetPeriod::Cooltime(static_cast<float>(product->Cooltime));
}

const Table::ShopTrigger* GDShopTriggerItem::Trigger() const { return Table::ShopTrigger::Get(id); }

static bool HasRow(const GDShopTriggerItem& offer, std::string_view asker) {
    if (!offer.Trigger()) Log::Once(LogLevel::Error, fmt::format("{} Cannot Find ShopTrigger: {}", asker, offer.id));
    return offer.Trigger() != nullptr;
}

static DateTime After(int64_t start, float seconds) {
    return ResetCalculator::GetEndDate(DateTime::FromUnixSeconds(start).ToChina(), seconds);
}

bool GDShopTriggerItem::CanShowTrigger() const {
    // The row is tested first, so a missing one is reported under this method's name. At the end
    // date itself the offer is already hidden.
    return HasRow(*this, "CanShowTrigger") && ResetCalculator::Now() < GetEndDate();
}
bool GDShopTriggerItem::CanRetrigger() const {
    // The cooldown counts from the moment of triggering, not from the end of the offer.
    return Trigger() && ResetCalculator::Now() >= After(lastTriggeredTime, Trigger()->Cooltime);
}
DateTime GDShopTriggerItem::GetEndDate() const {
    // Without a row the offer ends now, so it is never shown as running.
    return HasRow(*this, "GetEndDate") ? After(lastTriggeredTime, Trigger()->Duration) : ResetCalculator::Now();
}

const Table::Shop* GDLinkShopItem::TableData() const { return Table::Shop::Get(shopId); }
DateTime GDLinkShopItem::GetEndDate() const { return After(lastResetTime, TableData() ? TableData()->Duration : 0); }
