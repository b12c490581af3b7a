/*
 * Reminds a subscriber that a subscription is running out and sells its renewal with bonus days.
 * The flags in the parameter choose the product, and the role's record of that product drives the
 * countdown. The timer runs only while the popup shows a running subscription, and its end closes
 * the popup.
 */
#include "Screens/Activities/VipRenewalPopup.h"

#include "Data/Tables/Shops.h"
#include "Engine/Preferences.h"
#include "Framework/TimerInstance.h"
#include "Framework/Ui/ButtonView.h"
#include "Framework/Ui/Rehearsal.h"
#include "Framework/Ui/Toast.h"
#include "OutGame/Controller/Shop.h"
#include "OutGame/OutGameClient.h"

using Table::ShopConfig;
using Table::ShopProduct;

// Both subscriptions are drawn by the same widgets. The popup closes after the purchase, or when the subscription ends.
class VipRenewalPopup final : public Popup<VipRenewalParam> {
    WIDGET(Node, vipHeadObj);
    WIDGET(Node, vvipHeadObj);
    WIDGET(Label, nameText);
    WIDGET(Label, countdownText);
    WIDGET(Label, totalText);
    WIDGET(Label, btnSupText);
    WIDGET(ButtonView, buyButton);
    TimerInstance Timer;

    // With both flags set, VIP wins; with neither, there is no product. OnClickBuy calls it again
    // after the payment to see whether the popup still shows the same subscription.
    const ShopProduct* Product() const {
        if (!Data.isVip && !Data.isVVip) return nullptr;
        return ShopProduct::Get(Data.isVip ? ShopConfig::Get().VIPProductId : ShopConfig::Get().VVIPProductId);
    }

    void OnRefresh(const Param& param) override {
        const ShopProduct* product = Product();
        vipHeadObj.Show(param.isVip);
        vvipHeadObj.Show(param.isVVip);
        if (!product || !product->Subscribe) {
            buyButton.Show(false);
            // An earlier subscription's timer may still be running and would go on writing the
            // countdown.
            return Timer.Stop();
        }
        if (!OutGameClient::Role().HasProduct(product->Id)) return Hide();  // A new day's record may come first.
        // Stored after the checks above, so only a reminder that was really drawn counts as shown.
        // Each subscription has its own key.
        Service<Preferences>().SetText(param.isVip ? VipRenewalShow : VVipRenewalShow,
                                       std::to_string(ResetCalculator::Now().UnixSeconds()));

        const int bonusDays = ShopConfig::Get().VipRepurchaseBonusDays;
        const int daily = product->Subscribe->Reward_1.GetFixedReward().Count;
        nameText.Say(product->Name);
        // The immediate reward plus the daily one for the whole term and the bonus days. With 300
        // at once, 100 a day, 30 days and 3 bonus days, the text promises 300 + 100 * 33 = 3600.
        totalText.Say("popup_renewal_text2", product->Reward_1.GetFixedReward().Count +
                                                 daily * (product->Subscribe->DurationDays + bonusDays));
        btnSupText.Say("popup_renewal_text3", bonusDays);
        buyButton.Refresh({.TitleText = Format(LocalizationManager::GetText("popup_renewal_text4"), product->USD / 100),
                           .OnClick = {this, &VipRenewalPopup::OnClickBuy}});
        // The timer gets a lookup by id instead of a pointer, so it does not hold on to a record
        // that an update may replace. The text rounds up by adding one to the whole days: 2 days
        // and 5 hours read as 3, and the last hours as 1.
        Timer.Start([id = product->Id] { return OutGameClient::Role().shopProducts.Get(id); },
                    [this] { countdownText.Say("popup_renewal_text1", Timer.RemainTime().DayPart() + 1); },
                    [this] { Hide(); });
    }

    void OnAfterHide() override { Timer.Stop(); }

    Task<> OnClickBuy() {
        const ShopProduct* product = Product();
        if (!product) co_return Toast::Show(LocalizationManager::GetText("shop_product_missing"));
        // A failed or cancelled purchase leaves the popup open for another try.
        if (!co_await Controller::Shop::BuyProduct(product->Id)) co_return;
        if (Product() == product) Hide();  // After a slow payment it may be showing the other subscription.
    }
};
REGISTER_SCREEN(VipRenewalPopup);

// Backdates the purchase so that the examples show a subscription close to its end. After 27 days,
// a 30-day term has three left.
static void SubscribeDaysAgo(int productId, int days) {
    OutGameClient::Role().AddOrSetShopProduct({productId, 1, ResetCalculator::Now().AddDays(-days).UnixSeconds()});
}
SCREEN_EXAMPLE(VipRenewalPopup, Vip) {
    SubscribeDaysAgo(ShopConfig::Get().VIPProductId, 27);
    return {.isVip = true};
}
SCREEN_EXAMPLE(VipRenewalPopup, VVip) {
    SubscribeDaysAgo(ShopConfig::Get().VVIPProductId, 29);
    return {.isVVip = true};
}
