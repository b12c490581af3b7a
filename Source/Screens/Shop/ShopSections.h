// The four sections of the shop tab. Each picks its products from the tables and the live player record at every
// refresh, and buys what the player taps.
#pragma once

#include "Engine/Motion/Skeleton.h"
#include "Screens/Common/ReddotView.h"
#include "Screens/Shop/BuyCheckPopup.h"
#include "Screens/Shop/ShopPackageProductView.h"
#include "Screens/Shop/ShopProductView.h"

class BuyCheckPopup;

class ShopViewBase : public View<> {
  public:
    Task<> Buy(int productId);  // A price in gold or diamonds is confirmed first.

  protected:
    Task<> OnClickProduct(int productId);
    ShopProductParam CardOf(const Table::ShopProduct* product) {
        return {product, {this, &ShopViewBase::OnClickProduct}};
    }
    void RedrawTab();
    void CloseStaleConfirmation();  // Closes it if its product now has other goods or another price.

  private:
    BuyCheckParam ConfirmationOf(const Table::ShopProduct& product);
    Task<> Purchase(int productId);
    Ref<BuyCheckPopup> buyCheckPopup;  // The last confirmation, which a successful purchase closes.
    const Table::ShopProduct* confirmedProduct = nullptr;
};

class PackageShopView final : public ShopViewBase {
    WIDGET(ShopPackageProductView, NewbeePackageView);
    WIDGETS(ShopPackageProductView, stepPackageViews, 3);
    WIDGET(ShopPackageProductView, unitPackage1View);
    WIDGET(ShopPackageProductView, unitPackage2View);
    WIDGET(Node, emptyRoot);  // Shown when every package has been bought.

    void OnRefresh(const Param&) override;
    void OnClickBuy(const Table::ShopProduct*) { RedrawTab(); }
};

class DailyShopView final : public ShopViewBase {
    WIDGET(ShopDailyProductView, dailyFreeProductView);
    WIDGETS(ShopDailyProductView, dailyProductViews, 6);
    WIDGET(ReddotView, dailyFreeReddot);
    WIDGET(ButtonView, costResetButton);
    WIDGET(ButtonView, adsResetButton);
    WIDGET(CountDown, remainingTimeText);

    void OnRefresh(const Param&) override;
    Task<> OnClickReset(bool isAds);
};

class BoxShopView final : public ShopViewBase {
  public:
    WIDGET(ShopBoxProductView, specialBoxView);  // The relic tutorial points at its key button.
    WIDGET(Node, fishPoolCursorRoot);            // The tab scrolls to it.

    void OnShowAnimationComplete(Skeleton& box);  // Returns it to its idle loop.

  private:
    WIDGET(ReddotView, relicReddot);
    WIDGET(Skeleton, fishBox);

    void OnLoad() override;
    void OnRefresh(const Param&) override;
};

class CurrencyShopView final : public ShopViewBase {
  public:
    // The tab scrolls to these.
    WIDGET(Node, goldCursorRoot);
    WIDGET(Node, diamondCursorRoot);

  private:
    WIDGETS(ShopProductView, goldProductViews, 3);
    WIDGETS(ShopProductView, mythicStoneProductViews, 3);
    WIDGETS(ShopProductView, diamondProductViews, 6);
    WIDGETS(Node, diamondProductFirstBonusRoots, 6);
    WIDGETS(Label, diamondProductFirstBonusTexts, 6);
    WIDGET(ReddotView, freeGoldReddot);
    WIDGET(Node, diamondShopObject);

    void OnRefresh(const Param&) override;
};
