/*
 * Draws the shop's product cards from the tables and the player's record, and passes taps on as
 * product ids. The plain card chooses its button by pay type; the daily card draws the plain one
 * first and then changes it for slots of the daily shop. The box card stands apart and offers one
 * box for keys and one for a video. None of them buys anything, as the action in their parameters
 * decides what a tap does.
 */
#include "Screens/Shop/ShopProductView.h"

#include "Data/Tables/Shops.h"
#include "Framework/Ui/Rehearsal.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/Yuan.h"

REGISTER_SCREEN(ShopProductView);
REGISTER_SCREEN(ShopDailyProductView);
REGISTER_SCREEN(ShopBoxProductView);

using Table::ShopConfig;
using Table::ShopProduct;

// ---- ShopProductView ------------------------------------------------------------------------------------------------

ShopProductParam ShopProductParam::Example() { return {.TableData = ShopConfig::AdsGoldProduct()}; }

void ShopProductView::OnRefresh(const Param& param) {
    if (!param.TableData) return Show(false);  // The player's daily shop may name a product that the tables lack.
    const ShopProduct& product = *param.TableData;
    const GDRole& role = OutGameClient::Role();

    // Without an icon name the image keeps what it showed before.
    if (product.IconSkeleton.empty())
        Log::Info("商品未配置IconResourceName Id: {}, 名称: {}", product.Id, product.Name);
    else
        iconImage.Load(product.IconResourcePath());
    titleText.Say(product.Name);
    countText.Set("{0}", product.Reward_1.GetFixedReward().Count);

    using enum EShopProductPayType;
    const Action<> click{this, &ShopProductView::OnClick};
    // A daily product's price comes from the player's record, any other price from the table.
    int price = product.IsDailyProduct() ? role.GetPrice(product.Id) : product.CostPrice;
    // Counts what is left: with a limit of 3 and two bought it ends in 1/3. It is built for every
    // product, though only the video button uses it.
    std::string videos = Format("{0} {1}/{2}", LocalizationManager::GetText("title_free"),
                                product.BuyLimit - role.GetBuyCount(product.Id), product.BuyLimit);
    buyButton.RefreshIf(product.PayType == Cost,
                        {.ItemParam_1 = ItemParam::MakeParam(product.CostId, price), .OnClick = click});
    adsButton.RefreshIf(product.PayType == Ads, {.CountText = videos, .OnClick = click});
    freeButton.RefreshIf(product.PayType == Free, {.OnClick = click});
    cashButton.RefreshIf(product.PayType == IAP, {.CountText = Yuan(product.USD), .OnClick = click});
}

void ShopProductView::OnClick() { Data.OnClick(Data.TableData->Id); }

// ---- ShopDailyProductView -------------------------------------------------------------------------------------------

void ShopDailyProductView::OnRefresh(const Param& param) {
    // Must come first, since it loads the icon and sets the count that a slot hides below.
    ShopProductView::OnRefresh(param);
    // The base method returns only from itself when there is no product, so the test is needed
    // again.
    if (!param.TableData) return;
    const int id = param.TableData->Id;
    const GDRole& role = OutGameClient::Role();

    bool isSlot = role.HasDailyProduct(id);
    iconImage.Show(!isSlot);
    countText.Show(!isSlot);  // A slot's item shows its own count.
    // The argument is built even when the product isn't a slot, so the lookup has to cope with
    // such an id.
    itemView.RefreshIf(isSlot, ItemResourceViewParam::FromFixedReward(role.GetDailyFixedReward(id)));
    float discount = role.GetEfficient(id);
    discountRoot.Show(discount > 0);
    discountText.Say("shop_daily_discount_format", discount);
    completedRoot.Show(!role.CanBuyProduct(id));
}

// ---- ShopBoxProductView ---------------------------------------------------------------------------------------------

ShopBoxProductParam ShopBoxProductParam::Example() {
    return {.TableData = ShopConfig::RelicBoxs().at(1), .AdsTableData = ShopConfig::RelicBoxs().at(2), .IsKey = true};
}

void ShopBoxProductView::OnRefresh(const Param& param) {
    const GDRole& role = OutGameClient::Role();
    bool canAds = param.AdsTableData && role.CanBuyProduct(param.AdsTableData->Id);
    // Three cases: without a video product neither flag is set, with a box still to be had only
    // canAds is, and after it is used up only this one.
    bool waits = param.AdsTableData && !canAds;
    cooltimeText.Show(waits);
    // At the next day the countdown redraws the card. In the other cases it is stopped, or one
    // started by an earlier refresh would run on.
    if (waits)
        cooltimeText.Start(ResetCalculator::NextDay(), {this, &ShopBoxProductView::Redraw});
    else
        cooltimeText.Stop();

    if (const ShopProduct* box = param.IsKey ? param.TableData : nullptr) {
        // Owned keys over the price: three keys for a box that costs one read 3/1.
        std::string keys = Format("{0}/{1}", role.GetItemCount(box->CostId), box->CostPrice);
        keyButton.Refresh({.ItemParam_1 = ItemParam::MakeParam(box->CostId, keys),
                           .OnClick = {this, &ShopBoxProductView::OnClickKey}});
    } else {
        keyButton.Refresh(std::nullopt);
    }
    // After the day's video the button stays in place, but locked and with a count of 0.
    adsButton.RefreshIf(param.AdsTableData != nullptr,
                        {.IsLock = !canAds,
                         .CountText = LocalizationManager::GetText("shop_daily_free", canAds ? 1 : 0),
                         .OnClick = {this, &ShopBoxProductView::OnClickAds}});
}

void ShopBoxProductView::OnClickKey() { Data.OnClick(Data.TableData->Id); }
void ShopBoxProductView::OnClickAds() { Data.OnClick(Data.AdsTableData->Id); }

SCREEN_EXAMPLE(ShopDailyProductView, SoldOut) {
    const ShopProduct* product = ShopProduct::Get(2005);
    OutGameClient::Role().dailyShop = {{product->Id, 30, ItemType::MythPoint, 0, 3}};
    // Recorded as bought up to its limit, so that the card draws its completed state.
    OutGameClient::Role().AddOrSetShopProduct({product->Id, product->BuyLimit});
    return {.TableData = product};
}
