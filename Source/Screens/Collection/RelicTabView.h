// The lobby's relic tab: a card for every relic, the key counter and a shortcut to the shop's relic boxes. The page
// creates it on first use; other screens reach it through Lobby.h.
#pragma once

#include "Engine/Ui/ScrollArea.h"
#include "Screens/Collection/CardSections.h"
#include "Screens/Common/RelicItemView.h"

class RelicInformationPopup;

struct RelicTabParam {};

class RelicTabView final : public View<RelicTabParam> {
  public:
    // ---- for tutorials
    WIDGET(ScrollArea, scrollRect);
    WidgetList<RelicItemView> relicItemViews;     // In table order.
    Ref<RelicInformationPopup> informationPopup;  // Null until a card has been tapped.

  private:
    TRAIT(ActiveWhileVisible());
    CardSections& sections = scrollRect.node.GetOrAdd<CardSections>();
    WIDGET(Label, relicKeyText);
    OPERATION(OnClickGoToFishPool);

    void OnRefresh(const Param& param) override;
    void OnOpen(const Param& param) override;
    void OnBeforeHide() override;
    void RefreshKeys();
    void OnGoodsChanged(int) { RefreshKeys(); }
    void OnClickGoToFishPool();
    Task<> OnClickRelicItem(RelicItemView& card);
};
