/*
 * Sells stamina for a watched video or for diamonds, and guards the battle buttons that need it.
 * The videos left and the diamond price are computed from the role's record at each draw, so a
 * purchase or a new day only needs a Redraw. Diamonds take an extra step through the shared
 * confirmation popup, which calls back into this one to buy.
 */
#include "Screens/Activities/StaminaPopup.h"

#include "Data/Tables/Progress.h"
#include "Framework/Ui/ButtonView.h"
#include "Framework/Ui/Rehearsal.h"
#include "Framework/Ui/Widgets.h"
#include "OutGame/Controller/Controller.h"
#include "OutGame/Controller/User.h"
#include "OutGame/GDRoleHelper.h"
#include "OutGame/OutGameClient.h"
#include "Screens/Common/Goods.h"
#include "Screens/Common/ScreenOf.h"
#include "Screens/Shop/BuyCheckPopup.h"

bool PassStaminaGate() {
    if (GDRoleHelper::hasEnoughStamina()) return true;
    // The popup is not awaited, so the gate answers false at once. After buying stamina the player
    // has to tap the battle button again.
    Open(StaminaParam{}).Detach();
    return false;
}

std::string StaminaCostText() { return std::to_string(Table::CostConfig::Get().StaminaCost); }

static int64_t VideosLeft() {
    int64_t watched = OutGameClient::Role().GetStatisticsByToday("ads_stamina");
    // Clamped at zero in case the limit is below what was already watched: a limit of 5 after 7
    // videos gives 0, not -2.
    return std::max<int64_t>(Table::StaminaConfig::Get().StaminaAdsCount - watched, 0);
}

static std::string AdButtonText() {
    std::string free = LocalizationManager::GetText("title_free");
    int perDay = Table::StaminaConfig::Get().StaminaAdsCount;
    // With a limit of 5 and two videos watched, the counter reads 3/5. A limit below 1 drops the
    // counter, and the button is locked as well because no videos are left.
    return perDay < 1 ? free : Format("{0} ({1}/{2})", free, VideosLeft(), perDay);
}

static int Price() { return GDRoleHelper::GetCurrentBuyStaminaCost(OutGameClient::Role()); }

class StaminaPopup final : public Popup<StaminaParam> {
    TRAIT(ActiveWhileVisible());
    WIDGET(TopGoodsView, topGoodsView);
    WIDGET(ButtonView, adsButton);
    WIDGET(ButtonView, costButton);
    WIDGET(CountDown, remainingTimeText);
    // The price the open confirmation was given, kept to notice when it no longer applies.
    int confirmedPrice = 0;

    void OnRefresh(const Param&) override {
        const auto& config = Table::StaminaConfig::Get();
        topGoodsView.Refresh({{ItemType::Stamina, ItemType::Gold, ItemType::Diamond}});
        adsButton.Refresh({.IsLock = VideosLeft() == 0,
                           .TitleText = Format("x{0}", config.AdsStaminaGiveCount),
                           .CountText = AdButtonText(),
                           .OnClick = {this, &StaminaPopup::BuyForVideo},
                           .UseColockLock = true});
        costButton.Refresh({.TitleText = Format("x{0}", config.PaidStaminaGiveCount),
                            .CountText = Format("{0}", Price()),
                            .OnClick = {this, &StaminaPopup::Confirm}});
        // When the countdown ends, the redraw reads the new day's counts and starts the next
        // countdown.
        remainingTimeText.Start(ResetCalculator::NextDay(), {this, &StaminaPopup::Redraw});
        // If the confirmation was opened at 100 diamonds and the price is now 50, it closes and
        // the player has to confirm again.
        if (ScreenOf<BuyCheckParam> check; check.IsShow() && confirmedPrice != Price()) check.Hide();  // At midnight.
    }

    Task<> BuyForVideo() {
        if (VideosLeft() == 0) co_return;
        if (!Controller::User::IsRemainStaminaAdCount())
            co_return Controller::ShowError(EErrorCode::STAMINA_FULL_ADS_COUNT);
        // Redraws whatever the result, whereas the diamond purchase redraws only on success.
        co_await showing.During(Controller::User::BuyStamina(false));
        Redraw();
    }

    Task<> Confirm() {
        // Stored before the confirmation opens, so that a redraw in between does not take its
        // price for an outdated one.
        confirmedPrice = Price();
        FixedReward stamina{ItemType::Stamina, ItemType::Stamina, Table::StaminaConfig::Get().PaidStaminaGiveCount};
        return Open(BuyCheckParam{.FixedReward = stamina,
                                  .CostId = ItemType::Diamond,
                                  .CostPrice = confirmedPrice,
                                  .OnClickBuy = {this, &StaminaPopup::BuyForDiamonds}});
    }

    Task<> BuyForDiamonds() {
        // Runs from the confirmation's own buy button, so that screen exists here. It is closed
        // before the purchase starts, which keeps a second tap from buying twice.
        ScreenOf<BuyCheckParam>().Find()->Show(false);
        if (co_await showing.During(Controller::User::BuyStamina(true))) Redraw();
    }
};
REGISTER_SCREEN(StaminaPopup);

SCREEN_EXAMPLE(StaminaPopup, Fresh) { return {}; }
SCREEN_EXAMPLE(StaminaPopup, NoVideosLeft) {
    // Using up today's whole limit leaves zero videos and locks the button.
    OutGameClient::Role().SetStatisticsToday("ads_stamina", Table::StaminaConfig::Get().StaminaAdsCount);
    return {};
}
