/*
 * Shows one package as a card, in a popup that stays open only while the card has something to
 * sell. The param brings the product, and a refresh passes it to the card together with its end
 * date. The card reports a purchase or its expiry to OnCardChanged, which redraws or closes the
 * popup.
 */
#include "Screens/Shop/TriggeredPacakagePopup.h"

#include "Data/Tables/Shops.h"
#include "Framework/Ui/Rehearsal.h"
#include "OutGame/EventLogger.h"
#include "OutGame/Offers.h"
#include "Screens/Lobby/Lobby.h"
#include "Screens/Shop/OnlyShopCenterPopup.h"
#include "Screens/Shop/ShopPackageProductView.h"

using Table::ShopProduct;

// It closes with its card, which hides itself when the package is sold out or the week ends.
class TriggeredPacakagePopup final : public Popup<TriggeredPacakageParam> {
    WIDGET(ShopPackageProductView, weeklyMythPackageView);

    void OnRefresh(const Param& param) override {
        const ShopProduct* package = param.WeeklyMythTable;
        // A null package is allowed: the card is hidden, and OnAfterShow logs nothing.
        if (!package) return weeklyMythPackageView.Show(false);
        // The title is the name of the first reward, not that of the product.
        weeklyMythPackageView.Refresh({.TitleText = ItemParam::ToItem(package->Reward_1.GetFixedReward()).NameText(),
                                       .TableData = package,
                                       .EndDate = Offers::EndDate(*package),
                                       .IsClickEffect = true,
                                       .OnClickBuy = {this, &TriggeredPacakagePopup::OnCardChanged},
                                       .OnExpired = {this, &TriggeredPacakagePopup::OnCardChanged}});
    }
    void OnAfterShow() override {
        if (Data.WeeklyMythTable) EventLogger::ShopImp_TriggerOpen(Data.IsRetrigger, {Data.WeeklyMythTable->Id});
    }
    // Runs however the popup was closed, so the lobby also catches up after a purchase or an
    // expiry.
    void OnAfterHide() override { Lobby::Refresh(); }
    // The card's own visibility decides, so the card must have updated it before calling back.
    void OnCardChanged(const ShopProduct*) { weeklyMythPackageView.IsShow() ? Redraw() : Hide(); }
};
REGISTER_SCREEN(TriggeredPacakagePopup);

SCREEN_EXAMPLE(TriggeredPacakagePopup, Weekly) { return {MythOnlyPresentParam::Example().WeeklyMythTable}; }
