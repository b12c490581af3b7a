// Shop commands: purchases paid with items, ads or money.
#include "Data/ResetCalculator.h"
#include "Data/Tables/Battle.h"
#include "Data/Tables/Progress.h"
#include "Data/Tables/Shops.h"
#include "Protocol/Pushes.h"
#include "Server/GameServer.h"
#include "Server/Modules.h"
#include "Server/Publisher.h"

using enum EErrorCode;

namespace {

constexpr int DailyShop = 2, TriggeredShop = 200, WeeklyShop = 300;
constexpr int MythToProduct = 10'000;  // A weekly product's id is its unit's id plus this.
constexpr size_t MaxOpenOrders = 20;

// Refuses unless the product is on offer to this player now. The price is not checked.
void DemandOffered(const Player& player, const Table::ShopProduct& product) {
    const GDRole& role = player.role;
    // A daily product with a weight is sold only while it is among those drawn for this player.
    if (product.ShopId == DailyShop && product.Weight > 0)
        Demand(role.HasDailyProduct(product.Id), SHOP_NOT_EXISTS_DBDATA);
    if (product.ShopId == WeeklyShop) {
        Demand(role.weekShop.weekMythId + MythToProduct == product.Id, SHOP_NOT_EXISTS_DBDATA);
    }
    if (product.ShopId == TriggeredShop) {  // CanBuyProduct checks the schedule of skin offers.
        const GDShopTriggerItem* offer = role.GetShopTriggerItem(product.Id);
        Demand(offer && offer->CanShowTrigger(), SHOP_NOT_EXISTS_DBDATA);
    }
    // A linked shop sells its products one after another: only the one at currentIndex is on
    // offer, and only until the end date. Comparing addresses works because both sides point into
    // the product table.
    if (const auto* steps = Find(role.linkShop, &GDLinkShopItem::shopId, product.ShopId)) {
        Demand(Entry(Table::Shop::GetProducts(product.ShopId), steps->currentIndex) == &product,
               SHOP_NOT_EXISTS_DBDATA);
        Demand(ResetCalculator::Now() < steps->GetEndDate(), SHOP_NOT_EXISTS_DBDATA);
    }
    const GDShopProductItem* bought = role.shopProducts.Get(product.Id);
    // Whatever is not a subscription, or was not bought yet, needs only the general limit check.
    // What remains below is the renewal of a subscription.
    if (!product.Subscribe || !bought || bought->buyCount == 0)
        return Demand(role.CanBuyProduct(product.Id), SHOP_BUY_LIMIT);
    // Rounds down and adds one, so with 2.5 days left this gives 3, and the renewal is allowed if
    // VipEarlyBuyDays is at least 3.
    double daysLeft = (ResetCalculator::GetEndDate(*bought) - ResetCalculator::Now()).TotalSeconds() / 86400;
    // An active subscription can be renewed only near its end.
    Demand(std::floor(daysLeft) + 1 <= Table::ShopConfig::Get().VipEarlyBuyDays, SHOP_BUY_LIMIT);
}

// Money is not taken here: the payment must already have left an entry in orderList. Removing that
// entry makes one payment good for one delivery, and raising totalIAPCount opens the first
// purchase reward.
void PayFor(Player& player, const Table::ShopProduct& product) {
    GDRole& role = player.role;
    switch (product.PayType) {
        case EShopProductPayType::Cost: player.Pay(product.CostId, role.GetPrice(product.Id)); break;
        case EShopProductPayType::Free: break;
        case EShopProductPayType::Ads: player.CountAd(); break;
        case EShopProductPayType::IAP: {
            auto paid = std::ranges::find(role.orderList, product.Id, &GDOrderItem::goodsId);
            Demand(paid != role.orderList.end(), IAP_EXCEPTION_EMPTY_RECEIPT);
            role.orderList.erase(paid);
            ++role.totalIAPCount;
            role.totalIAP += static_cast<int64_t>(product.USD);
            player.Count(EQuest::TryPurchase);
        }
    }
}

Shop_BuyProductR Buy(Player& player, const Shop_BuyProduct& command) {
    const auto& product = Demand(Table::ShopProduct::Get(command.configId));
    GDRole& role = player.role;
    // A client may send the daily slot it showed to the player. If the shop was redrawn since, the
    // slots differ and the purchase is refused, before anything is paid.
    if (const GDDailyShopItem* slot = role.GetDailyProduct(product.Id);
        command.slot && !(slot && Equal(*slot, *command.slot)))
        throw Refusal::WithText(SHOP_NOT_EXISTS_DBDATA, "refusal_slot_changed");
    // Paid goods are always delivered.
    if (product.PayType != EShopProductPayType::IAP) DemandOffered(player, product);
    PayFor(player, product);

    Rewards::List goods = player.Roll(product.Rewards);
    // Must be read before the next line, where operator[] creates the entry and would make each
    // purchase look like a repeated one.
    Shop_BuyProductR reply{.isFirstBuy = !role.shopProducts.contains(product.Id)};
    GDShopProductItem& bought = role.shopProducts[product.Id];
    bought.configId = product.Id;
    if (product.Subscribe && bought.buyCount > 0) {  // A renewal extends the subscription and adds bonus days.
        bought.lastResetTime +=
            86400 * (product.Subscribe->DurationDays + Table::ShopConfig::Get().VipRepurchaseBonusDays);
    } else if (bought.buyCount == 0) {
        // A new term starts now. The days already mailed are forgotten, so that the mails of this
        // subscription start over as well.
        bought.lastResetTime = Now();
        player.file.mailedDays.erase(product.Id);
        player.SendSubscriptionMail(product.Id, ResetCalculator::Now());
    }
    // Raised only after the branches above, which need the count from before this purchase.
    ++bought.buyCount;

    // The comparison adds 1 where the bought product was the current step, and 0 in the other
    // linked shops.
    for (GDLinkShopItem& steps : role.linkShop)
        steps.currentIndex += Entry(Table::Shop::GetProducts(steps.shopId), steps.currentIndex) == &product;
    if (product.Id == Table::WavePassConfig::Get().WavePassProductId) role.wavePass.isPaidWavePass = true;
    if (product.ShopId == DailyShop) player.Count(EQuest::BuyDailyProduct);

    // A daily product gives the reward fixed in the player's slot instead of the one just rolled.
    // The doubling comes afterwards, so it applies to whichever of the two is granted.
    if (role.HasDailyProduct(product.Id)) goods = {role.GetDailyFixedReward(product.Id)};
    if (product.IsFirstDouble && reply.isFirstBuy)
        for (FixedReward& reward : goods) reward.Count *= 2;
    reply.reward = player.Grant(goods);
    return reply;
}

// Opens an order for a money purchase; nothing is delivered until Buy finds the payment. The offer
// is checked here because Buy skips that check for paid goods, so a product that goes off sale in
// the meantime still arrives.
Shop_CreateOrderR Order(Player& player, const Shop_CreateOrder& command) {
    const auto& product = Demand(Table::ShopProduct::Get(command.configId));
    Demand(product.PayType == EShopProductPayType::IAP, SHOP_NOT_EXISTS_DBDATA);
    DemandOffered(player, product);
    // A paid order counts against the limit before it is delivered.
    Demand(product.BuyLimit < 1 || !Find(player.role.orderList, &GDOrderItem::goodsId, product.Id), SHOP_BUY_LIMIT);
    auto& orders = player.file.orders;
    if (orders.size() >= MaxOpenOrders) orders.erase(orders.begin());  // Paying for it now fails.
    // The guest service lets whoever knows the id pay, so a player's own ids must not reveal those of others.
    std::string id = fmt::format("{}-{}", player.role.id, Publisher::NewSecret());
    orders[id] = product.Id;
    return {KivDocument{{"orderId", id}, {"money", static_cast<int>(product.USD)}}};
}

// Redraws by ad and by diamonds have separate counts, and today's luck decides the limit of each.
// The limit is checked before the payment, so a refused redraw costs nothing.
void RedrawDailyShop(Player& player, const Shop_DailyShopReset& command) {
    GDRole& role = player.role;
    int luck = role.GetDailyLuckyId();
    if (command.isAds) {
        Demand(role.dailyShopAdsResetCount < Table::ShopConfig::GetDailyShopAdsResetCount(luck), NOT_ENOUGH_ADS_COUNT);
        ++role.dailyShopAdsResetCount;
        player.CountAd();
    } else {
        Demand(role.dailyShopCostResetCount < Table::ShopConfig::GetDailyShopCostResetCount(luck), SHOP_BUY_LIMIT);
        player.Pay(ItemType::Diamond, Table::CostConfig::Get().DailyShopResetCost);
        ++role.dailyShopCostResetCount;
    }
    role.DrawDailyShop(player.server.newSeed());
}

}  // namespace

void AddShopCommands(GameServer& server) {
    server.On<Shop_BuyProduct>(Buy);
    server.On<Shop_CreateOrder>(Order);
    server.On<Shop_DailyShopReset>(RedrawDailyShop);
    // This command is always refused; orders are made through Shop_CreateOrder.
    server.On<Payment_CreateOrder>([](Player&, const Payment_CreateOrder&) { throw Refusal(SHOP_NOT_EXISTS_DBDATA); });
}
