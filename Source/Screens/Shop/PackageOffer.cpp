/*
 * Binds the widgets that package screens share, fills them from a product row and runs a purchase
 * as a coroutine. Draw leaves the countdown alone, so a screen starts it separately. Buy is static
 * and touches no widget; its caller decides from the Outcome what to redraw or close.
 */
#include "Screens/Shop/PackageOffer.h"

#include "Data/Tables/Shops.h"
#include "Framework/Ui/SystemPopup.h"
#include "OutGame/Controller/Shop.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/Yuan.h"

PackageOffer::PackageOffer(Bindings& screen)
    : itemViews(screen.BindWidgets<ItemResourceView>("itemViews", "ItemResourceView")),
      priceText(screen.BindWidget<Label>("priceText", "Label")),
      saleBadgeView(screen.BindWidget<SaleBadgeView>("saleBadgeView", "SaleBadgeView")),
      discountText(screen.BindWidget<Label>("discountText", "Label", true)),
      remainingTimeText(screen.BindWidget<CountDown>("remainingTimeText", "CountDown", true)) {}

void PackageOffer::Draw(const Table::ShopProduct& product, Action<> onClickUnit) {
    itemViews.Fill(product.Rewards, [&](const Reward& reward) {
        FixedReward fixed = reward.GetFixedReward();
        auto card = ItemResourceViewParam::FromFixedReward(fixed);
        // Cards of other kinds keep the click that FromFixedReward gave them.
        if (fixed.ItemType == ItemParam::Unit) card.OnClick = onClickUnit;
        return card;
    });
    priceText.SetText(Yuan(product.USD, YuanStyle::Package));
    discountText.SetText(YuanBeforeSale(product.USD, product.Sale));
    saleBadgeView.Refresh({&product});
}

// A limit of 3 and a count of 1 give 2. The result isn't clamped, so a count above the limit comes
// out negative.
int PackageOffer::PurchasesLeft(const Table::ShopProduct& product) {
    const GDRole& role = OutGameClient::Role();
    return role.GetBuyLimit(product.Id) - role.GetBuyCount(product.Id);
}

Color PackageOffer::ColorOf(std::string_view html) {
    Color color;
    return color.Parse(html) ? color : Color{1, 1, 1, 1};
}

static bool HoldsOwnedUnit(const Table::ShopProduct& product) {
    return std::ranges::any_of(product.Rewards, [](const Reward& reward) {
        FixedReward fixed = reward.GetFixedReward();
        return fixed.ItemType == ItemParam::Unit && OutGameClient::Role().IsUnitOwned(fixed.ItemId);
    });
}

Task<PackageOffer::Outcome> PackageOffer::Buy(const Table::ShopProduct& product, std::function<bool(int)> canBuy) {
    if (!canBuy) canBuy = [](int id) { return OutGameClient::Role().CanBuyProduct(id); };
    // Copied up front, so nothing after the first await reads the product row.
    const int id = product.Id;
    if (!canBuy(id)) co_return Outcome::Unavailable;
    if (HoldsOwnedUnit(product) && !co_await SystemPopup::YesNoWait("popup_givemyth_exchange_purchase"))
        co_return Outcome::Declined;
    if (!co_await Controller::Shop::BuyProduct(id)) co_return Outcome::Failed;
    // Asking the same question again after the payment tells a last purchase from one that leaves
    // more.
    co_return canBuy(id) ? Outcome::Bought : Outcome::SoldOut;
}
