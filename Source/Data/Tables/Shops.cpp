/*
 * Registers the shop tables and answers questions about shops, triggered offers and products.
 * ShopProduct::Link() turns a product's ids into pointers to its shop, trigger and subscription,
 * and IsDailyProduct() relies on that shop pointer. The daily reset limits add a bonus from
 * DailyLuck to the counts in ShopConfig.
 */
#include "Data/Tables/Shops.h"

#include "Data/TableInfo.h"
#include "Data/Tables/Collection.h"
#include "Engine/Numbers.h"

namespace Table {

REGISTER_TABLE(Shop);
REGISTER_TABLE(ShopSubscribe);
REGISTER_TABLE(ShopTrigger);
REGISTER_TABLE(ShopProduct);
REGISTER_TABLE(ShopConfig);

std::string Shop::GetPlacement() const {
    if (Id >= 1 && Id <= 6) return "normal_shop";
    return Id == 7 ? "vip_shop" : Id == 200 ? "trigger_shop" : "etc_shop";
}

std::vector<const ShopTrigger*> ShopTrigger::GetShopTriggers(EShopTriggerType type) {
    std::vector<const ShopTrigger*> triggers;
    for (const ShopTrigger& trigger : Items()) {
        if (trigger.HasTriggerType(type)) triggers.push_back(&trigger);
    }
    return triggers;
}

bool ShopTrigger::HasTriggerType(EShopTriggerType type) const {
    return std::ranges::find(TriggerContexts, type, &TriggerContext::TriggerType) != TriggerContexts.end();
}

// An empty result means either no context of this type or one without parameters; HasTriggerType()
// tells them apart.
std::vector<float> ShopTrigger::GetTriggerParams(EShopTriggerType type) const {
    auto context = std::ranges::find(TriggerContexts, type, &TriggerContext::TriggerType);
    return context == TriggerContexts.end() ? std::vector<float>() : context->TriggerParams;
}

// Triggers and subscriptions are keyed by the product's own Id; only the shop goes through ShopId.
void ShopProduct::Link() {
    Shop = Table::Shop::Get(ShopId);
    Trigger = ShopTrigger::Get(Id);
    Subscribe = ShopSubscribe::Get(Id);
}

bool ShopProduct::IsDailyFree() const {
    const auto& free = ShopConfig::Get().DailyShopFreeProductIds;
    return std::ranges::find(free, Id) != free.end();
}

// False until Link() has found a shop. The free products are excluded in shop 2 only.
bool ShopProduct::IsDailyProduct() const { return Shop && Shop->IsResettable && !(ShopId == 2 && IsDailyFree()); }

int ShopProduct::GetCostType() const {
    switch (PayType) {
        case EShopProductPayType::Cost: return CostId == ItemType::Gold ? 1 : CostId == ItemType::Diamond ? 2 : 0;
        case EShopProductPayType::IAP: return 3;
        case EShopProductPayType::Free: return 4;
        case EShopProductPayType::Ads: return 5;
    }
    return 0;
}

// For SkinType this looks up product 400 and checks that its ShopId is 400 too.
bool ShopProduct::IsTypeOfShopTrigger(ShopTriggerType type) {
    int number = static_cast<int>(type);
    const ShopProduct* product = Get(number);
    return product && product->ShopId == number;
}

ShopConfig::Products ShopConfig::ProductsOf(const std::vector<int>& ids) {
    Products products;
    // Unknown ids stay in the list as null, so positions still match those in ids.
    for (int id : ids) products.push_back(ShopProduct::Get(id));
    return products;
}

static int MoreResets(int dailyLuckId) {
    return ToWhole<int>(DailyLuck::GetValue(dailyLuckId, ELuckBuffType::DailyShopResetCount));
}
int ShopConfig::GetDailyShopAdsResetCount(int dailyLuckId) {
    return Get().DailyShopAdsResetCount + MoreResets(dailyLuckId);
}
int ShopConfig::GetDailyShopCostResetCount(int dailyLuckId) {
    return Get().DailyShopCostResetCount + MoreResets(dailyLuckId);
}

}  // namespace Table
