#include "OutGame/GameErrorHandler.h"

#include "Framework/GameSceneManager.h"
#include "Framework/Settings.h"
#include "Framework/Ui/Loading.h"
#include "Framework/Ui/SystemPopup.h"
#include "OutGame/BattleEntry.h"
#include "OutGame/LobbyPopupScheduler.h"
#include "OutGame/PlatformController.h"
#include "Platform/Platform.h"

namespace {

struct Dialog { bool open = false; };

Task<> Intro() {
    GameSceneManager::ClearLoadScene();  // it may be the scene that the error came from
    GameSceneManager::ChangeScene(GameSceneType::IntroScene);
    co_return;
}

Task<> Quit() {
    Loop().Quit();
    co_return;
}

Task<> Show(std::string title, std::string message, std::function<Task<>()> lead) {
    auto& dialog = Service<Dialog>();
    if (dialog.open) co_return;
    dialog.open = true;
    std::shared_ptr<void> over(nullptr, [&](void*) { dialog.open = false; });
    co_await Until([] { return PersistantCanvas::IsValid(); });
    co_await SystemPopup::OkWait(title, message, true);
    over = nullptr;
    co_await lead();
}

}  // namespace

bool GameErrorHandler::IsAsking() { return Service<Dialog>().open; }

void GameErrorHandler::Tell(std::string title, std::string message, std::function<Task<>()> lead) {
    Show(std::move(title), std::move(message), std::move(lead)).Detach();
}

void GameErrorHandler::ShowErrorAndQuit(std::string title, std::string description) { Tell(std::move(title), std::move(description), Quit); }

void GameErrorHandler::ShowErrorAndIntro(std::string description) {
    if (!description.contains("Login failed")) Tell("popup_system_title", std::move(description), Intro);
}

void GameErrorHandler::ShowServerNetworkErrorAndIntro() {
    Tell("popup_system_network_error_title", "popup_system_network_server_error_intro", Intro);
}

void GameErrorHandler::ShowForceUpdate() {
    Tell("force_update_title", "force_update_content", []() -> Task<> {
        Platform::OpenWebview({.url = Settings<PublisherSettings>().download});
        ShowForceUpdate();  // there is nothing else to do here
        co_return;
    });
}

void GameErrorHandler::ShowInGameNetworkError() {
    Tell("popup_system_network_error_title", "popup_system_network_server_error_intro", []() -> Task<> {
        Loading::Show<LoadingPage>();
        co_await Delay(GameMs(5000));
        co_await Intro();
    });
}

static Task<> EndBattleAndTell() {
    auto& battle = Service<BattleEntry>();
    if (battle.isRunning()) co_await battle.tryShutdown();
    if (Loading::IsShow()) co_await Intro();
    else GameErrorHandler::ShowServerNetworkErrorAndIntro();
}

void GameErrorHandler::ShowInGameNetworkErrorAndIntro() { EndBattleAndTell().Detach(); }

Task<> GameErrorHandler::OnErrorAsync(int errorCode) {
    constexpr int noData = 0, noRoom = 1, noMate = 1000, noPlayer = 1001, canceled = 1002, unknown = 10000;
    co_await Service<BattleEntry>().tryShutdown();
    switch (errorCode) {
        case noData: case noRoom: case noMate: case noPlayer: case canceled:
            GameSceneManager::ChangeScene(GameSceneType::LobbyScene);
            LobbyPopupScheduler::Instance().AddQueue([]() -> Task<> { co_await SystemPopup::OkWait("system_popup_matching_canceled"); }, PopupPriority::Error);
            break;
        case unknown: co_await Intro(); break;
        default: ShowInGameNetworkErrorAndIntro();
    }
}
