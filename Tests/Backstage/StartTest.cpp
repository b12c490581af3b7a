// The whole client from its boot to the lobby, against the real server over real sockets, on a stepped clock: once as it should
// be, and then with one thing wrong at a time.
#include <gtest/gtest.h>

#include "Backstage/Backstage.h"
#include "Client/AppDataController.h"
#include "Client/ClientBootstrap.h"
#include "Client/GameFramework.h"
#include "Engine/Assets/Assets.h"
#include "Engine/Device.h"
#include "Engine/Log.h"
#include "Engine/Preferences.h"
#include "Engine/Scene/Stage.h"
#include "Engine/TempFolder.h"
#include "Engine/Web/Faults.h"
#include "Framework/Constants.h"
#include "Framework/Settings.h"
#include "Framework/Ui/Loading.h"
#include "Framework/Ui/SystemPopup.h"
#include "Framework/Ui/WaitNetworkPopup.h"
#include "OutGame/BattleEntry.h"
#include "OutGame/Controller/InGame.h"
#include "OutGame/LoginController.h"
#include "OutGame/OutGameClient.h"
#include "Platform/DesktopSdk.h"
#include "Platform/DeveloperServices.h"
#include "Protocol/Pushes.h"
#include "Screens/Lobby/LoadingPageIntro.h"

namespace {

struct StartTest : testing::Test {
    TempFolder data;
    MainLoop loop;
    std::string log;
    Subscription listening = Log::Listen([this](LogLevel, const std::string& line) { log += line + "\n"; });
    std::optional<Backstage> backstage;
    Device& device = Service<Device>();

    StartTest() {
        device.dataFolder = data.path;
        Service<Assets>().AddRoot(data.path / "Content");
        Service<Assets>().AddContent();
    }

    void Start() {
        if (!backstage) backstage.emplace(data.path / "Server");
        Service<Stage>().Load("Scenes/IntroScene").Detach();
        Wait(1, GameFramework::IsValid);  // from then on a test may answer for battles
    }
    bool Wait(double seconds, const std::function<bool()>& test) {
        for (; seconds > 0 && !test(); seconds -= 0.025) loop.Step(RealMs(25));
        return test();
    }
    void Pass(double seconds) { Wait(seconds, [] { return false; }); }

    static bool InLobby() { return GameSceneManager::IsCurrentScene(GameSceneType::LobbyScene) && !Loading::IsShow(); }
    bool ReachesLobby(double seconds = 20) { return Wait(seconds, InLobby); }

    // The dialog over everything, or nothing.
    static SystemPopup* Dialog() {
        auto* popup = PersistantCanvas::IsValid() ? PersistantCanvas::Popups().Find<SystemPopup>() : nullptr;
        return popup && popup->IsRunning() ? popup : nullptr;
    }
    std::string NextDialog(double seconds = 20) { return Wait(seconds, Dialog) ? Dialog()->Data.Message : "none"; }
    void Confirm() {
        Service<Pointer>().Click(*Dialog()->node.FindBelow("okButton"));
        Pass(0.5);
    }
    GameServer& Server() { return backstage->Server(); }
    int64_t Role() { return OutGameClient::Role().id; }
};

constexpr const char* NetworkError = "目前网络状态不稳定，\n将返回主画面。";

TEST_F(StartTest, LeadsFromTheBootToTheLobby) {
    std::string progress;
    Start();
    ASSERT_TRUE(Wait(5, [] { return static_cast<bool>(ClientBootstrap::OnProgress()); }));
    ClientBootstrap::OnProgress() = [&, page = ClientBootstrap::OnProgress()](EBootstrapProgress step) {
        progress += std::string(EnumName(step)) + " ";
        page(step);
    };
    EXPECT_TRUE(ReachesLobby()) << log;
    EXPECT_EQ(progress, "AppDataSetting LoadTableData SignIn LoadServerData ");
    EXPECT_EQ(OutGameClient::Role().lv, 1);
    EXPECT_EQ(Service<Stage>().Loaded(), std::vector<std::string>{"LobbyScene"});
    EXPECT_TRUE(data.Read("GameLog.jsonl").contains(R"("curstep":"Complete")"));
}

TEST_F(StartTest, KeepsSecretsOutOfTheLog) {
    std::string token;
    Service<Faults>().plan = [&](LinkStep, std::string_view url) {
        size_t at = url.find("roleToken");
        if (at != url.npos) token = url.substr(at, 200);
        return Fault{};
    };
    backstage.emplace(data.path / "Server");
    Settings<ServerSettings>().debug = true;
    Settings<DesktopSdkSettings>().player = "somebody";
    Start();
    EXPECT_TRUE(ReachesLobby());
    EXPECT_GT(token.size(), 100) << "no token has travelled";
    EXPECT_TRUE(log.contains(">>>> send: 1 role_login")) << log;

    int digits = 0;  // tokens and signatures end in 64 hexadecimal ones
    for (char c : log) {
        digits = std::isxdigit(c) ? digits + 1 : 0;
        ASSERT_LT(digits, 60) << log;
    }
    EXPECT_FALSE(log.contains("encryptCombUser"));
    EXPECT_FALSE(log.contains("login.somebody"));
}

// ---- one thing wrong -----------------------------------------------------------------------------------------------------

TEST_F(StartTest, WaitsForAServerThatComesLater) {
    uint16_t port = Make<WebServer>()->Port();
    Settings<ServerSettings>().address = fmt::format("http://127.0.0.1:{}", port);
    Service<Stage>().Load("Scenes/IntroScene").Detach();
    EXPECT_TRUE(Wait(20, WaitNetworkPopup::IsWaiting));
    Pass(30);
    EXPECT_FALSE(InLobby());
    backstage.emplace(data.path / "Server", port);
    EXPECT_TRUE(ReachesLobby()) << log;
    EXPECT_FALSE(WaitNetworkPopup::IsWaiting());
}

TEST_F(StartTest, GoesWhereTheManifestSays) {
    backstage.emplace(data.path / "Server");
    auto other = Make<GameServer>(GameServerSettings{.publisherKey = Server().settings.publisherKey});
    Login_ManifestR manifest{.serverUrl = other->Url(), .dynamicConfig = {{"matchTier", "3"}}};
    Server().On<Login_Manifest>([&](const Login_Manifest&) { return manifest; });
    Start();
    EXPECT_TRUE(ReachesLobby()) << log;
    EXPECT_EQ(Server().Players().size(), 0);
    EXPECT_EQ(other->Players().size(), 1);
}

TEST_F(StartTest, IgnoresAManifestThatLeadsToStrangers) {
    backstage.emplace(data.path / "Server");
    Server().On<Login_Manifest>([&](const Login_Manifest&) { return Login_ManifestR{.serverUrl = "https://game.tumblewarden.example.evil.example"}; });
    Start();
    EXPECT_TRUE(ReachesLobby()) << log;
    EXPECT_EQ(Server().Players().size(), 1);
}

TEST_F(StartTest, StopsWhereANewerVersionIsNeeded) {
    std::string opened;
    device.browser = [&](const std::string& address) { opened = address; };
    Settings<DesktopSdkSettings>().switches["forceUpdate"] = 1;
    Start();
    EXPECT_EQ(NextDialog(), "检测到有新版本, 请跳转到应用商店下载") << log;
    Confirm();
    EXPECT_EQ(opened, "https://tumblewarden.example/download");
    EXPECT_EQ(NextDialog(), "检测到有新版本, 请跳转到应用商店下载") << log;
}

TEST_F(StartTest, TriesTheLoginTenTimes) {
    auto& login = Settings<DesktopSdkSettings>().answers["user_login_show_dialog"];
    login = {DesktopAnswer::Fail};
    Start();
    EXPECT_TRUE(Wait(20, [this] { return log.contains("try 8:"); }));
    login = {};
    EXPECT_TRUE(ReachesLobby()) << log;
}

// Whatever stops the start, its dialog leads back to the intro, as often as it takes.
struct Wrong {
    const char* name;
    std::vector<std::string> dialogs;
    void (*breakIt)(StartTest&);
    void (*mendIt)(StartTest&);
};
struct WrongStartTest : StartTest, testing::WithParamInterface<Wrong> {};

TEST_P(WrongStartTest, ComesBackToTheIntroUntilItIsMended) {
    const auto& [name, dialogs, breakIt, mendIt] = GetParam();
    backstage.emplace(data.path / "Server");
    breakIt(*this);
    Start();
    for (int round = 1; round <= 2; ++round) {
        for (const std::string& message : dialogs) {
            ASSERT_EQ(NextDialog(40), message) << "in round " << round << "\n" << log;
            if (round == 2) mendIt(*this);
            Confirm();
        }
    }
    EXPECT_TRUE(ReachesLobby()) << log;
}

const Wrong Wrongs[] = {
    {"NoNetwork", {NetworkError},
     [](StartTest& test) { test.device.serverIsHere = false, test.device.interfaces = [] { return std::vector<NetworkInterface>(); }; },
     [](StartTest& test) { test.device.serverIsHere = true, test.device.interfaces = Device::ReadInterfaces; }},
    {"BrokenTable", {NetworkError},
     [](StartTest& test) { test.data.Write("Content/CacheBin/Item.bytes", "nonsense"); },
     [](StartTest& test) { std::filesystem::remove(test.data.path / "Content/CacheBin/Item.bytes"); }},
    {"RefusedLogin", {"连接服务器失败", NetworkError},
     [](StartTest&) { Settings<DesktopSdkSettings>().answers["user_login_show_dialog"] = {DesktopAnswer::Fail}; },
     [](StartTest&) { Settings<DesktopSdkSettings>().answers.clear(); }},
    {"NoTablePackages", {NetworkError},
     [](StartTest&) { Settings<AppDataSettings>().local = false, Service<KalduneSettingProvider>().tables.clear(); },
     [](StartTest&) { Service<KalduneSettingProvider>().tables = {{"Setting1", "Version1", ""}}; }},
    {"BattleThatCannotEnd", {NetworkError},
     [](StartTest& test) {
         test.Server().On<InGame_AlreadyGame>([](Player&, const InGame_AlreadyGame&) { return InGame_AlreadyGameR{.config = GDSessionConfig{.sessionName = "gone"}}; });
         test.Server().On<InGame_Finish>([](Player&, const InGame_Finish&) -> InGame_FinishR { throw Refusal(EErrorCode::LOADUSER_FAILED); });
     },
     [](StartTest& test) { test.Server().On<InGame_AlreadyGame>([](Player&, const InGame_AlreadyGame&) { return InGame_AlreadyGameR{}; }); }},
};
INSTANTIATE_TEST_SUITE_P(All, WrongStartTest, testing::ValuesIn(Wrongs), [](const auto& wrong) { return wrong.param.name; });

TEST_F(StartTest, GoesBackIntoARunningBattle) {
    backstage.emplace(data.path / "Server");
    Server().On<InGame_AlreadyGame>([](Player&, const InGame_AlreadyGame&) { return InGame_AlreadyGameR{.config = GDSessionConfig{.sessionName = "here"}}; });
    Start();
    std::string rejoined;
    Service<BattleEntry>().rejoin = [&](GDSessionConfig config) -> Task<bool> {
        co_await Delay(RealSeconds(8));  // the gate has closed long before
        rejoined = config.sessionName;
        co_return true;
    };
    EXPECT_FALSE(ReachesLobby());
    EXPECT_EQ(rejoined, "here");
    EXPECT_EQ(Controller::InGame::IsReconnectFlag(), Constants::ingame_reconnect);
    EXPECT_FALSE(Dialog());
}

TEST_F(StartTest, JoinsTheRoomOfALinkOnce) {
    struct Case { const char *link, *joined; };
    for (const Case& one : {Case{"21234", "1234 in 2"}, {"1234", "1234 in 1"}, {"x1234", ""}}) {
        SCOPED_TRACE(one.link);
        auto& kept = Service<Preferences>();
        kept.SetInt("s_login_state", 1);  // means a saved login, too, but there is no token
        kept.SetText("s_login_room", one.link);
        GameSceneManager::ClearLoadScene();
        if (backstage) GameSceneManager::ChangeScene(GameSceneType::IntroScene), Pass(2);
        else Start();
        std::string joined;
        Service<BattleEntry>().joinRoom = [&](std::string room, int waveGroup) -> Task<bool> {
            joined = fmt::format("{} in {}", room, waveGroup);
            co_return false;  // it's full
        };
        EXPECT_TRUE(ReachesLobby()) << log;
        EXPECT_EQ(joined, one.joined);
        EXPECT_EQ(kept.GetText("s_login_room"), "");
    }
}

TEST_F(StartTest, ForgetsALoginThatIsNoLongerGood) {
    Service<Preferences>().SetInt("s_login_state", 1);
    Service<Preferences>().SetText("s_login_token", "of long ago");
    Start();
    EXPECT_TRUE(ReachesLobby()) << log;
    EXPECT_TRUE(log.contains("start sLogin code"));
}

TEST_F(StartTest, HearsOfMailsAndOffers) {
    Start();
    ASSERT_TRUE(ReachesLobby());
    auto& role = OutGameClient::Role();
    EXPECT_FALSE(role.config.isTriggered);
    Server().Push(Role(), ShopTriggerNotify{.shopTriggers = {{.id = 77, .buyLimit = 2}}});
    OutGameClient::Instance().MailList = {{.id = 5}};
    Server().Push(Role(), RMail_NewMailNotify{});
    EXPECT_TRUE(Wait(5, [&] { return role.GetShopTriggerItem(77) && (OutGameClient::Instance().MailList.empty() || OutGameClient::Instance().MailList[0].id != 5); }));
    EXPECT_TRUE(role.config.isTriggered);
}

struct Goodbye { const char *name, *why, *title, *message; };
struct GoodbyeTest : StartTest, testing::WithParamInterface<Goodbye> {};

TEST_P(GoodbyeTest, SaysWhyTheServerEndsTheGame) {
    Start();
    ASSERT_TRUE(ReachesLobby());
    Server().End(Role(), GetParam().why);
    EXPECT_EQ(NextDialog(), GetParam().message);
    EXPECT_EQ(Dialog()->Data.Title, GetParam().title);
    Pass(5);
    EXPECT_FALSE(loop.Quitting());
    Confirm();
    EXPECT_TRUE(loop.Quitting());
}

const Goodbye Goodbyes[] = {
    {"Kick", "kick, server stopped", "掉线", "已离线，请重新登录！！！"},
    {"OtherLogin", "other login", "账号重复登录", "您的账号在其他地方重复登录，点击退出！！！"},
    {"Maintenance", "server stopped", "游戏维护", "游戏维护中，点击退出！！！"},
    {"AnnouncedMaintenance", "服务器正在停机维护中，六点再来", "提示", "服务器正在停机维护中，六点再来"},
    {"Full", "session busy", "游戏拥挤", "当前登陆人数过多，服务器拥挤，请稍后再试！！！"},
};
INSTANTIATE_TEST_SUITE_P(All, GoodbyeTest, testing::ValuesIn(Goodbyes), [](const auto& one) { return one.param.name; });

TEST_F(StartTest, TellsABannedPlayer) {
    Settings<DesktopSdkSettings>().player = "cheat";
    backstage.emplace(data.path / "Server");
    Server().Enroll("vemmel-mix", "cheat").file.ban = {.reason = "使用外挂", .endTime = DateTime::UtcNow().UnixSeconds() + 3600};
    Start();
    EXPECT_EQ(NextDialog(), "使用外挂") << log;
    Pass(15);  // it stays
    ASSERT_TRUE(Dialog());
    Confirm();
    EXPECT_TRUE(loop.Quitting());
}

TEST_F(StartTest, LogsInAgainWhenTheLinkIsLost) {
    Start();
    ASSERT_TRUE(ReachesLobby());
    auto* before = &OutGameClient::Role();
    auto isReachable = [&] {
        std::optional<bool> is;
        auto ask = [&]() -> Task<> { is = co_await LoginController::IsPingOk(3); };
        ask().Detach();
        EXPECT_TRUE(Wait(4, [&] { return is.has_value(); }));
        return is.value_or(false);
    };
    EXPECT_TRUE(isReachable());
    Service<Faults>().plan = [](LinkStep, std::string_view) { return Fault{.cut = true}; };
    EXPECT_FALSE(isReachable());
    Pass(27);
    EXPECT_EQ(&OutGameClient::Role(), before);  // screens go on with what they have
    Service<Faults>().plan = nullptr;
    EXPECT_TRUE(Wait(20, [&] { return &OutGameClient::Role() != before; })) << log;
    Pass(5);
    EXPECT_TRUE(isReachable());
    EXPECT_TRUE(InLobby());
    EXPECT_FALSE(Dialog());
    EXPECT_FALSE(WaitNetworkPopup::IsWaiting());

    Service<Stage>().AppPause(true);
    Server().End(Role(), "kick");
    Pass(5);
    EXPECT_FALSE(Dialog());
    Service<Stage>().AppPause(false);
    Service<Stage>().AppFocus(true);
    EXPECT_EQ(NextDialog(), "已离线，请重新登录！！！");
}

}  // namespace
