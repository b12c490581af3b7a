#include "Client/ClientBootstrap.h"

#include "Battle/Skills/Skill.h"
#include "Client/AppDataController.h"
#include "Data/ResetCalculator.h"
#include "Data/TableInfo.h"
#include "Data/Tables/Items.h"
#include "Engine/Device.h"
#include "Framework/Constants.h"
#include "Framework/TimeHelper.h"
#include "Framework/TryHelper.h"
#include "Framework/Ui/SystemPopup.h"
#include "OutGame/Controller/InGame.h"
#include "OutGame/Controller/Mail.h"
#include "OutGame/EventLogger.h"
#include "OutGame/GameErrorHandler.h"
#include "OutGame/LobbyPopupScheduler.h"
#include "OutGame/LoginController.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/PlatformController.h"
#include "OutGame/ServerNotifyCenter.h"

using Controller::InGame;

ClientBootstrap::Progress& ClientBootstrap::OnProgress() {
    struct Listener { Progress listener; };
    return Service<Listener>().listener;
}

Task<bool> ClientBootstrap::Run() {
    InGame::IsReconnectFlag().clear();
    if (PlatformController::CheckSwitch("forceUpdate")) {
        InGame::IsReconnectFlag() = Constants::app_forceUpdate;
        co_return false;
    }
    InGame::BeginLaunch();
    bool done = false;
    try {
        done = co_await RunSteps();
    } catch (const std::exception& error) {
        Log::Error("the start failed: {}", error.what());
        GameErrorHandler::ShowServerNetworkErrorAndIntro();
    }
    InGame::EndLaunch();
    co_return done;
}

Task<bool> ClientBootstrap::RunSteps() {
    if (!Service<Device>().Reachable()) throw std::runtime_error("网络中断..");
    OutGameClient::MakeInitialize();
    LobbyPopupScheduler::Instance().Initialize();
    ServerNotifyCenter::Initialize();

    SendProgress(EBootstrapProgress::AppDataSetting);
    if (!co_await AppDataController::LoadAppData()) co_return false;

    SendProgress(EBootstrapProgress::LoadTableData);
    Table::Text::Items();  // the texts come first: dialogs need them

    SendProgress(EBootstrapProgress::SignIn);
    if (!co_await TryHelper::TryDo(10, 1, LoginController::Login)) {
        co_await SystemPopup::OkWait("popup_system_title", "连接服务器失败", true);
        co_return false;
    }

    TableSheetHelper::LoadTable();
    SkillController::Initialize();
    EventLogger::LoginStep("Config");
    PersistantCanvas::SetConfigVersionText(Table::ConfigVer::Get().Version);

    SendProgress(EBootstrapProgress::LoadServerData);  // the intro begins to close while the rest is on its way
    EventLogger::LoginStep("Load.MapRes");
    co_await Controller::Mail::LoadMail();
    EventLogger::LoginStep("Load.Mail");
    ResetCalculator::Initialize(TimeHelper::CurrentTime);
    EventLogger::LoginStep("Complete");
    co_return !co_await InGame::Reconnect();
}
