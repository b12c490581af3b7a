#include "Client/Scenes.h"

#include "Battle/Rules/TutorialController.h"
#include "Data/RewardRoll.h"
#include "Data/Tables/All.h"
#include "Engine/Assets/Assets.h"
#include "Engine/Device.h"
#include "Engine/Draw/Screen.h"
#include "Engine/Random.h"
#include "Engine/Scene/Layout.h"
#include "Engine/Ui/Image.h"
#include "Framework/DataHelper.h"
#include "Framework/RoutineHelper.h"
#include "Framework/SoundController.h"
#include "Framework/TryHelper.h"
#include "Framework/Ui/Blocker.h"
#include "Framework/Ui/Loading.h"
#include "Framework/Ui/SystemPopup.h"
#include "OutGame/BattleEntry.h"
#include "OutGame/BattleResults.h"
#include "OutGame/ChatRoomCtr.h"
#include "OutGame/Controller/Shop.h"
#include "OutGame/Controller/User.h"
#include "OutGame/EventLogger.h"
#include "OutGame/GDRoleHelper.h"
#include "OutGame/GameErrorHandler.h"
#include "OutGame/LobbyHooks.h"
#include "OutGame/LobbyPopupScheduler.h"
#include "OutGame/LoginController.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/PlatformController.h"
#include "OutGame/RewardController.h"
#include "OutGame/RewardParams.h"
#include "OutGame/ServerNotifyCenter.h"
#include "OutGame/StoreServices.h"
#include "Screens/Battle/GameResultPopup.h"
#include "Screens/Common/ScreenOf.h"
#include "Screens/Lobby/CamController.h"
#include "Screens/Lobby/LobbyPage.h"
#include "Screens/Lobby/MatchingPopups.h"
#include "Screens/Tutorial/TutorialBlocker.h"
#include "Screens/Tutorial/TutorialRunner.h"
#include "Session/InGame.h"
#include "Session/SessionLauncher.h"

REGISTER_COMPONENT(SplashScene);
REGISTER_COMPONENT(IntroScene);
REGISTER_COMPONENT(LoadingScene);
REGISTER_COMPONENT(LobbyScene);

Task<> SplashScene::OnEnterAsync(Token) {
    co_await Delay(RealMs(1500));  // The length of the layout's animation.
    GameSceneManager::ChangeScene(GameSceneType::IntroScene);
}

// ---- intro ----------------------------------------------------------------------------------------------------------

// The persistent canvas keeps these open above the lobby, but they need a player.
static void CloseResultAndRoom() {
    if (!PersistantCanvas::IsValid()) return;
    for (auto* result : PersistantCanvas::Instance()->node.GetAllBelow<GameResultPopup>()) result->Hide();
    ScreenOf<MatchingParam>(OnCanvas::Persistent).Hide();
}

Task<> IntroScene::OnEnterAsync(Token) {
    constexpr int PlatformTries = 30;  // One second apart. If all fail, every feature switch stays off.
    SessionLauncher::Cancel();         // Matchmaking must not continue while logged out.
    CloseResultAndRoom();
    introPage = CanvasRoot::Instance()->Get<IntroPage>();
    introPage->Show({.OnClick = [this](PlatformType type) { OnClickLogin(type).Detach(); }});
    ClientBootstrap::Now().OnProgress = [this](EBootstrapProgress progress) { OnProgress(progress); };
    co_await TryHelper::TryDo(PlatformTries, 1, PlatformController::Initialize);
    co_await SoundController::LoadClips({"Sound/Intro"});
}

Task<> IntroScene::OnTransitionAsync(Token change) {
    using enum ClientBootstrap::Outcome;
    Loading::ForceHide();
    Loading::HideReconnectLoading();  // Left over if rejoining a battle failed.
    auto outcome = co_await ClientBootstrap::Run();
    if (change.Ended()) co_return;  // A newer change has broken off this start-up, which is no error.
    if (outcome == Failed) GameErrorHandler::ShowServerNetworkErrorAndIntro();
    if (outcome == NeedsUpdate) GameErrorHandler::ShowForceUpdate();
    // Otherwise the intro page changes the scene once its gate has closed.
}

void IntroScene::OnProgress(EBootstrapProgress progress) {
    using enum EBootstrapProgress;
    Log::Info("Intro OnProgress:  {}", EnumName(progress));
    switch (progress) {
        case AppDataSetting: return introPage->SetGaugeAmount(Service<Random>().Range(0.15f, 0.25f), 0.5f);
        case LoadTableData: return introPage->SetGaugeAmount(0.7f, 1);
        case SignIn: return introPage->SetGaugeAmount(0.99f, 1);
        case LoadServerData: introPage->SetGaugeAmount(1, 1); return introPage->AnimStart();
        default: return;
    }
}

Task<> IntroScene::OnClickLogin(PlatformType type) {
    if (type == PlatformType::Guest && !co_await SystemPopup::YesNoWait("system_popup_guset_login")) co_return;
    ClientBootstrap::Now().LastSelectedPlatformType = type;
    if (ClientBootstrap::Now().CurrentProgress == EBootstrapProgress::LoadServerData) co_return;  // Already logged in.
    ClientBootstrap::SendProgress(EBootstrapProgress::SignIn);
}

Task<> IntroScene::OnExitAsync(Token) {
    co_await NextFrame();
    SoundController::Release();
}

// ---- lobby ----------------------------------------------------------------------------------------------------------

void LobbyScene::OnCreate() {
    bool covered = Loading::IsShow();  // No shade is needed over a loading page; it would flicker.
    Blocker::Block(ready.Wait(), covered).Detach();
}

static void LockCamera(bool locked) { CamController::Instance()->IsDisableScene = locked; }

// Prepares the tables' icons and the layouts of all views and pages while the player looks at the lobby, so that a tab
// or page needn't paint its sprites in the frame in which it opens. Popups show few enough to paint them on opening.
Task<> LobbyScene::PreloadScreens() {
    if (!Service<Screen>().Opened()) co_return;
    std::vector<std::string> icons;
    for (const auto& unit : Table::PlayerUnit::Items()) icons.push_back(unit.IconResoucePathChange());
    for (const auto& relic : Table::Relic::Items()) icons.push_back(relic.IconImagePath());
    for (const auto& profile : Table::Profile::Items()) icons.push_back(profile.IconPath());
    for (const auto& item : Table::Item::Items()) icons.push_back(item.HighQualityIconPath());
    for (const auto& product : Table::ShopProduct::Items()) icons.push_back(product.IconResourcePath());
    for (size_t i = 0; i < icons.size(); ++i) {
        constexpr size_t IconsPerFrame = 20;
        if (i % IconsPerFrame == 0) co_await NextFrame();
        if (Service<Assets>().Has<Picture>(icons[i])) LoadPicture(icons[i]);
    }
    for (std::string_view folder : {"UI/Views", "UI/Pages", "Models"}) {
        for (const std::string& layout : Service<Assets>().List<Layout>(folder)) co_await LoadPictures(layout);
    }
    // The tabs that the player hasn't opened yet, one per frame.
    for (MainTabIndex tab : {MainTabIndex::Shop, MainTabIndex::Unit, MainTabIndex::Relic}) {
        co_await NextFrame();
        if (LobbyPage* page = Lobby::Page()) page->tryCrete_AsyncTabView(tab);
    }
}

Task<> LobbyScene::OnEnterAsync(Token change) {
    GoodsController::Initialize();
    co_await SoundController::LoadClips({"Sound/Common", "Sound/Lobby"});
    LockCamera(true);
    bool entered = co_await Controller::User::EnterLobby();
    if (change.Ended()) co_return;
    if (!entered) co_return GameErrorHandler::ShowServerNetworkErrorAndIntro();
    ChatRoomCtr::Instance().SetLobbyHooks();
    TutorialController::SetTutorialObject(node.Find("tutorialObj"));
    queueHold = LobbyPopupScheduler::Instance().Hold();  // OnTransitionAsync opens its own popups first.
    ServerNotifyCenter::QueueLevelUp();
    CanvasRoot::Instance()->Get<LobbyPage>().Show();
    LockCamera(false);
}

Task<> LobbyScene::OnTransitionAsync(Token change) {
    Subscription hold = std::move(queueHold);
    LockCamera(true);
    SoundController::PlayBGM("bgm_tumblew_outgame");
    Lobby::Refresh();
    ready.Set();
    co_await TutorialRunner::SaveMissed();
    auto& battle = Service<BattleEntry>();
    if (battle.isTutorialDue()) {
        co_await LoginController::WaitForServer();  // Offline the battle would fail, and lead back here.
        if (change.Ended()) co_return;
        co_return co_await battle.startTutorial();
    }

    // Whatever needs the player's answer comes before a tutorial, whose lock would cover it.
    HideUntaughtEntries();
    Task<> uncovered = Uncover(change);
    co_await ShowTutorialRewards();
    BattleResults::Seen();
    if (auto missed = std::exchange(Service<DataHelper>().MissedRewards, {}); !missed.empty()) {
        co_await RewardController::ShowRewardSingle(Rewards::GroupBy(missed));
    }
    co_await Controller::User::CheckNickName();
    hold.End();
    co_await RunQueueBeforeTutorial();
    if (change.Ended()) co_return;  // A quick player has started a battle between two popups.
    Service<LobbyHooks>().tryStartTutorial();
    co_await uncovered;

    co_await LobbyPopupScheduler::Instance().RunQueue();
    TryReview().Detach();
    Service<LobbyHooks>().moveLobbyPlayer();
    Controller::Shop::PendingPurchase().Detach();
}

Task<> LobbyScene::Uncover(Token change) {
    co_await Loading::HideIntro();
    if (change.Ended()) co_return;  // The pages now cover a newer change.
    Loading::ForceHide();
    Loading::Reset();
    PreloadScreens().Detach();
    LockCamera(false);
}

void LobbyScene::HideUntaughtEntries() {
    if (GDRoleHelper::HasMythHelperNextGame()) {
        EventLogger::TutorialLog("tutorial_1b_lobby");
        Controller::InGame::skipAchiveNotice() = false;
    }
    if (Service<LobbyHooks>().isTutorialDue() && Lobby::Page()) Lobby::Page()->LockForTutorial();
}

// Lets the player collect the last battle's rewards first. The level-up popup is left to the tutorial that explains it.
Task<> LobbyScene::RunQueueBeforeTutorial() {
    Ref<PopupQueue> queue = LobbyPopupScheduler::Instance();
    if (!Service<LobbyHooks>().isTutorialDue() || (queue->QueueLength() == 0 && !queue->IsShow())) co_return;
    Service<DataHelper>().IsTutorial = true;
    Subscription waiting([] { Service<DataHelper>().IsTutorial = false; });
    Task<> gate = TutorialBlocker::WrapByCompletionSource();
    queue->RunQueue().Detach();
    // Only the reward popup opens the gate, and the queue may hold none.
    co_await Until([=] { return gate.Finished() || !queue || !queue->IsShow() || ScreenOf<LevelUpParam>().IsShow(); });
    TutorialBlocker::StopBlocking();
}

Task<> LobbyScene::ShowTutorialRewards() {
    auto& rewards = Service<DataHelper>().TutorialRewards;
    if (rewards.empty() || !GDRoleHelper::IsTutorialPlanB()) co_return;
    co_await RewardController::ShowRewardSingle(rewards);
    rewards.clear();
}

Task<> LobbyScene::TryReview() {
    const GDRole& role = OutGameClient::Role();
    if (role.config.isReview || role.lv < Table::ReviewConfig::Get().ReviewUserLevel) co_return;
    if (!co_await AppReviewController::LaunchReviewFlow()) co_return;
    Controller::User::TrySaveConfig([](GDConfig& config) { return !std::exchange(config.isReview, true); });
}

Task<> LobbyScene::OnExitAsync(Token) {
    if (inBackground) LoginController::AddListeners();  // The next scene won't receive the resume event.
    RoutineHelper::AllStop();
    LobbyPopupScheduler::Release();
    GoodsController::Release();
    SoundController::Release();
    co_return;
}

// Only pause events are used: a window may get the focus before or after it is restored, or not at all.
void LobbyScene::OnAppPause(bool paused) {
    Log::Info("OnApplicationPause : {}", paused);
    inBackground = paused;
    if (paused) return LoginController::RemoveListeners();
    LoginController::AddListeners();
    if (!Service<Device>().Reachable()) GameErrorHandler::ShowServerNetworkErrorAndIntro();
}
