// Offers the paid track of the wave pass. The opener buys the product and closes the popup.
#pragma once

#include "Framework/Ui/ButtonView.h"
#include "Screens/Common/SaleBadgeView.h"

struct PremiumPassParam {
    Action<> OnClickBuy;
};

class PremiumPassPopup final : public Popup<PremiumPassParam> {
    WIDGET(ButtonView, paidButton);
    WIDGET(SaleBadgeView, saleBadgeView);

    void OnRefresh(const Param&) override;
    void OnClickPaid() { Data.OnClickBuy(); }
};
