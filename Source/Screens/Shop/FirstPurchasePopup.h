// Advertises the bonus for the first purchase with money. Before that purchase it leads to the shop, afterwards it
// offers the claim.
#pragma once

#include "Framework/Ui/ButtonView.h"

struct FirstPurchaseParam {
    using Result = bool;  // True if the bonus was claimed.
};

class FirstPurchasePopup final : public Popup<FirstPurchaseParam> {
    TRAIT(ActiveWhileVisible());
    WIDGET(Label, nameText);
    WIDGET(ButtonView, shopButton);
    WIDGET(ButtonView, getButton);
    OPERATION(OnClickMythInformation);

    void OnRefresh(const Param&) override;
    void OnClickShop();
    Task<> OnClickGet();
    Task<> OnClickMythInformation();
};
