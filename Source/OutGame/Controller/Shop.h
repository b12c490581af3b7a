// Server actions of the shop: purchases for items, for a video or for money, and the delivery of paid orders.
//     if (co_await showing.During(Controller::Shop::BuyProduct(product.Id))) Redraw();
#pragma once

#include <string>

#include "Engine/Task.h"

namespace Table {
struct ShopProduct;
}

namespace Controller {

class Shop {
  public:
    // Buys a product in the way that its row says, and returns while the rewards are showing. It never throws, and the
    // purchase goes on if the caller is cancelled. Input is blocked, except while a payment is on its way to the
    // server, which may take minutes, and after the publisher has been silent for one. Paid goods are delivered only in
    // the lobby, which is redrawn after every purchase.
    static Task<bool> BuyProduct(int productId);
    static Task<bool> BuyDailyReset(bool isAds);  // Draws new daily products for a video, or else for diamonds.

    // Delivers one order that was paid but not delivered. The lobby page calls it when shown and after each login, and
    // the reward popup when hidden, so each delivery leads to the next.
    static void CompansateOrder();
    // The server received a payment. If no purchase is waiting for it any more, this delivers the goods.
    static void OnPaid(int productId);
    static Task<bool> PendingPurchase();  // Restores app store purchases. There are none in this edition.

    static std::string GetPriceText(const Table::ShopProduct& product);  // "6元", "6.48元"
};

}  // namespace Controller
