/*
 * Turns failures of login, connection and battles into dialogs, each with a follow-up step. The
 * public methods choose the texts and the step, usually Intro or Quit, and hand them to Report(),
 * which drops duplicates and starts a detached task. These tasks share one queue and take turns by
 * waiting until their own error is at its front. Battle errors first shut the battle down where
 * needed, and during a loading screen BackToIntro() skips the dialog. Login code polls IsAsking()
 * so as not to run on behind a dialog.
 */
#include "OutGame/GameErrorHandler.h"

#include "Framework/GameSceneManager.h"
#include "Framework/LocalizationManager.h"
#include "Framework/Settings.h"
#include "Framework/Ui/Blocker.h"
#include "Framework/Ui/Loading.h"
#include "Framework/Ui/SystemPopup.h"
#include "OutGame/AccountLogin.h"
#include "OutGame/AppDataController.h"
#include "OutGame/BattleEntry.h"
#include "OutGame/LobbyPopupScheduler.h"
#include "OutGame/LoginController.h"
#include "OutGame/PlatformController.h"
#include "Platform/Platform.h"

namespace {

// Both texts together identify an error: the duplicate check, the wait for a turn and the removal
// from the queue all compare them.
struct Error {
    std::string title, message;
    bool operator==(const Error&) const = default;
};

struct Errors {
    std::vector<Error> pending;  // The first one is on the screen.
    bool isLeaving = false;      // An error in a battle has been answered, and the title page is about to open.
};

std::vector<Error>& Pending() { return Service<Errors>().pending; }

Task<> Intro() {
    GameSceneManager::ClearLoadScene();  // The error may have come from the intro itself.
    GameSceneManager::ChangeScene(GameSceneType::IntroScene);
    co_return;
}

// A task only so that it can serve as the next step of Report().
Task<> Quit() {
    Loop().Quit();
    co_return;
}

Task<> ShowInTurn(Error error) {
    // Queued before the first wait, so that IsAsking() and the duplicate check see errors that are
    // still waiting their turn.
    Pending().push_back(error);
    // Runs when this task ends, however it ends; an entry left behind would block all later
    // dialogs.
    Subscription dequeue([&] { std::erase(Pending(), error); });
    // The queue can't be empty here, because it holds this error until the task ends. An error may
    // also come before the canvas exists.
    co_await Until([&] { return Pending().front() == error && PersistantCanvas::IsValid(); });
    co_await SystemPopup::OkWait(error.title, error.message, true);
}

Task<> ShowThen(Error error, std::function<Task<>()> next) {
    co_await ShowInTurn(std::move(error));
    // Login reports how long it has waited since this moment. Without the restart, a dialog left
    // open for 30 seconds would add 30000 ms.
    LoginController::RestartWait();
    co_await next();
}

void BackToIntro() {  // A dialog is pointless during a scene change.
    if (Loading::IsShow())
        Intro().Detach();
    else
        GameErrorHandler::ShowServerNetworkErrorAndIntro();
}

}  // namespace

// The error leaves the queue as soon as its dialog is answered, so isLeaving covers the delay
// before the intro.
bool GameErrorHandler::IsAsking() { return !Pending().empty() || Service<Errors>().isLeaving; }

void GameErrorHandler::Report(std::string title, std::string message, std::function<Task<>()> next) {
    Loading::HideReconnectLoading();  // It would cover the dialog, and nothing else hides it.
    Error error{std::move(title), std::move(message)};
    // The comparison ignores the next step: if the same texts are already queued, the new report
    // is dropped with its step, and the first one's step runs.
    if (!std::ranges::count(Pending(), error)) ShowThen(std::move(error), std::move(next)).Detach();
}

void GameErrorHandler::ShowErrorAndQuit(std::string description) {
    ShowErrorAndQuit("popup_system_title", std::move(description));
}

void GameErrorHandler::ShowErrorAndQuit(std::string title, std::string description) {
    Report(std::move(title), std::move(description), Quit);
}

void GameErrorHandler::ShowErrorAndIntro(std::string description) {
    // A description with this text is ignored altogether: no dialog and no return to the intro.
    if (!description.contains("Login failed")) Report("popup_system_title", std::move(description), Intro);
}

void GameErrorHandler::ShowServerNetworkErrorAndIntro() {
    Report("popup_system_network_error_title", "popup_system_network_server_error_intro", Intro);
}

void GameErrorHandler::ShowServerNetworkErrorRestart() {
    Report("popup_system_network_error_title", "popup_system_network_error", Intro);
}

void GameErrorHandler::ShowMainternenceNoticeQuit() { ShowErrorAndQuit(AppDataController::NoticeSetting().Messages); }

bool GameErrorHandler::OnAppSettingError(int errorCode) {
    // Any value between these two flags counts as known, so a new flag must lie inside the range
    // to get the dialog.
    bool known = errorCode >= static_cast<int>(AppSetting::Flags::Version_ToLower) &&
                 errorCode <= static_cast<int>(AppSetting::Flags::NotSupported);
    if (known) ShowServerNetworkErrorAndIntro();
    return known;
}

void GameErrorHandler::ShowForceUpdate() {
    Report("force_update_title", "force_update_content", []() -> Task<> {
        Platform::OpenWebview({.url = Settings<PublisherSettings>().download});
        // Works only because the answered dialog has already left the queue; otherwise Report()
        // would drop this one as a duplicate.
        ShowForceUpdate();  // The game can't continue without the update.
        co_return;
    });
}

// ---- battles --------------------------------------------------------------------------------------------------------

void GameErrorHandler::ShowInGameNetworkError() {
    Report("popup_system_network_error_title", "popup_system_network_server_error_intro", []() -> Task<> {
        Service<Errors>().isLeaving = true;
        // Resets the flag after the scene change or if the task ends early. A flag left set would
        // make every later login wait forever.
        Subscription left([] { Service<Errors>().isLeaving = false; });
        Loading::Show<LoadingPage>();
        co_await Delay(RealMs(5000));  // Game time is paused after a match.
        co_await Intro();
    });
}

static Task<> EndBattleAndReport() {
    auto& battle = Service<BattleEntry>();
    // The shutdown must finish first, so that the dialog or the intro doesn't open over a running
    // battle.
    if (battle.isRunning()) co_await battle.tryShutdown();
    BackToIntro();
}

void GameErrorHandler::ShowInGameNetworkErrorAndIntro() { EndBattleAndReport().Detach(); }

Task<> GameErrorHandler::OnErrorAsync(int errorCode) {
    constexpr int noData = 0, noRoom = 1, noMate = 1000, noPlayer = 1001, canceled = 1002, unknown = 10000;
    co_await Service<BattleEntry>().tryShutdown();
    // Code 1001, for example, leads to the lobby, 10000 to the intro without a dialog, and an
    // unlisted code such as 1003 to the network error path.
    switch (errorCode) {
        case noData:
        case noRoom:
        case noMate:
        case noPlayer:
        case canceled:
            GameSceneManager::ChangeScene(GameSceneType::LobbyScene);
            // Queued rather than awaited, so this task can end while the notice waits for its turn
            // among the lobby's popups.
            LobbyPopupScheduler::Instance().AddQueue(
                []() -> Task<> { co_await SystemPopup::OkWait("system_popup_matching_canceled"); },
                PopupPriority::Error);
            break;
        case unknown: co_await Intro(); break;
        default: ShowInGameNetworkErrorAndIntro();
    }
}

// ---- the studio's account service -----------------------------------------------------------------------------------

void GameErrorHandler::OnLoginError(KalduneErrorCode code) {
    // Translated here, because the default case builds it into a longer text: code 7 would add
    // "<br>[7]" to it.
    std::string failed = LocalizationManager::GetText("popup_system_login_failed");
    switch (code) {
        case KalduneErrorCode::FailedConnect: return ShowServerNetworkErrorRestart();
        case KalduneErrorCode::FailedAuthenticateUserLogin: return ShowErrorAndIntro(failed);
        case KalduneErrorCode::MaintenanceError: return ShowErrorAndQuit("popup_system_server_mainternence");
        default: return ShowErrorAndIntro(fmt::format("{}<br>[{}]", failed, static_cast<int>(code)));
    }
}

void GameErrorHandler::OnSessionExpired() { ShowErrorAndIntro("alert_network_session_expired"); }

void GameErrorHandler::OnReconnect(KalduneErrorCode code) {
    // Undoes the block from OnDisconnect(), whether or not the reconnect succeeded. A failure
    // during a battle opens nothing from here.
    Blocker::UnBlock();
    if (code != KalduneErrorCode::Success && !Service<BattleEntry>().isRunning()) BackToIntro();
}

Task<bool> GameErrorHandler::OnDisconnect(KalduneWebSocketCloseDescription description, bool isReconnect) {
    using enum KalduneWebSocketCloseDescription;
    if (isReconnect) Blocker::Block(false);  // until OnReconnect
    if (isReconnect || Loop().Quitting()) co_return false;
    // The connection can drop before there is a canvas to show a dialog on.
    co_await Until(CanvasRoot::IsValid);
    Blocker::ForceHide();
    switch (description) {
        case NetworkError:
        case NoPingPong:
        case SocketDisposed:
            if (!Service<BattleEntry>().isRunning()) BackToIntro();
            break;
        case ServerMaintenance: ShowErrorAndQuit("popup_system_server_mainternence"); break;
        case DuplicateLogin: ShowErrorAndQuit("popup_system_login_duplicated"); break;
        case Kickout:
            // Reads and clears the flag in one step: a kickout after the player's own request
            // passes without a dialog, and the next one shows it again.
            if (!std::exchange(AccountLogin::IsRequestWithdwal(), false)) {
                ShowErrorAndQuit("popup_system_network_server_error");
            }
            break;
        case ClientDisconnect: break;
    }
    // Also true where no dialog was opened, as after ClientDisconnect or during a battle.
    co_return true;
}
