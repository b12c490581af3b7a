/*
 * Switches one popup between two buttons according to the player's purchase count, which is read
 * again on each refresh. The name shown and the description opened both come from Bonus(), so they
 * describe the same item. A successful claim closes the popup with the result true; otherwise it
 * stays open.
 */
#include "Screens/Shop/FirstPurchasePopup.h"

#include "Data/Tables/Shops.h"
#include "Framework/Ui/ButtonView.h"
#include "Framework/Ui/Rehearsal.h"
#include "OutGame/Controller/User.h"
#include "OutGame/OutGameClient.h"
#include "Screens/Common/Descriptions.h"
#include "Screens/Lobby/Lobby.h"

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

REGISTER_SCREEN(FirstPurchasePopup);

static ItemParam Bonus() { return ItemParam::ToItem(Table::ShopConfig::Get().FirstPurchaseReward.GetFixedReward()); }

void FirstPurchasePopup::OnRefresh(const Param&) {
    nameText.SetText(Bonus().NameText());
    // A count of 0 selects the shop button and 1 or more the claim button, so the two conditions
    // below never hold together.
    bool hasPaid = OutGameClient::Role().totalIAPCount > 0;
    shopButton.RefreshIf(!hasPaid, {.OnClick = {this, &FirstPurchasePopup::OnClickShop}});
    getButton.RefreshIf(hasPaid, {.OnClick = {this, &FirstPurchasePopup::OnClickGet}});
}

void FirstPurchasePopup::OnClickShop() { Lobby::MoveToShopTop(); }

Task<> FirstPurchasePopup::OnClickGet() {
    if (co_await showing.During(Controller::User::FirstPurchaseBonus())) Hide(true);
}

Task<> FirstPurchasePopup::OnClickMythInformation() { return ShowItemDescription(Bonus(), node.WorldPosition()); }

SCREEN_EXAMPLE(FirstPurchasePopup, Unpaid) { return {}; }
SCREEN_EXAMPLE(FirstPurchasePopup, Paid) {
    OutGameClient::Role().totalIAPCount = 1;
    return {};
}
