/*
 * Shows the weekly package, the skin offer or both on one button with a shared countdown.
 * OfCurrentOffers collects what is on offer, OnRefresh picks the pictures and starts the timer,
 * and OnTimeUp asks for a lobby refresh so that the button is given the offers that are left. With
 * neither offer it shows a toast and hides.
 */
#include "Screens/Lobby/WeeklyMythWidgetButtonView.h"

#include "Data/Tables/Shops.h"
#include "Data/Tables/Units.h"
#include "Framework/DataHelper.h"
#include "Framework/ItemParam.h"
#include "Framework/Signals.h"
#include "Framework/TimeHelper.h"
#include "Framework/Ui/Rehearsal.h"
#include "Framework/Ui/Toast.h"
#include "OutGame/Controller/Reddot.h"
#include "OutGame/Offers.h"
#include "OutGame/OutGameClient.h"
#include "Screens/Shop/OnlyShopCenterPopup.h"

using Table::ShopProduct;

REGISTER_SCREEN(WeeklyMythWidgetButtonView);

WeeklyMythWidgetButtonParam WeeklyMythWidgetButtonParam::OfCurrentOffers(Action<> onClick) {
    const ShopProduct* skin = Offers::SkinOffer();
    return {Offers::WeeklyMyth(), std::move(onClick), skin ? skin->Reward_2.GetFixedReward().ItemId : -1};
}

void WeeklyMythWidgetButtonView::OnRefresh(const Param& param) {
    if (!param.TableData && param.skinId < 1) {
        Toast::Show(LocalizationManager::GetText("shop_no_weekly_offer"));
        return Hide();
    }
    RefreshTimer();
    reddot.Show(Controller::Reddot::CanNewSkinPresent());

    const bool hasSkin = param.skinId > 0;
    const std::string skinIcon = Format("Icon/PlayerUnit/icon_player_unit_{0}", param.skinId);
    // Without a package, the skin takes the myth's place in mythImage.
    if (!param.TableData)
        mythImage.Load(skinIcon);
    else if (const auto* myth = Table::PlayerUnit::Get(param.TableData->Reward_1.GetFixedReward().ItemId))
        mythImage.Load(myth->ThumbnailResoucePath());
    if (hasSkin) skinImage.Load(skinIcon);
    DecorationImage.Load(Table::Item::Get(param.TableData ? ItemType::Diamond : ItemParam::Skin)->IconResourcePath());
    animator.Play(!param.TableData ? "SkinOnly" : hasSkin ? "All" : "MythOnly");
}

// With the package ending in 3 days and the skin in 5 hours, the countdown runs to the skin's end.
// The skin's date counts only if the button was given a skin, since the offer is looked up afresh
// here.
void WeeklyMythWidgetButtonView::RefreshTimer() {
    std::vector<DateTime> ends;
    if (Data.TableData) ends.push_back(Offers::EndDate(*Data.TableData));
    if (const ShopProduct* skin = Offers::SkinOffer(); skin && Data.skinId > 0) ends.push_back(Offers::EndDate(*skin));
    // An offer that has ended while the button was hidden completes the countdown in the next frame.
    DateTime now = ResetCalculator::Now(), end = ends.empty() ? now : std::max(std::ranges::min(ends), now);
    remainingTimeText.node.Parent()->Show(!Offers::IsOpenEnded(end));
    Timer.Start(end, {this, &WeeklyMythWidgetButtonView::DrawTime}, {this, &WeeklyMythWidgetButtonView::OnTimeUp});
}

// The clock format has no field for days, so a day or more is written as text: 26 hours take the
// first branch, 23 hours the second.
void WeeklyMythWidgetButtonView::DrawTime() {
    if (Timer.RemainTime() >= TimeSpan::Days(1))
        remainingTimeText.Say("reset_time", TimeHelper::ToLocalText(Timer.RemainTime(), false, true));
    else
        remainingTimeText.SetText(Timer.ToStringFormat(R"(hh\:mm\:ss)"));
}

// If only the skin has ended, the package's end date is still ahead and mythId is left alone. The
// mark is set before the signal, so that listeners already find it.
void WeeklyMythWidgetButtonView::OnTimeUp() {
    // The weekly package stays in the player's record until the next login, so it is marked as ended.
    if (Data.TableData && Offers::EndDate(*Data.TableData) <= ResetCalculator::Now())
        Service<DataHelper>().mythId = Data.TableData->Id;
    EventManager::emit(GlobalSignal::Event_Refresh_Lobby);  // The battle tab gives the button what is left.
}

SCREEN_EXAMPLE(WeeklyMythWidgetButtonView, All) {
    SkinOnlyPresentParam::Example();
    return {.TableData = MythOnlyPresentParam::Example().WeeklyMythTable, .skinId = 14006};
}
SCREEN_EXAMPLE(WeeklyMythWidgetButtonView, MythOnly) {
    return {.TableData = MythOnlyPresentParam::Example().WeeklyMythTable};
}
SCREEN_EXAMPLE(WeeklyMythWidgetButtonView, SkinOnly) {
    SkinOnlyPresentParam::Example();
    return {.skinId = 14006};
}
