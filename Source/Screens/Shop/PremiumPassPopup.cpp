/*
 * Draws the wave pass offer from the product row named in the config, or hides if that row is
 * missing or the pass is already paid; a click goes straight to the opener's callback.
 */
#include "Screens/Shop/PremiumPassPopup.h"

#include "Data/Tables/Progress.h"
#include "Data/Tables/Shops.h"
#include "Framework/Ui/ButtonView.h"
#include "OutGame/Controller/Shop.h"
#include "OutGame/OutGameClient.h"
#include "Screens/Common/SaleBadgeView.h"

class PremiumPassPopup final : public Popup<PremiumPassParam> {
    WIDGET(ButtonView, paidButton);
    WIDGET(SaleBadgeView, saleBadgeView);

    void OnRefresh(const Param&) override;
    void OnClickPaid() { Data.OnClickBuy(); }
};

REGISTER_SCREEN(PremiumPassPopup);

void PremiumPassPopup::OnRefresh(const Param&) {
    const auto* pass = Table::ShopProduct::Get(Table::WavePassConfig::Get().WavePassProductId);
    // The row is tested before anything else because the price and the badge below dereference it.
    if (!pass || OutGameClient::Role().wavePass.isPaidWavePass) return Hide();
    paidButton.Refresh(
        {.TitleText = Controller::Shop::GetPriceText(*pass), .OnClick = {this, &PremiumPassPopup::OnClickPaid}});
    saleBadgeView.RefreshIf(pass->ShowSale || pass->Efficient > 0, {pass});  // A badge of 0% would advertise nothing.
}
