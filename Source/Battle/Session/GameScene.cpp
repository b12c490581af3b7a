/*
 * Takes the player into a battle and out again. Entering loads the assets, remembers the current
 * session and runs the game; leaving releases sounds and animations, stops routines and shuts that
 * session down before the exit event is sent.
 */
#include "Battle/Session/GameScene.h"

#include "Battle/Field/Query.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/Notices.h"
#include "Battle/Session/ClientSession.h"
#include "Battle/Session/GameSession.h"
#include "Data/Tables/Waves.h"
#include "Engine/Device.h"
#include "Framework/AddressListContainer.h"
#include "Framework/Constants.h"
#include "Framework/ResourceAsset.h"
#include "Framework/RoutineHelper.h"
#include "Framework/Signals.h"
#include "Framework/SoundController.h"
#include "Framework/Ui/Loading.h"
#include "Framework/VisiblePoolMgr.h"
#include "OutGame/Controller/InGame.h"
#include "OutGame/GameErrorHandler.h"

// Gathers all loads first and waits for them together. A tutorial swaps the common and battle
// sounds for its own and also loads its units' bodies.
static Task<> Preload() {
    bool lesson = ClientSession::IsTutorial();
    std::vector<Task<>> all{SoundController::LoadClips(lesson ? std::vector<std::string>{"Sound/Tutorial"} : std::vector<std::string>{"Sound/Common", "Sound/InGame"}),
                            Screens().Load()};
    // The asset type can't be deduced from the address, so callers name it through operator().
    auto load = [&]<class T>(std::string address) { all.push_back(Start([address]() -> Task<> { co_await ResourceAsset::LoadAssetAsync<T>(address); })); };
    if (const auto* group = Table::WaveGroup::Get(ClientSession::WaveGroup())) load.operator()<Layout>("GameMode/" + group->MapResourceName);
    for (const std::string& name : AddressListContainer::Materials()) load.operator()<Material>("Materials/" + name);
    if (lesson) for (const std::string& unit : AddressListContainer::TutorialUnitTemplates()) load.operator()<Layout>(BattleObjects::BodyOf(unit));
    return WhenAll(std::move(all));
}

Task<> GameScene::OnEnterAsync(Token) {
    EventManager::emit(GlobalSignal::Event_GameSceneEnter);
    std::string entry = Controller::InGame::IsReconnectFlag();
    if (entry == Constants::ingame_reconnect) Loading::Hide();
    ScreenFlags flags = Service<Device>().Screen();
    flags.keepAwake = true;
    Service<Device>().SetScreen(flags);

    co_await Preload();
    VisiblePoolMgr::ClearAllObject();
    session = GameSession::Current();
    // Checked after the loading, during which the session may have ended; the match is then not
    // started.
    if (!ClientSession::IsRunning()) co_return GameErrorHandler::ShowInGameNetworkError();
    co_await GameSession::RunGame();
    // Only an entry with a flag lifts the loading screen here, and without holding up the scene's
    // entry.
    if (!entry.empty()) Uncover().Detach();
}

Task<> GameScene::Uncover() {
    bool lesson = ClientSession::IsTutorial();
    if (lesson) Loading::HideIntro().Detach();
    co_await Delay(lesson ? GameMs(1) : GameMs(1000));
    Loading::Hide();
    Loading::Reset();
}

Task<> GameScene::OnExitAsync(Token) {
    SoundController::Release();
    InGameAnimation::Release();
    RoutineHelper::AllStop();
    // Waits for the shutdown, so listeners to the exit event find it finished.
    if (session) co_await GameSession::TryShutdown();  // another one may have begun
    // The time scale belongs to the loop, not the scene, and would otherwise carry over into the
    // next one.
    Loop().SetTimeScale(1);
    EventManager::emit(GlobalSignal::Event_GameSceneExit);
}

void GameScene::OnAppFocus(bool focused) {
    // Passes on only the return of focus, and only while a match exists.
    if (auto* match = InGameController::Instance(); focused && match) match->OnAppFocus();
}

REGISTER_COMPONENT(GameScene);
