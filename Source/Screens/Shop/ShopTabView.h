// The lobby's shop tab: packages, the daily shop, the relic box and currencies in one scroll area. The page creates it
// on first use; other screens reach it through Lobby.h.
#pragma once

#include "Engine/Ui/ScrollArea.h"
#include "Screens/Shop/ShopSections.h"

struct ShopTabParam {};

class ShopTabView final : public View<ShopTabParam> {
  public:
    // These scroll to a section once the tab is laid out.
    void MoveToTop() { showing.Start(MoveTo(topRoot)); }
    void MoveToGold() { showing.Start(MoveTo(currencyShopView.goldCursorRoot)); }
    void MoveToDiamond() { showing.Start(MoveTo(currencyShopView.diamondCursorRoot)); }
    void MoveToFishPool() { showing.Start(MoveTo(boxShopView.fishPoolCursorRoot)); }  // The relic box.

    // The relic tutorial scrolls to the box, locks the scroll area and points at the key button.
    WIDGET(BoxShopView, boxShopView);
    WIDGET(ScrollArea, scrollRect);
    Vec2 GetLocalPosition(const Node& anchor) const;  // In the content; y is the distance from its top.
    Task<> MoveScroll(float y);

  private:
    TRAIT(ActiveWhileVisible());
    WIDGET(PackageShopView, packageShopView);
    WIDGET(DailyShopView, dailyShopView);
    WIDGET(CurrencyShopView, currencyShopView);
    WIDGET(Node, shopTips);  // Advertises the first-purchase bonus until it is claimed.
    WIDGET(Node, topRoot);
    OPERATION(OnClickPending);
    OPERATION(OnClickProbility);
    OPERATION(OnClickFirstPurchase);

    void OnRefresh(const Param&) override;
    void OnOpen(const Param&) override;
    Task<> MoveTo(Ref<Node> anchor);
    Task<> OnClickPending();
    void OnClickProbility();
    Task<> OnClickFirstPurchase();
};
