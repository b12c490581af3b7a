/*
 * Runs the scene around one battle, from loading its assets to shutting its session down. Entering
 * preloads everything, then starts or replaces the game session, and finally lifts the loading
 * screen in a separate task. The scene can be left during any wait, so the code asks the change
 * token again before it touches shared pages or sessions.
 */
#include "Session/GameScene.h"

#include "Battle/ClientSession.h"
#include "Battle/Field/Query.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/Notices.h"
#include "Battle/Rules/TutorialController.h"
#include "Battle/Units/UnitModel.h"
#include "Data/Tables/Waves.h"
#include "Engine/Device.h"
#include "Framework/AddressListContainer.h"
#include "Framework/GameLog.h"
#include "Framework/ResourceAsset.h"
#include "Framework/RoutineHelper.h"
#include "Framework/Signals.h"
#include "Framework/SoundController.h"
#include "Framework/Ui/Loading.h"
#include "Framework/VisiblePoolMgr.h"
#include "OutGame/GameErrorHandler.h"
#include "Session/GameSession.h"
#include "Session/InGame.h"

template <class T>
static Task<> Load(std::string address) {  // A failure is logged and the battle starts anyway.
    if (!co_await ResourceAsset::LoadAssetAsync<T>(address)) Log::Error("preload {} : false", address);
}

// Gathers all loads first and waits for them together. A tutorial replaces the usual sounds with
// its own and also needs its unit layouts.
static Task<> Preload() {
    bool tutorial = ClientSession::IsTutorial();
    std::vector<std::string> sounds{"Sound/Common", "Sound/InGame"};
    if (tutorial) sounds = {"Sound/Tutorial"};
    std::vector<Task<>> all{SoundController::LoadClips(sounds), Screens().Load()};
    if (const auto* group = Table::WaveGroup::Get(ClientSession::WaveGroup())) {
        all.push_back(Load<Layout>("GameMode/" + group->MapResourceName));
    }
    for (const std::string& name : AddressListContainer::Materials()) {
        all.push_back(Load<Material>("Materials/" + name));
    }
    for (const std::string& effect : AddressListContainer::Effects()) all.push_back(Load<Layout>(effect));
    if (tutorial) {
        for (const std::string& unit : AddressListContainer::TutorialUnitTemplates()) {
            all.push_back(Load<Layout>(UnitModel::LayoutOf(unit)));
        }
    }
    return WhenAll(std::move(all));
}

Task<> GameScene::OnEnterAsync(Token change) {
    EventManager::emit(GlobalSignal::Event_GameSceneEnter);
    const bool isRejoin = ClientSession::IsReconnecting();
    const bool isCovered = isRejoin || !Controller::InGame::IsReconnectFlag().empty();  // The page clears the flag.
    if (isRejoin) Loading::Hide();
    ScreenFlags flags = Service<Device>().Screen();
    flags.keepAwake = true;
    Service<Device>().SetScreen(flags);

    {
        LogTimer::Time("GameScene Start res");
        Subscription over([] { LogTimer::TimeEnd("GameScene Start res"); });  // Even if the scene is left meanwhile.
        co_await Preload();
    }
    if (change.Ended()) co_return;  // Whoever left this battle has also ended its session.
    VisiblePoolMgr::ClearAllObject();
    TutorialController::SetTutorialObject(node.FindBelow("tutorialObj"));
    // Also tells OnExitAsync that this scene got as far as a session; if it was left during the
    // preload, there is nothing to shut down.
    session = GameSession::Current();
    co_await (ClientSession::IsRunning() ? GameSession::RunGame() : GameSession::ReplaceSession());
    // Detached, so that entering the scene does not wait for the curtain.
    if (isCovered || Loading::IsCurtainShow()) Uncover(change).Detach();
}

// Keeps the cover for one second of game time, or 1 ms in a tutorial. Game time stands still at
// time scale 0, so without the second condition a match that ended early would stay covered
// forever.
Task<> GameScene::Uncover(Token change) {
    GameSeconds from = Loop().GameTime(), wait = GameMs(ClientSession::IsTutorial() ? 1 : 1000);
    co_await NextFrame();
    // The match may have ended.
    co_await Until([=] { return Loop().GameTime() - from >= wait || Loop().TimeScale() == 0; });
    if (!change.Ended()) co_await Loading::HideIntro();
    if (change.Ended()) co_return;  // The pages now cover a newer change.
    Loading::Hide();
    Loading::Reset();
}

Task<> GameScene::OnExitAsync(Token) {
    InGameController::AbandonFinish();
    SoundController::Release();
    InGameAnimation::Release();
    RoutineHelper::AllStop();
    if (session) co_await GameSession::TryShutdown();  // A newer session may have started.
    // The time scale belongs to the whole loop and would otherwise carry over to the next scene.
    Loop().SetTimeScale(1);
    EventManager::emit(GlobalSignal::Event_GameSceneExit);
}

void GameScene::OnAppFocus(bool focused) {
    // Only gaining the focus is passed on, and only while there is a match.
    if (auto* match = InGameController::Instance(); focused && match) match->OnAppFocus();
}

REGISTER_COMPONENT(GameScene);
