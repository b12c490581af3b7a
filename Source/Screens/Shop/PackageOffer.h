// What all package screens share: the reward items, the prices, the sale badge, the countdown and the steps of a
// purchase. A screen keeps its own art and decides what happens when the package is sold out.
//     PackageOffer offer{*this};                        a member; it binds the widgets below in the screen's layout
//     offer.Draw(product);
//     if (co_await PackageOffer::Buy(product) == PackageOffer::Outcome::SoldOut) Hide();
// UI/Kit/OfferPage is a layout with all of these widgets.
#pragma once

#include "Framework/Ui/Widgets.h"
#include "Screens/Common/ItemView.h"
#include "Screens/Common/SaleBadgeView.h"

class PackageOffer {
  public:
    explicit PackageOffer(Bindings& screen);

    const WidgetList<ItemResourceView> itemViews;
    Label& priceText;
    SaleBadgeView& saleBadgeView;
    Label& discountText;           // Optional: the price before the discount.
    CountDown& remainingTimeText;  // Optional; the screen starts it.

    void Draw(const Table::ShopProduct& product, Action<> onClickUnit = {});  // Called before a unit's details open.

    static int PurchasesLeft(const Table::ShopProduct& product);
    static Color ColorOf(std::string_view html);  // For a row's ColorMain or ColorSecond; white if it is malformed.

    enum class Outcome {
        Unavailable,  // It could not be bought any more, so nothing was tried.
        Declined,     // The player already owns its unit and answered No.
        Failed,       // The shop controller has shown the reason.
        Bought,
        SoldOut,  // Bought for the last time.
    };
    // `canBuy` replaces GDRole::CanBuyProduct. A payment may take minutes, so the screen may have been closed or given
    // another product by the time this returns.
    static Task<Outcome> Buy(const Table::ShopProduct& product, std::function<bool(int productId)> canBuy = {});
};
