// The player's live triggered packages, one page each. A page counts as seen once it is in view, and the popup closes
// itself when none is left.
#pragma once

#include "Framework/Ui/ButtonView.h"
#include "Screens/Common/ReddotView.h"
#include "Screens/Shop/Presents.h"

struct ShopTriggerPackageParam {};

class ShopTriggerPackagePopup final : public Popup<ShopTriggerPackageParam> {
    WIDGET(Carousel, carousel);
    WIDGETS(ShopNewPresentPopup, pages, 6);
    WIDGETS(ButtonView, IndexBarItems, 6);
    WIDGETS(Node, DecorationViews, 5);  // Between neighbouring index buttons.
    WIDGET(ReddotView, RightBtnReddot);

    void OnLoad() override;
    void OnShow() override { carousel.Reset(); }
    void OnRefresh(const Param&) override;
    void OnAfterShow() override;
    void OnClickBuy(const Table::ShopProduct* product);
};
