#include "Client/Scenes.h"

#include "Data/Tables/Progress.h"
#include "Engine/Device.h"
#include "Engine/Random.h"
#include "Framework/Constants.h"
#include "Framework/RoutineHelper.h"
#include "Framework/SoundController.h"
#include "Framework/TryHelper.h"
#include "Framework/Ui/Blocker.h"
#include "Framework/Ui/Loading.h"
#include "OutGame/BattleEntry.h"
#include "OutGame/Controller/InGame.h"
#include "OutGame/GameErrorHandler.h"
#include "OutGame/LobbyPopupScheduler.h"
#include "OutGame/LoginController.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/PlatformController.h"
#include "OutGame/StoreServices.h"
#include "Protocol/Commands.h"
#include "Rpc/Sender.h"

REGISTER_COMPONENT(SplashScene);
REGISTER_COMPONENT(IntroScene);
REGISTER_COMPONENT(LoadingScene);
REGISTER_COMPONENT(LobbyScene);

using Controller::InGame;

Task<> SplashScene::OnEnterAsync(Token) {
    co_await Delay(RealMs(1500));  // its layout's animation
    GameSceneManager::ChangeScene(GameSceneType::IntroScene);
}

// ---- intro ---------------------------------------------------------------------------------------------------------------

Task<> IntroScene::OnEnterAsync(Token) {
    introPage = CanvasRoot::Instance()->Get<IntroPage>();
    introPage->Show();
    ClientBootstrap::OnProgress() = [this](EBootstrapProgress progress) { OnProgress(progress); };
    co_await TryHelper::TryDo(30, 1, PlatformController::Initialize);  // without it the switches are all closed
    co_await SoundController::LoadClips({"Sound/Intro"});
}

Task<> IntroScene::OnTransitionAsync(Token) {
    Loading::ForceHide();
    if (co_await ClientBootstrap::Run()) co_return;  // the gate that has closed leads to the lobby
    const std::string& flag = InGame::IsReconnectFlag();
    if (flag.empty()) GameErrorHandler::ShowServerNetworkErrorAndIntro();
    else if (flag == Constants::app_forceUpdate) GameErrorHandler::ShowForceUpdate();
}

void IntroScene::OnProgress(EBootstrapProgress progress) {
    Log::Info("Intro OnProgress:  {}", EnumName(progress));
    switch (progress) {
        case EBootstrapProgress::AppDataSetting: return introPage->SetGaugeAmount(Service<Random>().Range(0.15f, 0.25f), 0.5f);
        case EBootstrapProgress::LoadTableData: return introPage->SetGaugeAmount(0.7f, 1);
        case EBootstrapProgress::SignIn: return introPage->SetGaugeAmount(0.99f, 1);
        case EBootstrapProgress::LoadServerData:
            introPage->SetGaugeAmount(1, 1);
            return introPage->AnimStart();
        default: return;
    }
}

Task<> IntroScene::OnExitAsync(Token) {
    co_await NextFrame();
    SoundController::Release();
}

// ---- lobby ---------------------------------------------------------------------------------------------------------------

Task<> LobbyScene::OnEnterAsync(Token) {
    co_await Blocker::Block(SoundController::LoadClips({"Sound/Common", "Sound/Lobby"}), false);
}

Task<> LobbyScene::OnTransitionAsync(Token) {
    SoundController::PlayBGM("bgm_tumblew_outgame");
    auto& battle = Service<BattleEntry>();
    if (battle.isTutorialDue()) co_return co_await battle.startTutorial();
    co_await Loading::HideIntro();
    Loading::ForceHide();
    Loading::Reset();
    co_await LobbyPopupScheduler::Instance().RunQueue();
    co_await TryReview();
}

Task<> LobbyScene::TryReview() {
    GDRole& role = OutGameClient::Role();
    if (role.config.isReview || role.lv < Table::ReviewConfig::Get().ReviewUserLevel || !co_await AppReviewController::LaunchReviewFlow()) co_return;
    role.config.isReview = true;
    co_await Send(Role_SaveConfig{role.config});
}

Task<> LobbyScene::OnExitAsync(Token) {
    RoutineHelper::AllStop();
    LobbyPopupScheduler::Release();
    SoundController::Release();
    co_return;
}

void LobbyScene::OnAppPause(bool paused) {
    LoginController::RemoveListeners();
    if (!paused && !Service<Device>().Reachable()) GameErrorHandler::ShowServerNetworkErrorAndIntro();
}

void LobbyScene::OnAppFocus(bool focused) {
    if (focused) LoginController::AddListeners();
}
