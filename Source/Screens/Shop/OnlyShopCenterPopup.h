// The skin offer and the weekly myth offer, one page each while they last. A purchase closes the popup; after the
// weekly myth's rewards it opens again if an offer is left.
#pragma once

#include "Framework/Ui/ButtonView.h"
#include "Screens/Shop/Presents.h"

struct OnlyShopCenterParam {};

class OnlyShopCenterPopup final : public Popup<OnlyShopCenterParam> {
    WIDGET(Carousel, carousel);
    WIDGET(MythOnlyPresent, mythPresentPopup);
    // The skin page is known by its record only, and is null while the layout has none.
    Popup<SkinOnlyPresentParam>* const skinPresentPopup = node.GetBelow<Popup<SkinOnlyPresentParam>>();
    WIDGET(ButtonView, skinTabView);
    WIDGET(ButtonView, mythTabView);
    WIDGET(Node, DecoViews);  // Between the two tabs.

    const Table::ShopProduct* SkinOffer() const;
    void OnLoad() override;
    void OnShow() override;
    void OnRefresh(const Param&) override;
    void OnAfterShow() override;
    void PresentStateChange() { Hide(); }
    void CallPopupAsync();
};
