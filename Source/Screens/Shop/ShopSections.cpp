/*
 * Fills the four sections of the shop tab and runs the purchases started in them. A tap on a
 * product goes from OnClickProduct to Buy, which checks the day and the product, asks for
 * confirmation where gold or diamonds are spent, and ends in Purchase; that closes the
 * confirmation and redraws the whole tab. The sections draw from the tables and the player's live
 * record, so a redraw is enough to bring them up to date. Package cards buy by themselves and only
 * report back.
 */
#include "Screens/Shop/ShopSections.h"

#include "Data/Tables/Battle.h"
#include "Data/Tables/Shops.h"
#include "Engine/Ui/LastTap.h"
#include "Framework/Ui/Rehearsal.h"
#include "Framework/Ui/Toast.h"
#include "OutGame/Controller/Controller.h"
#include "OutGame/Controller/Reddot.h"
#include "OutGame/Controller/Shop.h"
#include "OutGame/Controller/User.h"
#include "OutGame/NotificationController.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/PlatformController.h"
#include "Screens/Common/Goods.h"
#include "Screens/Shop/BuyCheckPopup.h"
#include "Screens/Shop/ShopTabView.h"

REGISTER_SCREEN(PackageShopView);
REGISTER_SCREEN(DailyShopView);
REGISTER_SCREEN(BoxShopView);
REGISTER_SCREEN(CurrencyShopView);

using Controller::Reddot;
using Table::ShopConfig;
using Table::ShopProduct;

namespace {

constexpr int DailyShop = 2, DiamondShop = 6;

// Null counts as not for sale, so callers can pass the result of a lookup without testing it.
bool CanBuy(const ShopProduct* product) { return product && OutGameClient::Role().CanBuyProduct(product->Id); }
bool IsGoldOrDiamond(int itemId) { return itemId == ItemType::Gold || itemId == ItemType::Diamond; }

}  // namespace

// ---- the purchase ---------------------------------------------------------------------------------------------------

class BuyCheckPopup final : public Popup<BuyCheckParam> {
    WIDGET(TopGoodsView, topGoodsView);
    WIDGET(ItemResourceView, itemView);
    WIDGET(Label, nameText);
    WIDGET(ButtonView, buttonView);

    void OnRefresh(const Param& param) override {
        ItemParam item = ItemParam::ToItem(param.FixedReward);
        itemView.Refresh({.ItemParam = item});
        nameText.Set("{0} ×{1}", item.NameText(), item.Count);
        // Too small a balance both locks the button and marks it as not enough.
        bool lacks = OutGameClient::Role().GetItemCount(param.CostId) < param.CostPrice;
        buttonView.Refresh({.IsLock = lacks,
                            .IsNotEnough = lacks,
                            .ItemParam_1 = ItemParam::MakeParam(param.CostId, param.CostPrice),
                            .OnClick = param.OnClickBuy,
                            .Spends = true});
        // The balance at the top is shown only for gold and diamonds.
        topGoodsView.RefreshIf(IsGoldOrDiamond(param.CostId), {{param.CostId}});
    }
};
REGISTER_SCREEN(BuyCheckPopup);

Task<> ShopViewBase::OnClickProduct(int productId) {
    // A stray tap was meant for the rewards of the last purchase.
    if (!Service<LastTap>().IsStray()) co_await Buy(productId);
}

Task<> ShopViewBase::Buy(int productId) {
    const ShopProduct* product = ShopProduct::Get(productId);
    // Read before the wait, because afterwards it can't be told whether the tapped product was a
    // slot.
    bool isSlot = OutGameClient::Role().HasDailyProduct(productId);
    co_await Controller::User::BeginDay();  // This may replace the slot that was tapped.
    // The tapped product has left the daily shop, so the player gets a message instead of a
    // purchase.
    if (isSlot && !OutGameClient::Role().HasDailyProduct(productId))
        co_return Toast::Show(LocalizationManager::GetText("refusal_slot_changed"));
    // Tested after BeginDay, so that the answer belongs to the current day.
    if (!CanBuy(product)) co_return;
    // Only gold and diamonds are confirmed. Free products, videos, real money and other costs,
    // such as relic keys, go straight to the purchase.
    if (product->PayType != EShopProductPayType::Cost || !IsGoldOrDiamond(product->CostId))
        co_return co_await Purchase(productId);

    buyCheckPopup = Popups().Get<BuyCheckPopup>();
    // Set only while the confirmation is open. CloseStaleConfirmation relies on this and leaves
    // the popup alone once it is null.
    confirmedProduct = product;
    co_await buyCheckPopup->ShowAndWait(ConfirmationOf(*product));
    confirmedProduct = nullptr;
}

// Reads the live record on each call. It serves both to open the popup and to find out later
// whether the offer still holds.
BuyCheckParam ShopViewBase::ConfirmationOf(const ShopProduct& product) {
    const GDRole& role = OutGameClient::Role();
    // In the daily shop the reward belongs to the player's slot; elsewhere it is the first reward
    // in the table.
    return {.FixedReward =
                product.ShopId == DailyShop ? role.GetDailyFixedReward(product.Id) : product.Reward_1.GetFixedReward(),
            .CostId = product.CostId,
            .CostPrice = product.IsDailyProduct() ? role.GetPrice(product.Id) : product.CostPrice,
            .OnClickBuy = {this, &ShopViewBase::Purchase, product.Id}};
}

void ShopViewBase::CloseStaleConfirmation() {
    // Builds the offer again and compares it with the one on display. If a slot's price changed
    // from 100 to 80, say, the popup closes rather than stay open with the old price.
    if (buyCheckPopup && confirmedProduct && !Equal(buyCheckPopup->Data, ConfirmationOf(*confirmedProduct)))
        buyCheckPopup->Hide();
}

// This outlasts the showing, because the player may leave the shop and return while a payment is on its way.
Task<> ShopViewBase::Purchase(int productId) {
    // A failed purchase leaves the confirmation open and the tab as it was.
    if (!co_await Controller::Shop::BuyProduct(productId)) co_return;
    if (buyCheckPopup) buyCheckPopup->Hide();
    // The whole tab is redrawn, as a purchase can change balances that other sections depend on.
    RedrawTab();
    const std::vector<int>& boxes = ShopConfig::Get().RelicBoxIds;
    // Only the last relic box leads to this. The test for an empty list has to come first, because
    // back() needs an element.
    if (!boxes.empty() && productId == boxes.back()) NotificationController::RegistAllNotification();
}

void ShopViewBase::RedrawTab() {
    // Does nothing when the section isn't inside a shop tab.
    if (auto* tab = node.GetAbove<ShopTabView>()) tab->Redraw();
}

// ---- packages -------------------------------------------------------------------------------------------------------

void PackageShopView::OnRefresh(const Param&) {
    bool any = false;
    auto offer = [&](ShopPackageProductView& card, const ShopProduct* product) {
        // The card shows only a product that can be bought now. Whether it is visible afterwards
        // decides about the empty notice.
        card.RefreshIf(CanBuy(product), {.TableData = product, .OnClickBuy = {this, &PackageShopView::OnClickBuy}});
        any |= card.IsShow();
    };
    offer(NewbeePackageView, ShopConfig::NewBeePackage());
    const ShopConfig::Products steps = ShopConfig::StepPackages();
    bool unlocked = true;  // Buying a step unlocks the next.
    // With the first step bought and the second not, the second card is offered and the third gets
    // null, which hides it. A card without a step locks those after it too.
    for (int i = 0; ShopPackageProductView & card : stepPackageViews) {
        const ShopProduct* step = Entry(steps, i++);
        offer(card, unlocked ? step : nullptr);
        unlocked = step && OutGameClient::Role().HasProduct(step->Id);
    }
    offer(unitPackage1View, ShopConfig::UnitPackage1());
    offer(unitPackage2View, ShopConfig::UnitPackage2());
    emptyRoot.Show(!any);
    // Comes last, when it is settled which cards are visible.
    ArrangeNow(node);
}

SCREEN_EXAMPLE(PackageShopView, SoldOut) {
    // Marks every product of the first package's shop as bought up to its limit, so that CanBuy
    // refuses them.
    for (const ShopProduct* package : Table::Shop::GetProducts(ShopConfig::NewBeePackage()->ShopId))
        OutGameClient::Role().AddOrSetShopProduct({package->Id, package->BuyLimit});
    return {};
}

// ---- the daily shop -------------------------------------------------------------------------------------------------

static int ResetLimit(bool isAds) {
    // Both limits depend on the player's lucky id for the day, so they are looked up each time.
    int luck = OutGameClient::Role().GetDailyLuckyId();
    return isAds ? ShopConfig::GetDailyShopAdsResetCount(luck) : ShopConfig::GetDailyShopCostResetCount(luck);
}

static int ResetsLeft(bool isAds) {
    const GDRole& role = OutGameClient::Role();
    // A limit of 5 with two resets used leaves 3. The result falls below zero if the limit is
    // smaller than the count, so callers test for zero or less.
    return ResetLimit(isAds) - (isAds ? role.dailyShopAdsResetCount : role.dailyShopCostResetCount);
}

void DailyShopView::OnRefresh(const Param&) {
    CloseStaleConfirmation();  // The slots are drawn anew at midnight.
    const GDRole& role = OutGameClient::Role();
    const ShopConfig::Products gifts = ShopConfig::DailyShopFreeProducts();
    // The second gift takes over as soon as the first can't be bought, and stays on the card after
    // it is taken as well.
    dailyFreeProductView.Refresh(CardOf(Entry(gifts, CanBuy(Entry(gifts, 0)) ? 0 : 1)));
    dailyFreeReddot.Show(Reddot::CanDailyShopFreeProduct());
    // The slots come from the player's record and hold only ids of products. An id that the tables
    // lack gives null, and the card hides itself.
    dailyProductViews.Fill(role.dailyShop,
                           [&](const GDDailyShopItem& slot) { return CardOf(ShopProduct::Get(slot.id)); });

    // Builds either reset button. With a limit of 5 and two used the title reads 3/5, and only the
    // paid one shows a price.
    auto resetButton = [this](bool isAds) {
        return ButtonParam{.IsLock = ResetsLeft(isAds) <= 0,
                           .TitleText = Format("{0}/{1}", ResetsLeft(isAds), ResetLimit(isAds)),
                           .CountText = isAds ? "" : Format("{0}", Table::CostConfig::Get().DailyShopResetCost),
                           .OnClick = {this, &DailyShopView::OnClickReset, isAds},
                           .Spends = true};
    };
    costResetButton.Refresh(resetButton(false));
    adsResetButton.Refresh(resetButton(true));
    // When the day ends the whole tab is redrawn, not just this section.
    remainingTimeText.Start(ResetCalculator::NextDay(), {this, &DailyShopView::RedrawTab});
}

Task<> DailyShopView::OnClickReset(bool isAds) {
    // The server would refuse only after the player has watched the video.
    if (isAds && ResetsLeft(isAds) <= 0) co_return Controller::ShowError(EErrorCode::NOT_ENOUGH_ADS_COUNT);
    // A paid reset comes here without a test of its count. Only a success redraws the section.
    if (co_await showing.During(Controller::Shop::BuyDailyReset(isAds))) Redraw();
}

// ---- the relic box --------------------------------------------------------------------------------------------------

void BoxShopView::OnLoad() {
    fishBox.Play({{"idle", true}});
    // The key button prints the number of keys owned, so it has to be redrawn when that changes.
    GoodsController::SetRefresh(ItemType::RelicKey, {this, &BoxShopView::Redraw});
}

void BoxShopView::OnShowAnimationComplete(Skeleton& box) { box.Play("idle", true); }

void BoxShopView::OnRefresh(const Param&) {
    constexpr int KeyBox = 1, VideoBox = 2;  // Their positions in RelicBoxIds.
    const ShopConfig::Products boxes = ShopConfig::RelicBoxs();
    // The card copes with either product missing: it leaves out the button that belongs to it.
    specialBoxView.Refresh({.TableData = Entry(boxes, KeyBox),
                            .AdsTableData = Entry(boxes, VideoBox),
                            .IsKey = true,
                            .OnClick = {this, &BoxShopView::OnClickProduct}});
    relicReddot.Show(Reddot::CanRelicProduct());
}

// ---- currencies -----------------------------------------------------------------------------------------------------

void CurrencyShopView::OnRefresh(const Param&) {
    auto card = [this](const ShopProduct* product) { return CardOf(product); };
    // A copy, because its first element may be replaced below and the table's own list must stay
    // as it is.
    ShopConfig::Products gold = ShopConfig::GoldProduct();
    // The first card gives the day's free gold, then gold for videos, before it shows its own product.
    const ShopProduct* gift =
        CanBuy(ShopConfig::FreeGoldProduct()) ? ShopConfig::FreeGoldProduct() : ShopConfig::AdsGoldProduct();
    // While the free gold is available it takes the first place; after that the video product
    // does, until its limit is reached. Then the condition fails and the list keeps its own first
    // product. The test for an empty list protects front().
    if (CanBuy(gift) && !gold.empty()) gold.front() = gift;
    goldProductViews.Fill(gold, card);
    freeGoldReddot.Show(Reddot::CanFreeGoldProduct());
    mythicStoneProductViews.Fill(ShopConfig::MythicStoneProducts(), card);

    const ShopConfig::Products& diamonds = Table::Shop::GetProducts(DiamondShop);
    diamondProductViews.Fill(diamonds, card);
    // The bonus mark stays on a product until the player has bought it once.
    diamondProductFirstBonusRoots.Fill(diamonds, [](Node& root, const ShopProduct* product) {
        root.Show(!OutGameClient::Role().HasProduct(product->Id));
    });
    diamondProductFirstBonusTexts.Fill(diamonds, [](Label& text, const ShopProduct* product) {
        // The bonus repeats the product's own amount: a pack of 500 shows +500.
        text.Set("+{0}", product->Reward_1.GetFixedReward().Count);
    });
    // The cards are filled in either case; the flag decides only whether the diamond section is
    // visible.
    diamondShopObject.Show(!PlatformController::IsIOSAudit);
}
