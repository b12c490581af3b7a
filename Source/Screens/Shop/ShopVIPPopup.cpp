/*
 * Draws the two subscription cards and keeps their state current while they are shown. A refresh
 * fills the fixed parts from the product table and ends in DrawState, which alone chooses between
 * on sale, running and renewable. Tick repeats DrawState every second, so a card changes when its
 * subscription ends or becomes renewable, without a refresh. That state is read from the player's
 * record each time and is not kept in the view. A card dereferences its product and the product's
 * Subscribe unchecked, so the popup tests both before it fills one.
 */
#include "Screens/Shop/ShopVIPPopup.h"

#include "Data/Tables/Shops.h"
#include "Framework/TimeHelper.h"
#include "Framework/Ui/Rehearsal.h"
#include "OutGame/Controller/Shop.h"
#include "OutGame/EventLogger.h"
#include "OutGame/OutGameClient.h"
#include "Screens/Common/Descriptions.h"

REGISTER_SCREEN(ShopVIPProductView);
REGISTER_SCREEN(ShopVIPPopup);

using Table::ShopConfig;
using Table::ShopProduct;

// ---- ShopVIPProductView ---------------------------------------------------------------------------------------------

ShopVIPProductParam ShopVIPProductParam::Example() { return {ShopProduct::Get(ShopConfig::Get().VVIPProductId)}; }

void ShopVIPProductView::OnRefresh(const Param& param) {
    const ShopProduct& product = *param.TableData;
    auto card = [](ItemView& view, const Reward& reward) {
        ItemParam item = ItemParam::ToItem(reward.GetFixedReward());
        ItemViewParam shown = ItemViewParam::FromItemParam(item);
        // The handler runs long after this lambda has returned, so it keeps its own copy of the
        // item. The view is held by reference, and its position is read at the tap, after any
        // scrolling.
        shown.OnClick = [item, &view] { ShowItemDescription(item, view.node.WorldPosition()).Detach(); };
        view.Refresh(shown);
    };
    titleText.Say(product.Name);
    iconImage.Load(product.IconResourcePath());
    itemViews.Fill(product.Rewards, card);
    subscribeItemViews.Fill(product.Subscribe->Rewards, card);
    durationText.Say("shop_vip_daily", product.Subscribe->DurationDays);
    buyButton.Refresh(
        {.CountText = Controller::Shop::GetPriceText(product), .OnClick = {this, &ShopVIPProductView::OnClickBuy}});
    renewalText.Say("popup_renewal_text3", ShopConfig::Get().VipRepurchaseBonusDays);
    DrawState();
}

Task<> ShopVIPProductView::Tick() {
    // The loop has no exit of its own; OnOpen starts it through showing, which has to end it.
    while (true) {
        co_await Delay(RealSeconds(1));
        DrawState();
    }
}

bool ShopVIPProductView::HasProduct() const { return OutGameClient::Role().HasProduct(Data.TableData->Id); }

// Not clamped: past the end date the result is negative, which CanRenewal checks for.
TimeSpan ShopVIPProductView::RemainTime() const {
    return ResetCalculator::GetEndDate(OutGameClient::Role().GetOrNewShopProduct(Data.TableData->Id)) -
           ResetCalculator::Now();
}

// With 2 days and 5 hours left this gives 3, and with only 5 hours left it gives 1.
static int DaysLeft(TimeSpan remaining) { return remaining.DayPart() + 1; }  // The current day counts.

bool ShopVIPProductView::CanRenewal() const {
    TimeSpan remaining = RemainTime();
    // If VipEarlyBuyDays were 3, renewal would open just below 3 full days: 2 days and 23 hours
    // count as 3, but exactly 3 days count as 4.
    return HasProduct() && remaining > TimeSpan() && DaysLeft(remaining) <= ShopConfig::Get().VipEarlyBuyDays;
}

void ShopVIPProductView::DrawState() {
    // The server ends a subscription without a push, so the client's record is reset here.
    if (HasProduct()) ResetCalculator::Reset(OutGameClient::Role().shopProducts[Data.TableData->Id]);
    // Read only after the reset above, which can end the ownership.
    const bool owned = HasProduct(), renews = CanRenewal();
    vipAnimator.Set("Owned", owned);
    // The buy button and the remaining time exclude each other: the second condition is the exact
    // opposite of the first, so one of the two roots is shown in every state.
    buyButtonRoot.Show(!owned || renews);
    remainingTimeRoot.Show(owned && !renews);
    renewalTagObj.Show(renews);
    renewalText.node.Parent()->Show(renews);
    if (!owned) return;
    renewalTagText.Say("days_left", DaysLeft(RemainTime()));
    remainingTimeText.Say("remaining_time", TimeHelper::ToLocalText(RemainTime(), true, true));
}

Task<> ShopVIPProductView::OnClickBuy() {
    // Tested again at the tap, because the record may have changed since the button was last
    // drawn.
    if (HasProduct() && !CanRenewal()) co_return;
    co_await Controller::Shop::BuyProduct(Data.TableData->Id);
    Redraw();
}

// ---- ShopVIPPopup ---------------------------------------------------------------------------------------------------

void ShopVIPPopup::OnRefresh(const Param&) {
    auto fill = [](ShopVIPProductView& card, int productId) {
        const ShopProduct* product = ShopProduct::Get(productId);
        card.RefreshIf(product && product->Subscribe, {product});
    };
    fill(vipProductView, ShopConfig::Get().VIPProductId);
    fill(vvipProductView, ShopConfig::Get().VVIPProductId);
}

void ShopVIPPopup::OnCurrent() {
    Redraw();
    const ShopConfig& config = ShopConfig::Get();
    // The placement comes from the first product's shop, yet the event names both products.
    // Without that table row nothing is logged.
    if (const ShopProduct* vip = ShopProduct::Get(config.VIPProductId))
        EventLogger::ShopImp(vip->Shop->GetPlacement(), {config.VIPProductId, config.VVIPProductId});
}

SCREEN_EXAMPLE(ShopVIPPopup, OnSale) { return {}; }
SCREEN_EXAMPLE(ShopVIPPopup, Owned) {
    auto subscribe = [](int id, int daysAgo) {
        // The cards take their state from the client's record and not from the param, so the
        // example has to write purchases there.
        OutGameClient::Role().AddOrSetShopProduct({id, 1, ResetCalculator::Now().AddDays(-daysAgo).UnixSeconds()});
    };
    subscribe(ShopConfig::Get().VIPProductId, 27);
    subscribe(ShopConfig::Get().VVIPProductId, 3);
    return {};
}
