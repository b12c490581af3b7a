// The skin offer and the weekly myth offer, one page each while they last. A purchase closes the popup; after the
// weekly myth's rewards it opens again if an offer is left.
#pragma once

#include "Framework/Ui/ButtonView.h"
#include "Screens/Shop/Presents.h"

struct OnlyShopCenterParam {};

class OnlyShopCenterPopup final : public Popup<OnlyShopCenterParam> {
    WIDGET(Carousel, carousel);
    WIDGET(MythOnlyPresent, mythPresentPopup);
    WIDGET(SkinOnlyPresent, skinPresentPopup);
    WIDGET(ButtonView, skinTabView);
    WIDGET(ButtonView, mythTabView);
    WIDGET(Node, DecoViews);  // Between the two tabs.

    void OnLoad() override;
    void OnShow() override;
    void OnRefresh(const Param&) override;
    void OnAfterShow() override;
    void PresentStateChange() { Hide(); }
    void CallPopupAsync();
};
