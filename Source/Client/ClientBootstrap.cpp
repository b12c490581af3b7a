/*
 * Takes the client from a bare start to the lobby or a rejoined battle. Run handles the forced
 * update, then awaits RunSteps and turns its outcome, or an exception, into the answer for whoever
 * waits on the launch. RunSteps depends on its order: settings and texts come before the login,
 * the other tables after it, and the battle check comes last. Progress goes through the shared
 * State, where the intro scene hooks in its callback.
 */
#include "Client/ClientBootstrap.h"

#include "Battle/Skills/Skill.h"
#include "Data/ResetCalculator.h"
#include "Data/TableInfo.h"
#include "Data/Tables/Items.h"
#include "Engine/Device.h"
#include "Framework/Constants.h"
#include "Framework/ResourceAsset.h"
#include "Framework/TimeHelper.h"
#include "Framework/TryHelper.h"
#include "Framework/Ui/SystemPopup.h"
#include "OutGame/AccountLogin.h"
#include "OutGame/AppDataController.h"
#include "OutGame/BattleEntry.h"
#include "OutGame/Controller/Mail.h"
#include "OutGame/EventLogger.h"
#include "OutGame/GameErrorHandler.h"
#include "OutGame/LobbyPopupScheduler.h"
#include "OutGame/LoginController.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/PlatformController.h"
#include "OutGame/ServerNotifyCenter.h"
#include "OutGame/StoreServices.h"
#include "Screens/Tutorial/TutorialRunner.h"
#include "Session/InGame.h"

using Controller::InGame;

constexpr int LoginTries = 10;  // One second apart.

// Stores the step before calling the listener, so a listener that reads CurrentProgress sees the
// new one.
void ClientBootstrap::SendProgress(EBootstrapProgress progress) {
    Now().CurrentProgress = progress;
    if (Now().OnProgress) Now().OnProgress(progress);
}

Task<ClientBootstrap::Outcome> ClientBootstrap::Run() {
    InGame::IsReconnectFlag().clear();
    if (PlatformController::CheckSwitch("forceUpdate")) {
        InGame::IsReconnectFlag() = Constants::app_forceUpdate;
        co_return Outcome::NeedsUpdate;
    }
    // From here on every path must reach Set or Cancel below, or code waiting for the answer would
    // hang. The forced update returns before the wait begins.
    Completion<bool> isInBattle = InGame::BeginLaunch();
    auto outcome = Outcome::Failed;
    try {
        outcome = co_await RunSteps();
    } catch (const std::exception& error) {
        Log::Error("start-up failed: {}", error.what());
    }
    // Only these two outcomes tell whether a battle is running; the others have no answer to give,
    // so they cancel.
    if (outcome == Outcome::Ready || outcome == Outcome::InBattle)
        isInBattle.Set(outcome == Outcome::InBattle);
    else
        isInBattle.Cancel();
    co_return outcome;
}

Task<ClientBootstrap::Outcome> ClientBootstrap::RunSteps() {
    // Run catches this and reports Failed.
    if (!Service<Device>().Reachable()) throw std::runtime_error("网络中断..");
    ResetCalculator::Initialize(TimeHelper::CurrentTime);  // From the login on, this is the server's.
    OutGameClient::MakeInitialize();
    LobbyPopupScheduler::Instance().Initialize();
    ServerNotifyCenter::Initialize();

    SendProgress(EBootstrapProgress::AppDataSetting);
    if (!co_await AppDataController::LoadAppData()) co_return Outcome::Stopped;

    // This step is sent before SignIn although the enum lists it later, so the enum's values must
    // not be compared to tell which step comes first.
    SendProgress(EBootstrapProgress::LoadTableData);
    Table::Text::Items();  // The texts load first because dialogs need them.

    AccountLogin::IsRequestWithdwal() = false;
    SendProgress(EBootstrapProgress::SignIn);
    if (!co_await TryHelper::TryDo(LoginTries, 1, LoginController::Login)) {
        if (GameErrorHandler::IsAsking()) co_return Outcome::Stopped;  // The last attempt showed the reason.
        co_await SystemPopup::OkWait("popup_system_title", "popup_system_unreachable", true);
        co_return Outcome::Failed;
    }

    LoadTables();
    EventLogger::LoginStep("Config");
    PersistantCanvas::SetConfigVersionText(Table::ConfigVer::Get().Version);
    co_await TutorialRunner::SaveMissed();
    if (!Service<BattleEntry>().isTutorialDue()) co_await preloadRes();

    // No later step is sent in this run. IntroScene::OnClickLogin takes this value to mean that
    // the player is logged in.
    SendProgress(EBootstrapProgress::LoadServerData);  // The intro's gate starts closing while the rest loads.
    EventLogger::LoginStep("Load.MapRes");
    co_await Controller::Mail::LoadMail();
    EventLogger::LoginStep("Load.Mail");
    IAPController::Initialize().Detach();
    // Set before the battle check, so it stays true even if Reconnect throws and Run returns
    // Failed.
    Now().IsAlreadyBootstrap = true;
    EventLogger::LoginStep("Complete");
    co_return co_await InGame::Reconnect() ? Outcome::InBattle : Outcome::Ready;
}

void ClientBootstrap::LoadTables() {
    AppDataController::GetCryptoKey();  // Our tables are not encrypted, but a package without its key is corrupt.
    TableSheetHelper::LoadTable();
    SkillController::Initialize();
    TutorialRunner::InitializeTutorial();
}

Task<> ClientBootstrap::preloadRes(int waveGroup) {
    if (waveGroup == 0) waveGroup = OutGameClient::Role().currentWaveGroup;
    // The player's own group may be 0 too; it then loads ClearRewardMap_1.
    std::string road = fmt::format("GameMode/ClearRewardMap_{}", std::max(waveGroup, 1));
    if (Service<Assets>().Has<Layout>(road)) co_await ResourceAsset::LoadAssetAsync<Layout>(road, true);
}
