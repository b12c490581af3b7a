/*
 * Works out the open offers from the player's record on each call and caches nothing, so answers
 * follow the record and the clock. Packages and skins share one trigger list and are told apart by
 * IsSkin, while the weekly offer has a record of its own. Apart from IsSkin and IsOpenEnded, the
 * functions need a logged-in player.
 */
#include "OutGame/Offers.h"

#include "Framework/DataHelper.h"
#include "OutGame/GDRoleHelper.h"
#include "OutGame/OutGameClient.h"

using Table::ShopProduct;

// An unknown id counts as not a skin.
bool Offers::IsSkin(int productId) {
    const auto* product = ShopProduct::Get(productId);
    return product && product->ShopId == static_cast<int>(Table::ShopTriggerType::SkinType);
}

std::vector<const ShopProduct*> Offers::LiveTriggers() {
    const GDRole& role = OutGameClient::Role();
    std::vector<const ShopProduct*> packages;
    for (const GDShopTriggerItem& trigger : role.shopTriggers) {
        if (!IsSkin(trigger.id) && role.CanBuyProduct(trigger.id) && trigger.CanShowTrigger())
            packages.push_back(ShopProduct::Get(trigger.id));
    }
    return packages;
}

const ShopProduct* Offers::SkinOffer() {
    const GDRole& role = OutGameClient::Role();
    for (const GDShopTriggerItem& trigger : role.shopTriggers) {
        if (!IsSkin(trigger.id) || !role.CanBuyProduct(trigger.id)) continue;
        const auto* product = ShopProduct::Get(trigger.id);
        // EndDate looks the schedule up again, so an offer whose schedule is over is passed over
        // and the search goes on.
        if (EndDate(*product) > ResetCalculator::Now()) return product;
    }
    return nullptr;
}

const ShopProduct* Offers::WeeklyMyth() {
    constexpr int MythToProduct = 10'000;
    const GDRole& role = OutGameClient::Role();
    if (role.weekShop.weekMythId < 1) return nullptr;
    // Myth 5 is sold as product 10005. The sum is made in 64 bits so that a very large id can't
    // overflow an int first.
    int id = Saturate<int>(int64_t{role.weekShop.weekMythId} + MythToProduct);
    return id != Service<DataHelper>().mythId && role.CanBuyProduct(id) ? ShopProduct::Get(id) : nullptr;
}

// The order of the tests matters: a skin is triggered too, but ends with its schedule, not with
// the player's trigger record. What has no trigger is taken as the weekly offer.
DateTime Offers::EndDate(const ShopProduct& offer) {
    const GDRole& role = OutGameClient::Role();
    if (IsSkin(offer.Id)) {
        const auto* schedule = offer.Trigger ? Table::Schedule::Get(offer.Trigger->ScheduleId) : nullptr;
        return schedule ? schedule->EndDate : DateTime();
    }
    if (!offer.HasTrigger()) return ResetCalculator::GetEndDate(role.weekShop);
    const GDShopTriggerItem* trigger = role.GetShopTriggerItem(offer.Id);
    return trigger ? trigger->GetEndDate() : DateTime();
}

bool Offers::IsOpenEnded(DateTime end) { return end > ResetCalculator::Now().AddMonths(12); }

// The key holds just the kind and the id, such as shopTriggerReddot_1203, so a later trigger of
// the same product shares its mark.
static std::string SeenKey(const ShopProduct& offer) {
    return fmt::format("{}_{}", Offers::IsSkin(offer.Id) ? "skinTriggerReddot" : "shopTriggerReddot", offer.Id);
}

bool Offers::IsSeen(const ShopProduct& offer) { return OutGameClient::Role().HasCustomData(SeenKey(offer)); }

void Offers::MarkSeen(const ShopProduct& offer) {
    // The check saves a request for a marked offer. Until the server has replied, a second call
    // sends again.
    if (!IsSeen(offer)) GDRoleHelper::SetCustomData(SeenKey(offer), "1");
}
