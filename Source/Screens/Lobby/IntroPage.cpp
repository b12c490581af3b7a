#include "Screens/Lobby/IntroPage.h"

#include "Framework/Constants.h"
#include "Framework/GameSceneManager.h"
#include "Framework/Ui/Loading.h"
#include "OutGame/BattleEntry.h"
#include "Protocol/Commands.h"
#include "Rpc/Sender.h"
#include "Screens/Common/CacheHelper.h"
#include "Screens/Lobby/LoadingPageIntro.h"
#include "Session/InGame.h"

REGISTER_SCREEN(IntroPage);

using Controller::InGame;

// Renders the loading pages' textures ahead, a few per frame, so that the pages appear without a hitch.
static Task<> PrepareLoadingPages() {
    co_await PaintPictures("UI/Pages/LoadingPageIntro");
    co_await PaintPictures("UI/Pages/LoadingPage");
    // Keeps the textures cached across scenes.
    if (PersistantCanvas::IsValid()) PersistantCanvas::Pages().Get<LoadingPage>();
}

void IntroPage::OnShow() {
    showing.Start(PrepareLoadingPages());
    showing.Start([this]() -> Task<> {
        co_await Delay(GameSeconds(countdownTime));
        cacheBtn.Show();
    });
}

void IntroPage::SetGaugeAmount(float newAmount, float duration) {
    gaugeView.SetGage(newAmount, RealSeconds(duration), Ease::InOutCubic, true);
    waitText.Rebind();
}

void IntroPage::OnUpdate() {
    constexpr float stops[] = {0.12f, 0.65f, 0.95f, 1};
    for (size_t i = 0; i < std::min(steps.size(), std::size(stops)); ++i) {
        if (Node* lit = steps[i].Find("lit")) lit->SetActive(gaugeView.Amount() >= stops[i]);
    }
}

// Takes a new player into a friend's room or into the tutorial. Both change the scene, so this must outlive the page.
static Task<> EnterFirstBattle(Ref<LoadingPageIntro> gate, Token intro) {
    if (co_await gate->JoinRoom()) {
        auto reply = co_await Send(Role_SkipTutorial{});
        if (!reply.Ok()) Log::Info("SkipTutorial Error: {} {}", reply.code, reply.error);
        InGame::skipTutorialOnInvite() = true;
        co_return;
    }
    if (intro.Ended()) co_return;  // An error has restarted the intro during the join.
    InGame::IsReconnectFlag() = Constants::ingame_totorial;
    gate->EnterTutorial();
    co_await Service<BattleEntry>().startTutorial();
}

Task<> IntroPage::HandOver() {
    co_await Until([this] { return gaugeView.Amount() >= 1; });
    co_await PlayAnimationAsync("DefaultShow");
    Ref<LoadingPageIntro> gate = Loading::Show<LoadingPageIntro>();
    if (!gate) {
        GameSceneManager::ChangeScene(GameSceneType::LobbyScene);
        co_return;
    }
    co_await Until([&] { return gate->IsRunning(); });
    if (!Service<BattleEntry>().isTutorialDue()) co_return gate->Enter();
    EnterFirstBattle(gate, showing.Token()).Detach();
}

void IntroPage::OnClearCache() { CacheHelper::ClearGameCache(); }
