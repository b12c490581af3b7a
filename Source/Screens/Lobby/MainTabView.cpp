/*
 * Draws the battle tab's entries from the player's record, the visibility flags and the running
 * offers, and opens the screens behind them. OnRefresh() is the centre: it redraws the buttons,
 * the dots, the timers and the wave road, and most popups lead back to it through Redraw() when
 * they close. The day and trigger timers do the same when they run out, so an expired entry goes
 * without a tap. Signals for dots and chat messages take a shorter path and update only their own
 * widgets.
 */
#include "Screens/Lobby/MainTabView.h"

#include "Data/Tables/Shops.h"
#include "Engine/Ui/LastTap.h"
#include "Framework/Signals.h"
#include "Framework/TimeHelper.h"
#include "Framework/Ui/Rehearsal.h"
#include "OutGame/BattleEntry.h"
#include "OutGame/ChatRoomCtr.h"
#include "OutGame/Controller/Reddot.h"
#include "OutGame/GDRoleHelper.h"
#include "OutGame/LobbyHooks.h"
#include "OutGame/Offers.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/PlatformController.h"
#include "OutGame/ShareToNewPlayerManager.h"
#include "Screens/Activities/DailyLuckPopup.h"
#include "Screens/Activities/GameBenefitPopup.h"
#include "Screens/Activities/GameLivePopup.h"
#include "Screens/Activities/SpecialShopCenterPopup.h"
#include "Screens/Activities/StaminaPopup.h"
#include "Screens/Activities/WavePassPage.h"
#include "Screens/Common/CurtainPopup.h"
#include "Screens/Common/ScreenOf.h"
#include "Screens/Lobby/Lobby.h"
#include "Screens/Lobby/MatchingPopups.h"
#include "Screens/Lobby/WaveRoad.h"
#include "Screens/Shop/FirstPurchasePopup.h"
#include "Screens/Shop/OnlyShopCenterPopup.h"
#include "Screens/Shop/ShopTriggerPackagePopup.h"
#include "Screens/Social/ChatRoomView.h"
#include "Screens/Social/QuestPopup.h"
#include "Screens/Social/ShareToNewPopup.h"
#include "Session/SessionLauncher.h"

REGISTER_SCREEN(MainTabView);

using Controller::Reddot;

namespace {

// The parts of a UI/Kit/LobbyEntry. The plain layout of a view has none.
Node& Part(const ViewBase& entry, const char* name) {
    // A missing part is added empty, so the references that the constructor binds have a node in
    // either layout.
    Node* part = entry.node.FindBelow(name);
    return part ? *part : entry.node.AddChild(name);
}
Node& DotOf(const ViewBase& entry) { return Part(entry, "reddot"); }
Label& TimeOf(const ViewBase& entry) { return Part(entry, "timeText").GetOrAdd<Label>(); }

bool HasSpecialOffer() { return Offers::WeeklyMyth() || Offers::SkinOffer(); }

template <class Record>
void ShowScreen() {
    // Detached: the caller goes on at once, and nothing is redrawn when the screen closes.
    // OpenThenRedraw() is the choice for popups that change what this tab shows.
    ScreenOf<Record>().ShowAndWait().Detach();
}

}  // namespace

// The labels and dots are looked up inside the buttons, so the button widgets must stay declared
// above these members, which are initialized in the order of their declaration. The pass and quest
// dots also depend on their flags, which are read at each refresh because the lambdas capture the
// view and not the value.
MainTabView::MainTabView()
    : DailyLuckTime(TimeOf(dailyLuckButton)),
      TimeLimitPresentTime(TimeOf(triggerShopButton)),
      reddots{{DotOf(vipButton), Reddot::CanGrowingReward},
              {DotOf(firstPurchaseButton), Reddot::CanFirstPurchaseReward},
              {DotOf(triggerShopButton), Reddot::CanTriggerShop},
              {DotOf(weeklyMythButton), Reddot::CanNewSkinPresent},
              {DotOf(passButton), Reddot::CanWavePass, [this] { return ShowPass; }},
              {DotOf(questButton), Reddot::CanQuest, [this] { return ShowQuest; }},
              {DotOf(gameBenefitButton), Reddot::HasShareToNew},
              {DotOf(shareGiftButton), Reddot::HasShareToNew},
              {DotOf(ChatRoomButton), Reddot::ChatRoomHasMessage}},
      roadHolder(node.GetOrAdd<WaveRoadHolder>()) {}

void MainTabView::ShowEntries(bool on) {
    ShowPass = ShowRecruit = ShowQuest = ShowDailyLuck = ShowProduct = ShowMenu = ShowGameCircle = ShowLive = on;
}

void MainTabView::OnLoad() {
    using namespace GlobalSignal;
    life.Listen(EventManager::Of(Event_Refresh_Main_Reddot), {this, &MainTabView::RefreshReddot});
    // Despite the signal's name, it only closes the slider here. OnClickGameBenefit() is what
    // opens it.
    life.Listen(EventManager::Of(Event_ToggleBenifitSlider), {this, &MainTabView::HideBenifitSlider});
    life.Listen(EventManager::Of(Event_ShareToNewRewarded), {this, &MainTabView::RefreshShareToNewReddot});
    // The chat can become ready after the tab was drawn, so its button is drawn again then.
    life.Listen(ChatRoomCtr::Instance().ready, {this, &MainTabView::ShowChatRoomBtn});
    for (auto signal : {OutGameSignal::Event_ChatRoomWorldNewMsg, OutGameSignal::Event_ChatRoomPrivateNewMsg})
        life.Listen(EventManager::Of(signal), {this, &MainTabView::RefreshCharRoomReddot});
}

void MainTabView::OnAfterHide() {
    // Keeps the timers from redrawing a hidden tab. RefreshTimer() starts them again at the next
    // draw.
    dayTimer.Stop();
    triggerTimer.Stop();
    growingTimer.Stop();
}

// ---- drawing --------------------------------------------------------------------------------------------------------

void MainTabView::OnRefresh(const Param&) {
    bestWaveText.Set("{0}", OutGameClient::Role().GetWaveGroup().bestWave);
    quickButton.Refresh({.CountText = StaminaCostText(), .OnClick = {this, &MainTabView::OnClickCoOp}});
    // A beginner has only the quick button, which leads through the tutorials.
    customButton.RefreshIf(ShowCustom && ShowMenu,
                           {.CountText = StaminaCostText(), .OnClick = {this, &MainTabView::OnClickSingle}});
    menuButton.RefreshIf(ShowMenu, {.OnClick = Lobby::ToggleMenu});
    // Switches the parent and not the dot itself, whose visibility belongs to the page.
    menuReddot.Parent()->Show(ShowMenu);
    recruitWidgetView.Show(ShowRecruit);
    RefreshPassButton();
    RefreshOffers();
    RefreshActivities();
    RefreshShareToNewReddot();
    RefreshTimer();
    RefreshWaveRoad();
}

WaveRoad* MainTabView::Road() const { return roadHolder.Road(); }

void MainTabView::RefreshWaveRoad() {
    roadHolder.Refresh();
    // The road is asked for only after the holder has refreshed, since it depends on the current
    // wave group and may be null.
    if (Road()) Road()->UpdatePosition();
}

void MainTabView::MoveLobbyPlayer() {
    if (Road()) Road()->MoveLobbyPlayer();
}

void MainTabView::RefreshPassButton() {
    passButton.RefreshIf(ShowPass && !PlatformController::IsIOSAudit,
                         {.OnClick = {this, &MainTabView::OnClickWavePass}});
}

void MainTabView::RefreshOffers() {
    // The gate for all four shop entries, to which each adds its own condition. With no live
    // trigger, for example, the trigger button stays hidden even while the others sell.
    bool sells = ShowProduct && !PlatformController::IsIOSAudit;
    vipButton.RefreshIf(sells, {.OnClick = {this, &MainTabView::OnClickShopCenter}});
    firstPurchaseButton.RefreshIf(sells && !OutGameClient::Role().isFirstPurchaseRewarded,
                                  {.OnClick = {this, &MainTabView::OnClickFirstPurchase}});
    triggerShopButton.RefreshIf(sells && !Offers::LiveTriggers().empty(),
                                {.OnClick = {this, &MainTabView::OpenThenRedraw<ShopTriggerPackageParam>}});
    weeklyMythButton.RefreshIf(sells && HasSpecialOffer(),
                               WeeklyMythWidgetButtonParam::OfCurrentOffers({this, &MainTabView::OnClickSpecialShop}));
}

bool MainTabView::ShowsGameCircle() const { return ShowGameCircle && !PlatformController::IsAuditOpened; }

void MainTabView::RefreshActivities() {
    dailyLuckButton.RefreshIf(ShowDailyLuck, {.OnClick = {this, &MainTabView::OpenThenRedraw<DailyLuckParam>}});
    // The countdown appears only once today's draw has been used. Its parent is switched, so that
    // whatever surrounds the label goes with it.
    DailyLuckTime.node.Parent()->Show(OutGameClient::Role().IsDailyLuckyRewarded());
    questButton.RefreshIf(ShowsGameCircle(), {.OnClick = {this, &MainTabView::OpenThenRedraw<QuestParam>}});
    gameBenefitButton.RefreshIf(ShowsGameCircle(), {.OnClick = {this, &MainTabView::OnClickGameBenefit}});

    // Once all shares are complete, both share buttons give way to the completion mark, and the
    // benefit button opens its popup directly instead of the slider.
    bool sharedAll = ShareToNewPlayerManager::isAllComplete();
    shareCircleButton.RefreshIf(!sharedAll, {.OnClick = ShowScreen<GameBenefitParam>});
    shareGiftButton.RefreshIf(!sharedAll, {.OnClick = ShowScreen<ShareToNewParam>});
    shareToNewComplete.Show(sharedAll && ShowsGameCircle());

    chatRoomButton.Show(ShowMenu);
    ShowChatRoomBtn();
    ShowLive = false;  // This edition has no live streams.
    gameLiveButton.RefreshIf(ShowLive, {.OnClick = ShowScreen<GameLiveParam>});
}

void MainTabView::RefreshReddot() {
    Log::Guard("RefreshReddot", [this] {
        reddots.Refresh();
        Reddot::Refresh();
    });
}

void MainTabView::RefreshShareToNewReddot() {
    RefreshReddot();
    // The slider has nothing left to offer after the last share, so one that is still out is
    // closed.
    if (ShareToNewPlayerManager::isAllComplete()) HideBenifitSlider();
}

void MainTabView::RefreshGameLiveReddot() {
    DotOf(gameLiveButton).Show(Reddot::CanChainLiveReward() || Reddot::CanWeekLiveReward() || Reddot::CanLiveReward());
}

void MainTabView::RefreshTimer() {
    // Ticks down to the next reset and then redraws. That redraw calls this method again, which
    // aims the timer at the following day.
    dayTimer.Start(ResetCalculator::NextDay(),
                   [this] { DailyLuckTime.SetText(dayTimer.ToStringFormat(R"(hh\:mm\:ss)")); },
                   {this, &MainTabView::Redraw});

    for (const GDLinkShopItem& package : OutGameClient::Role().linkShop)
        growingTimer.Start(package.GetEndDate(), {}, {this, &MainTabView::RefreshReddot});

    auto triggers = Offers::LiveTriggers();
    // An early return is needed here because std::ranges::min must not be given an empty range.
    if (triggers.empty()) return triggerTimer.Stop();
    auto endOf = [](const Table::ShopProduct* offer) { return Offers::EndDate(*offer); };
    // Follows the offer that ends first. With ends at 14:00 and 15:00 the label counts to 14:00;
    // the redraw then picks the earliest of the offers still live.
    triggerTimer.Start(
        endOf(std::ranges::min(triggers, {}, endOf)),
        [this] { TimeLimitPresentTime.SetText(TimeHelper::ToLocalText(triggerTimer.RemainTime(), false, true)); },
        {this, &MainTabView::Redraw});
}

// ---- battles --------------------------------------------------------------------------------------------------------

// Hurried taps that close a reward must not go on into a battle.
static bool MayStartBattle() { return !Service<LastTap>().IsHasty() && PassStaminaGate(); }

void MainTabView::OnClickCoOp() {
    // A due tutorial or an immediate AI game goes straight to the matching screen, and only that
    // way passes MayStartBattle() here. Everyone else gets the start popup first.
    if (!Service<BattleEntry>().isTutorialDue() && !GDRoleHelper::ImmediateStartAIGame())
        Open(MatchingStartParam{}).Detach();
    else if (MayStartBattle())
        Open(RandomMatchingParam{.IsTutorial = true}).Detach();
}

void MainTabView::OnClickSingle() {
    // A hasty tap fails the first half of MayStartBattle(), so the stamina gate isn't even run for
    // it.
    if (MayStartBattle()) MatchingHelper::PlayPractice(OutGameClient::Role().currentWaveGroup);
}

void MainTabView::OnClickMatching() { PassStaminaGate(); }

void MainTabView::OnClickTutorial() { MatchingHelper::PlayTutorial(); }

// ---- offers and activities ------------------------------------------------------------------------------------------

template <class Record>
Task<> MainTabView::OpenThenRedraw() {
    co_await ScreenOf<Record>().ShowAndWait();  // The popup keeps its record, such as the chosen tab.
    Redraw();
}

Task<> MainTabView::OnClickShopCenter() {
    // Waits until the popup has closed, so that the profile is redrawn with whatever was bought in
    // it.
    co_await OpenThenRedraw<SpecialShopCenterParam>();
    Lobby::RefreshProfile();  // The avatar shows a subscription.
}

Task<> MainTabView::OnClickFirstPurchase() {
    // Redraws only if the popup reports true; closing it without a result leaves the tab as it is.
    if (co_await Open(FirstPurchaseParam{})) Redraw();
}

Task<> MainTabView::OnClickSpecialShop() {
    // Checked again on the tap, because the offer may have ended since the button was drawn.
    if (HasSpecialOffer()) co_await OpenThenRedraw<OnlyShopCenterParam>();
}

Task<> MainTabView::OnClickWavePass() {
    // The callback merely starts the page, since ShowScreen() detaches it. The curtain therefore
    // doesn't stay busy until the player leaves the page.
    co_await Popups().Get<CurtainPopup>().DoPlay([]() -> Task<> { co_return ShowScreen<WavePassParam>(); });
    Redraw();
}

void MainTabView::OnClickGameBenefit() {
    if (ShareToNewPlayerManager::isAllComplete()) {
        HideBenifitSlider();
        return ShowScreen<GameBenefitParam>();
    }
    benifitSlider.Toggle();
    // Read after the toggle, so the background and the back key follow the slider's new state.
    WatchOutsideSlider(benifitSlider.GetIsShow());
}

void MainTabView::WatchOutsideSlider(bool on) {
    benifitSliderBg.Show(on);
    // While registered, the lobby page receives the back key, and its Back() calls
    // HideBenifitSlider(), which unregisters it again. There is no OpenScreen above when the view
    // is shown by itself.
    if (auto* lobby = node.GetAbove<OpenScreen>()) on ? BackManager::Regist(*lobby) : BackManager::UnRegist(*lobby);
}

void MainTabView::HideBenifitSlider() {
    // The page is unregistered even if the slider is already in, so callers needn't know its
    // state.
    WatchOutsideSlider(false);
    if (benifitSlider.GetIsShow()) benifitSlider.Hide();
}

// ---- the chat -------------------------------------------------------------------------------------------------------

bool MainTabView::IsChatAvailable() const { return ShowMenu && Service<LobbyHooks>().isChatReady(); }

void MainTabView::ShowChatRoomBtn() {
    ChatRoomButton.RefreshIf(IsChatAvailable(), {.OnClick = {this, &MainTabView::OnClickChat}});
}

// Sets this one dot directly instead of running the whole table for every message that arrives.
void MainTabView::RefreshCharRoomReddot() { DotOf(ChatRoomButton).Show(Reddot::ChatRoomHasMessage()); }

Task<> MainTabView::OnClickChatRoomButton(int countDown, std::string roomCode) {
    // An open chat room stays as it is: the countdown and the code of this call are dropped.
    if (ScreenOf<ChatRoomParam>().IsShow()) co_return;
    co_await Open(ChatRoomParam{.CountDown = countDown, .Code = std::move(roomCode)});
}

bool MainTabView::NavToPrivateChat(int64_t roleId) {
    if (!IsChatAvailable()) {
        Log::Info("ChatRoomCtr 没有准备好");
        return false;
    }
    // Detached, so true means that the chat is being opened and not that the talk is over.
    Open(ChatRoomParam{.PrivateTalkId = roleId}).Detach();
    return true;
}

// ---- examples -------------------------------------------------------------------------------------------------------

SCREEN_EXAMPLE(MainTabView, Home) { return {}; }
SCREEN_EXAMPLE(MainTabView, LuckDrawn) {
    // Marks today's draw as used, so that the example shows the countdown on the daily luck
    // button.
    OutGameClient::Role().SetStatisticsToday("daily_lucky", 1);
    Service<LobbyHooks>().isChatReady = [] { return true; };
    return {};
}
