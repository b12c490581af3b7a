/*
 * Runs the lobby: it draws the top bar, the tab bar and the chosen tab, and keeps the player's
 * record in step with the server. OnLoad registers the page, its listeners and the hooks through
 * which other code reaches it; OnShow queues popups and handles open orders. Drawing goes through
 * OnRefresh, with the chosen tab held in the param. FollowDays asks the server for a new day, and
 * the replies end in a signal that redraws the open screens.
 */
#include "Screens/Lobby/LobbyPage.h"

#include "Engine/Device.h"
#include "Engine/Preferences.h"
#include "Engine/Random.h"
#include "Framework/DataHelper.h"
#include "Framework/GameSceneManager.h"
#include "Framework/TimeHelper.h"
#include "Framework/Ui/Loading.h"
#include "Framework/Ui/Rehearsal.h"
#include "Framework/Ui/Toast.h"
#include "OutGame/Controller/Quest.h"
#include "OutGame/Controller/Reddot.h"
#include "OutGame/Controller/Shop.h"
#include "OutGame/Controller/User.h"
#include "OutGame/LobbyHooks.h"
#include "OutGame/LobbyPopupScheduler.h"
#include "OutGame/LoginController.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/PlatformController.h"
#include "Protocol/Commands.h"
#include "Rpc/Sender.h"
#include "Screens/Activities/StaminaPopup.h"
#include "Screens/Activities/VersionBannerPopup.h"
#include "Screens/Activities/VipRenewalPopup.h"
#include "Screens/Common/ScreenOf.h"
#include "Screens/Lobby/CamController.h"
#include "Screens/Lobby/ChangeModePopup.h"
#include "Screens/Lobby/LobbyMenuPopup.h"
#include "Screens/Lobby/LobbyRules.h"
#include "Screens/Shop/ShopTab.h"
#include "Screens/Tutorial/TutorialRunner.h"

REGISTER_SCREEN(LobbyPage);

using enum MainTabIndex;

// The local struct gives this slot a service type of its own. It holds a Ref, which reads as null
// once the page is destroyed.
Ref<LobbyPage>& LobbyPage::Current() {
    struct Loaded {
        Ref<LobbyPage> page;
    };
    return Service<Loaded>().page;
}

// ---- the popups that the page queues --------------------------------------------------------------------------------

static void QueuePopup(Task<> (*show)(), PopupPriority priority) {
    bool isShowNow = GameSceneManager::IsCurrentScene(GameSceneType::LobbyScene);
    LobbyPopupScheduler::Instance().AddQueue(show, priority, isShowNow);
}

// The products are checked independently, so a player for whom both are due gets two popups, each
// with its own priority.
static void AddVipRenewalPopups() {
    auto isDue = [](int productId, std::string_view preference) {
        return LobbyRules::IsRenewalDue(OutGameClient::Role(), productId, Service<Preferences>().GetText(preference));
    };
    const auto& config = Table::ShopConfig::Get();
    if (isDue(config.VVIPProductId, VVipRenewalShow))
        QueuePopup([] { return Open(VipRenewalParam{.isVVip = true}); }, PopupPriority::VVipRenewal);
    if (isDue(config.VIPProductId, VipRenewalShow))
        QueuePopup([] { return Open(VipRenewalParam{.isVip = true}); }, PopupPriority::VipRenewal);
}

static Task<> ShowNewHero() {
    // Asked again although OnShow has checked it: the popup may have waited in the queue while the
    // record changed.
    const Table::PlayerUnit* hero = LobbyRules::NewHeroToShow(OutGameClient::Role());
    if (!hero) co_return;
    co_await Send(Role_SetCustomData{LobbyRules::NewHeroKey(*hero), "1"});  // The popup opens whatever the reply.
    // The lobby may have been left during the request.
    if (Lobby::Page()) co_await Open(VersionBannerParam{.shopProductId = hero->ProductMoveToId, .TableData = hero});
}

// ---- life cycle -----------------------------------------------------------------------------------------------------

static Task<> DeliverOrders() {
    co_await NextFrame();  // A purchase that waited for this login asks for its own goods first.
    Controller::Shop::CompansateOrder();
}

static bool IsBeginner() { return OutGameClient::Role().lv == 1; }
// Decides about the dots on the tab bar and the battle tab; level 1 and a running tutorial each
// suppress them.
static bool ShowsMarks() { return !IsBeginner() && !TutorialRunner::IsRunningTutorial(); }

// A login has replaced the player's record, so every open screen is redrawn.
void LobbyPage::OnRecordReloaded() {
    isClockWrong = false;  // The login has corrected it.
    life.Start(DeliverOrders());
    Service<DataHelper>().mythId = -1;  // The new record names this week's package, which may be an earlier one again.
    // Comes after the reset of mythId, so that screens redrawn by the signal don't find the old
    // value. DeliverOrders waits a frame and so follows it.
    EventManager::emit(GlobalSignal::Event_Data_Refresh);
}

void LobbyPage::OnLoad() {
    Current() = this;
    life.Listen(EventManager::Of(GlobalSignal::Event_Recover_Stamina), {this, &LobbyPage::RefreshTopGoods});
    life.Listen(EventManager::Of(GlobalSignal::Event_Refresh_Lobby), {this, &LobbyPage::Redraw});
    life.Listen(EventManager::Of(GlobalSignal::Event_Refresh_Main_Reddot), {this, &LobbyPage::RefreshReddot});
    life.Listen(EventManager::Of(GlobalSignal::Event_NetReconnectOk), {this, &LobbyPage::OnRecordReloaded});
    RegisterGoods();

    auto& hooks = Service<LobbyHooks>();
    hooks.refreshProfile = {this, &LobbyPage::RefreshProfile};
    hooks.moveLobbyPlayer = {&mainTabView, &MainTabView::MoveLobbyPlayer};
    // Looks the tab up on each call instead of capturing the page, and does nothing outside the
    // lobby.
    hooks.refreshWaveRoad = []() -> Task<> {
        MainTabView* tab = Lobby::MainTab();
        if (!tab) co_return;
        tab->RefreshWaveRoad();
        tab->Redraw();
    };
    if (PersistantCanvas::Instance()) Loading::HideReconnectLoading();
    life.Listen(Sender::Default().OnMsg, [this](const ServerMsg& msg) {
        CheckClock(msg.time);
        ShowNewDay();
        // Any message may have brought something to claim, to spend or to look at.
        if (OutGameClient::IsLoggedIn() && ShowsMarks()) mainTabView.RefreshReddot();
    });
    // Belongs to life, not to showing, so days are also followed while another page covers the
    // lobby.
    life.Start(FollowDays());
}

void LobbyPage::RegisterGoods() {
    GoodsController::SetLobbyBar(topGoodsView);
    GoodsController::SetTarget(ItemType::Exp, profileView.expIcon);
    // The tab bar may have no root for a button; then no target is set for its item.
    if (Node* units = tabMenuView.GetButtonRoot(Unit)) GoodsController::SetTarget(ItemType::MythPoint, *units);
    if (Node* relics = tabMenuView.GetButtonRoot(Relic)) GoodsController::SetTarget(ItemType::RelicKey, *relics);
    GoodsParam::OnClick(ItemType::Stamina) = [] { Open(StaminaParam{}).Detach(); };
    GoodsParam::OnClick(ItemType::Gold) = {this, &LobbyPage::MoveToGold};
    GoodsParam::OnClick(ItemType::Diamond) = {this, &LobbyPage::MoveToDiamond};
}

void LobbyPage::OnShow() {
    // Checked at each show and not just at loading, since a renewal may have become due in the
    // meantime.
    AddVipRenewalPopups();
    if (LobbyRules::NewHeroToShow(OutGameClient::Role())) QueuePopup(ShowNewHero, PopupPriority::NewHero);
    Controller::Shop::CompansateOrder();
    Service<LobbyHooks>().startChat();
    if (PlatformController::IsIos) showing.Start(KeepScreenOn());
}

void LobbyPage::OnHide() { Service<LobbyHooks>().clearChat(); }

// A day may also have ended before the lobby opened, for example at a battle's result. The small request brings the new
// day at once. The login also works without a session, and corrects this client's clock.
Task<> LobbyPage::FollowDays() {
    // Checks once a second whether a new day is due or the clock is wrong, and then starts the
    // small request and the login side by side. Each is started again only after its last run has
    // finished, so a slow answer doesn't pile up requests. A login that has begun goes on even if
    // the small request has already brought the day.
    Task<> request, login;
    auto isRunning = [](const Task<>& task) { return task && !task.Finished(); };
    // The delay is the loop's step expression, so each continue below also waits a second instead
    // of spinning.
    for (;; co_await Delay(RealSeconds(1))) {
        if (!OutGameClient::IsLoggedIn()) continue;
        if (!isClockWrong && !ResetCalculator::CanReset(OutGameClient::Role())) continue;
        if (!isRunning(request)) (request = Controller::User::BeginDay()).Detach();
        if (!isRunning(login)) (login = RefreshData()).Detach();
    }
}

// The server's clock may have been set since the login. Until the next one, this client would show stamina that the
// server doesn't know, or another day.
void LobbyPage::CheckClock(int64_t serverTime) {
    constexpr double LateMessage = 120;  // After a lost connection, the server repeats older messages.
    // A message without a time says nothing about the clock, so the last verdict stands.
    if (serverTime == 0) return;
    TimeSpan ahead = TimeHelper::CurrentTime() - DateTime::FromUnixMs(serverTime).ToChina();
    // Counts in both directions: 121 seconds ahead or behind sets the flag, 120 doesn't. A later
    // message within the limit clears it again.
    isClockWrong = std::abs(ahead.TotalSeconds()) > LateMessage;
}

// Any reply may be the one that brings the new day. No screen may go on offering what the old one did.
void LobbyPage::ShowNewDay() {
    if (!OutGameClient::IsLoggedIn()) return;
    int64_t day = OutGameClient::Role().lastResetTime;
    // The exchange stores the day before the signal goes out, so a handler that leads back here
    // finds nothing new and the signal isn't repeated.
    if (std::exchange(shownDay, day) != day) EventManager::emit(GlobalSignal::Event_Data_Refresh);
}

Task<> LobbyPage::RefreshData() {
    constexpr int SpreadSeconds = 120;  // Keeps all players from logging in at the same moment.
    co_await Delay(GameSeconds(Service<Random>().Range(0, SpreadSeconds)));
    Log::Info("触发全局跨天事件");
    co_await RefreshPlayerData();
}

Task<> LobbyPage::RefreshPlayerData() {
    constexpr RealSeconds Pause(10);
    // The loop compares against this root and ends once another has taken its place, whoever
    // loaded it.
    auto old = OutGameClient::Instance().root;
    // After a lost session, the silent login may load the record first. It redraws the screens itself.
    while (OutGameClient::Instance().root == old) {
        try {
            // On this page the signal leads to OnRecordReloaded, which clears the clock flag and
            // has the screens redrawn.
            if (co_await LoginController::Login()) co_return EventManager::emit(GlobalSignal::Event_NetReconnectOk);
        } catch (const std::exception& error) {  // The publisher refused the login.
            Log::Warning("the player's record isn't loaded yet: {}", error.what());
        }
        // Stands after the try block because C++ allows no co_await inside a handler. A login that
        // returns false also pauses here before the next attempt.
        co_await Delay(Pause);
    }
}

Task<> LobbyPage::KeepScreenOn() {
    while (true) {  // The system forgets the request after a while.
        co_await Delay(RealSeconds(5));
        // Reads the current flags first, so that only keepAwake changes and the others stay as
        // they are.
        ScreenFlags flags = Service<Device>().Screen();
        flags.keepAwake = true;
        Service<Device>().SetScreen(flags);
    }
}

// ---- drawing --------------------------------------------------------------------------------------------------------

void LobbyPage::OnRefresh(const Param& param) {
    // What is drawn from here on belongs to this day, so ShowNewDay doesn't announce it again.
    shownDay = OutGameClient::Role().lastResetTime;
    if (IsBeginner() && !TutorialRunner::IsRunningTutorial()) {  // Tutorials decide themselves what they show.
        mainTabView.ShowEntries(false);
        tabMenuView.ShowTabs({.shop = false, .unit = true, .relic = false});
    }
    RefreshTopGoods();
    RefreshProfile();
    tabMenuView.Refresh({.CurrentTabIndex = param.CurrentTabIndex, .OnClick = {this, &LobbyPage::ChangeTab}});
    RefreshTabViews(param.CurrentTabIndex);
    RefreshReddot();
    RefreshDifficulty();
    ShowsMarks() ? tabMenuView.RefreshReddot() : tabMenuView.MuteAllReddot();
}

// Goes further than the beginner's view in OnRefresh, as the unit tab is hidden too. OnRefresh
// leaves these choices alone while a tutorial runs. Only the two views concerned are redrawn, not
// the whole page.
void LobbyPage::LockForTutorial() {
    mainTabView.ShowEntries(false);
    mainTabView.Redraw();
    tabMenuView.ShowTabs({.shop = false, .unit = false, .relic = false});
    tabMenuView.Redraw();
    tabMenuView.MuteAllReddot();
}

void LobbyPage::RefreshTopGoods() {
    // Must come before the bar is refreshed, or it would show the stamina from before the
    // recharge.
    LobbyRules::RechargeStamina(OutGameClient::Role());
    TopGoodsParam goods{{ItemType::Stamina, ItemType::Gold}};
    if (!PlatformController::IsIOSAudit) goods.ItemIds.push_back(ItemType::Diamond);
    topGoodsView.Refresh(goods);
}

void LobbyPage::RefreshReddot() {
    // The task is detached and may outlive the page, so it holds a Ref to the dot instead of
    // capturing the page, and checks it after the wait.
    Start([dot = Ref<Node>(mainTabView.menuReddot)]() -> Task<> {
        bool on = co_await Controller::Reddot::CanLobbyMenu();
        if (dot) dot->Show(on);
    }).Detach();
}

// ---- tabs -----------------------------------------------------------------------------------------------------------

void LobbyPage::tryCrete_AsyncTabView(MainTabIndex index) {
    auto create = [this](Ref<ViewBase>& tab, std::string_view screen) {
        // Creates the view on first use and keeps it for later visits. The name must be that of a
        // registered screen, since the result of Find is dereferenced at once.
        if (!tab) tab = Views().Get(*ScreenClass::Find(screen)->type, {}, &Contents);
    };
    if (index == Shop) create(shopTabView, "ShopTabView");
    if (index == Unit) create(unitTabView, "UnitTabView");
    if (index == Relic) create(relicTabView, "RelicTabView");
}

// Null for a shop, unit or relic tab that hasn't been chosen yet. The battle and social tabs are
// members of the page, so they are there from the start.
ViewBase* LobbyPage::TabView(MainTabIndex index) {
    switch (index) {
        case Shop: return shopTabView.Get();
        case Unit: return unitTabView.Get();
        case Battle: return &mainTabView;
        case Relic: return relicTabView.Get();
        case Notyet: return &socialTabView;
    }
    return nullptr;
}

void LobbyPage::RefreshTabViews(MainTabIndex current) {
    // Comes before the loop, so that the chosen tab exists when its turn comes. Tabs that were
    // never opened are skipped there.
    tryCrete_AsyncTabView(current);
    for (MainTabIndex index : {Shop, Unit, Battle, Relic, Notyet}) {
        if (ViewBase* tab = TabView(index)) tab->Show(index == current);
    }
}

void LobbyPage::ChangeTab(MainTabIndex index) {
    if (index != Data.CurrentTabIndex) {
        if (index != Battle) EventManager::emit(GlobalSignal::Event_ToggleBenifitSlider);
        // Has to happen before the Edit below, while Data still names the tab that is being left.
        // Choosing the current tab again skips this block but still goes through Edit.
        if (ViewBase* previous = TabView(Data.CurrentTabIndex)) previous->Hide();
    }
    Edit([index](Param& param) { param.CurrentTabIndex = index; });
}

// The common first step of the shop shortcuts, which scroll only if it returns true. The lock is
// checked before anything is closed, so a refused request leaves the popups and the current page
// as they were.
bool LobbyPage::TryMoveToShop() {
    if (!tabMenuView.IsTabShown(Shop)) {
        Toast::Show(LocalizationManager::GetText("popup_first_purchase_lock"));
        return false;
    }
    Popups().CloseAll();
    if (ViewBase* page = Pages().GetCurrent(); page && page != this) page->Hide();  // Other pages have a currency bar.
    ChangeTab(Shop);
    return true;
}

void LobbyPage::MoveToShopTop() {
    if (TryMoveToShop()) ShopTab::MoveToTop();
}
void LobbyPage::MoveToGold() {
    if (TryMoveToShop()) ShopTab::MoveToGold();
}
void LobbyPage::MoveToDiamond() {
    if (TryMoveToShop()) ShopTab::MoveToDiamond();
}
void LobbyPage::MoveToFishPool() {
    if (TryMoveToShop()) ShopTab::MoveToFishPool();
}

// ---- the difficulty switch ------------------------------------------------------------------------------------------

void LobbyPage::RefreshDifficulty() {
    const GDRole& role = OutGameClient::Role();
    // Any group other than Normal is treated as hard here.
    bool isCommon = role.currentWaveGroup == static_cast<int>(EWaveGroup::Normal);
    // The background follows the wave group on all tabs, while the switch below belongs to the
    // battle tab. There may be no camera controller, and then the background is left alone.
    if (auto camera = CamController::Instance()) camera->ShowBackground(isCommon);
    difficultyRoot.Show(Data.CurrentTabIndex == Battle);
    commonDifficultArrow.Show(LobbyRules::HasChangedDifficult(role));
    commonDifficultBg.Show(isCommon);
    hardDifficultBg.Show(!isCommon);
    // Ends the tip of the last redraw first. Otherwise its three-second wait could send a tip to
    // idle that has only just appeared.
    difficultyTip.End();
    difficultyTip.Start(ShowDifficultyTip(isCommon ? commonDifficultTip : hardDifficultTip));
}

// Takes a Ref because the wait may outlast the animator, hence the second check.
Task<> LobbyPage::ShowDifficultyTip(Ref<Animator> tip) {
    tip->Play("LobbyPageChangeMode@Show");
    co_await Delay(GameSeconds(3));
    if (tip) tip->Play("LobbyPageChangeMode@Idle");
}

void LobbyPage::HandleChangeMode() {
    using enum LobbyRules::ModeSwitch;
    switch (LobbyRules::CheckModeSwitch(OutGameClient::Role())) {
        case Locked: return Toast::Show(LocalizationManager::GetText("tips_hardmode"));
        case RewardsUnclaimed: return Toast::Show(LocalizationManager::GetText("mode_rewards_unclaimed"));
        // Needs the leading colons: the using enum above brings in an enumerator called Open,
        // which hides the function.
        case Open: return ::Open(ChangeModeParam{}).Detach();
    }
}

// ---- other buttons --------------------------------------------------------------------------------------------------

Task<> LobbyPage::OnClickProfile() {
    co_await Open(ProfilePopupParam{});
    // The player may have changed something in the popup that the lobby shows.
    Redraw();
}

void LobbyPage::OnClickMenu() {
    // Reaches the menu through its param type alone, as the popup's class is private to its own
    // source file.
    ScreenOf<LobbyMenuParam> menu;
    if (menu.IsShow()) {
        menu.Hide();
        return RefreshReddot();
    }
    // Uses the page after the menu has closed, so the task belongs to life and ends with the page.
    life.Start([this]() -> Task<> {
        co_await Open(LobbyMenuParam{});
        RefreshReddot();
    });
}

Task<> LobbyPage::PushWXGameClubData() {
    OrderedMap<int, int> counters;
    for (int quest : {1, 4, 9}) counters[quest] = 1;  // Joining the club, a like and a comment.
    co_await Controller::Quest::SetSocialQuest(std::move(counters));
}

// ---- examples -------------------------------------------------------------------------------------------------------

SCREEN_EXAMPLE(LobbyPage, Battle) { return {}; }
SCREEN_EXAMPLE(LobbyPage, Shop) { return {Shop}; }
SCREEN_EXAMPLE(LobbyPage, Units) { return {Unit}; }
SCREEN_EXAMPLE(LobbyPage, Relics) { return {Relic}; }
// Alters the record before the page is drawn: RefreshDifficulty then shows the hard background and
// the hard tip.
SCREEN_EXAMPLE(LobbyPage, Hard) {
    OutGameClient::Role().currentWaveGroup = static_cast<int>(EWaveGroup::Hard);
    OutGameClient::Role().customData["has_changed_difficult"] = "true";
    return {};
}
// Level 1 makes IsBeginner true, so unless a tutorial runs, the entries, the shop and the relics
// are hidden and the dots muted.
SCREEN_EXAMPLE(LobbyPage, Beginner) {
    OutGameClient::Role().lv = 1;
    OutGameClient::Role().exp = 0;
    return {};
}
