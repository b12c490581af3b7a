// The whole client from its boot to the lobby, against the real server over real sockets, on a stepped clock: once as
// it should be, and then with one thing wrong at a time.
#include <gtest/gtest.h>

#include <set>

#include "Backstage/Backstage.h"
#include "Client/ClientBootstrap.h"
#include "Client/GameFramework.h"
#include "Data/Tables/Shops.h"
#include "Engine/Assets/Assets.h"
#include "Engine/Device.h"
#include "Engine/Encoding.h"
#include "Engine/Files.h"
#include "Engine/Log.h"
#include "Engine/Preferences.h"
#include "Engine/TempFolder.h"
#include "Engine/Ui/Keyboard.h"
#include "Engine/Web/Faults.h"
#include "Framework/Constants.h"
#include "Framework/LocalizationManager.h"
#include "Framework/Settings.h"
#include "Framework/Ui/Blocker.h"
#include "Framework/Ui/Loading.h"
#include "Framework/Ui/SystemPopup.h"
#include "Framework/Ui/WaitNetworkPopup.h"
#include "OutGame/AccountLogin.h"
#include "OutGame/AppDataController.h"
#include "OutGame/BattleEntry.h"
#include "OutGame/Controller/InGame.h"
#include "OutGame/DynamicConfig.h"
#include "OutGame/GameErrorHandler.h"
#include "OutGame/LobbyPopupScheduler.h"
#include "OutGame/LoginController.h"
#include "OutGame/OutGameClient.h"
#include "Platform/DesktopSdk.h"
#include "Protocol/Pushes.h"
#include "Rpc/Sender.h"

namespace {

constexpr const char* PlayerName = "somebody";
constexpr const char* NetworkError = "目前网络状态不稳定，<br>将返回主画面。";

struct StartTest : testing::Test {
    TempFolder data;
    std::string log;
    std::set<std::string> secrets{"encryptCombUser", "of long ago"};
    bool linksAreCut = false;
    int forgedLogins = 0;  // so many of the publisher's next answers have a wrong signature
    int publisherLogins = 0;
    MainLoop loop;
    Subscription listening = Log::Listen([this](LogLevel, const std::string& line) { log += line + "\n"; });
    std::optional<Backstage> backstage;
    Device& device = Service<Device>();

    StartTest() {
        device.dataFolder = data.path;
        Service<Assets>().AddRoot(data.path / "Content");
        Service<Assets>().AddContent();
        Settings<ServerSettings>().debug = true;  // all that can be logged is
        Settings<DesktopSdkSettings>().player = PlayerName;
        Service<Faults>().plan = [this](ConnectionStep, std::string_view url) {
            NoteToken(url);
            return Fault{.cut = linksAreCut};
        };
    }

    // However a run went, neither the log nor the publisher's reports hold a token, a signature or a login text.
    void TearDown() override {
        std::string written = log + TryReadFile(data.path / "GameLog.jsonl").value_or("");
        for (const std::string& secret : secrets) EXPECT_FALSE(written.contains(secret)) << secret << "\n" << written;
    }
    void NoteToken(std::string_view url) {
        size_t from = url.find("?p=");
        if (from == url.npos) return;
        std::string_view parameter = url.substr(from + 3, url.find('&', from) - from - 3);
        std::string token = Json::Parse(UnescapeUrl(parameter))["roleToken"].text;
        secrets.insert(token.substr(token.size() - 32));  // its end reads the same in an address
    }

    void Serve(uint16_t port = 0) {
        backstage.emplace(data.path / "Server", port);
        SDK::Connect(Make<DesktopSdk>(PublisherBackend{.login = [this](std::string player) -> Task<PublisherLogin> {
            std::string key = forgedLogins-- > 0 ? "forged" : Server().settings.publisherKey;
            std::string sign = Publisher::SignLogin(player, key);
            secrets.insert(sign);
            ++publisherLogins;
            co_return PublisherLogin{player, sign, DateTime::UtcNow().UnixSeconds()};
        }}));
    }
    void Start() {
        if (!backstage) Serve();
        StartupScene::Boot();
        Wait(2, GameFramework::IsValid);  // from then on a test may answer for battles
    }
    bool Wait(double seconds, const std::function<bool()>& test) {
        for (; seconds > 0 && !test(); seconds -= 0.025) loop.Step(RealMs(25));
        return test();
    }
    void Pass(double seconds) {
        Wait(seconds, [] { return false; });
    }

    static bool InLobby() { return GameSceneManager::IsCurrentScene(GameSceneType::LobbyScene) && !Loading::IsShow(); }
    bool ReachesLobby(double seconds = 20) { return Wait(seconds, InLobby); }
    int Logged(std::string_view text) const {
        int count = 0;
        for (size_t at = log.find(text); at != log.npos; at = log.find(text, at + 1)) ++count;
        return count;
    }

    static SystemPopup* Dialog() {  // the one on top, or nothing
        for (ViewCanvas* canvas :
             std::initializer_list<ViewCanvas*>{PersistantCanvas::Instance().Get(), CanvasRoot::Instance().Get()}) {
            auto* popup = canvas ? canvas->popups.Find<SystemPopup>() : nullptr;
            if (popup && popup->IsRunning()) return popup;
        }
        return nullptr;
    }
    std::string NextDialog(double seconds = 20) { return Wait(seconds, Dialog) ? Dialog()->Data.Message : "none"; }
    void Confirm(std::string_view button = "okButton") {
        Service<Pointer>().Click(*Dialog()->node.FindBelow(button));
        Pass(0.5);
    }
    GameServer& Server() { return backstage->Server(); }
    int64_t Role() { return OutGameClient::Role().id; }
};

TEST_F(StartTest, LeadsFromTheBootToTheLobby) {
    std::string progress;
    Start();
    auto& listener = ClientBootstrap::Now().OnProgress;
    ASSERT_TRUE(Wait(5, [&] { return static_cast<bool>(listener); }));
    listener = [&, page = listener](EBootstrapProgress step) {
        progress += std::string(EnumName(step)) + " ";
        page(step);
    };
    ASSERT_TRUE(ReachesLobby()) << log;
    EXPECT_EQ(progress, "AppDataSetting LoadTableData SignIn LoadServerData ");
    EXPECT_EQ(OutGameClient::Role().lv, 1);
    EXPECT_EQ(Service<Stage>().Loaded(), std::vector<std::string>{"LobbyScene"});
    EXPECT_FALSE(Blocker::IsShow());
    EXPECT_TRUE(data.Read("GameLog.jsonl").contains(R"("curstep":"Complete")"));

    EXPECT_EQ(secrets.size(), 4) << "a token and a signature must have travelled, or the search for them is idle";
    EXPECT_TRUE(log.contains("role_login")) << "the messages are not logged";
}

TEST_F(StartTest, MayBeginWithTheSplash) {
    Serve();
    Service<Stage>().Load("Scenes/SplashScene").Detach();
    EXPECT_TRUE(ReachesLobby()) << log;
    EXPECT_EQ(DynamicConfig::Get("matchTier", 7), 7);  // this way asks no manifest
}

TEST_F(StartTest, AsksBeforeTheBackKeyEndsTheGame) {
    Start();
    ASSERT_TRUE(ReachesLobby());
    for (std::string_view answer : {"noButton", "yesButton"}) {
        EXPECT_FALSE(loop.Quitting());
        Service<Keyboard>().Press(Keyboard::Key::Back, false);
        ASSERT_EQ(NextDialog(), LocalizationManager::GetText("popup_system_quit"));
        Confirm(answer);
    }
    EXPECT_TRUE(loop.Quitting());
}

TEST_F(StartTest, LeadsANewPlayerIntoHisFirstBattleUnlessAFriendWaits) {
    std::string went;
    Start();
    auto& battle = Service<BattleEntry>();
    battle.isTutorialDue = [] { return true; };
    battle.startTutorial = [&]() -> Task<> {
        went += "tutorial";
        co_return;
    };
    battle.joinRoom = [&](std::string room, int) -> Task<bool> {
        went += room;
        co_return true;
    };
    EXPECT_FALSE(ReachesLobby(10));
    EXPECT_EQ(std::exchange(went, ""), "tutorial");
    EXPECT_EQ(Controller::InGame::IsReconnectFlag(), Constants::ingame_totorial);

    Service<Preferences>().SetInt("s_login_state", 1);
    Service<Preferences>().SetText("s_login_room", "11234");
    GameSceneManager::ChangeScene(GameSceneType::IntroScene);
    EXPECT_FALSE(ReachesLobby(10));
    EXPECT_EQ(went, "1234");
    EXPECT_TRUE(Controller::InGame::skipTutorialOnInvite());
}

// ---- one thing wrong ------------------------------------------------------------------------------------------------

TEST_F(StartTest, WaitsForAServerThatComesLater) {
    uint16_t port = Make<WebServer>()->Port();
    Settings<ServerSettings>().address = fmt::format("http://127.0.0.1:{}", port);
    StartupScene::Boot();
    EXPECT_TRUE(Wait(20, WaitNetworkPopup::IsWaiting));
    Pass(30);
    EXPECT_FALSE(InLobby());
    Serve(port);
    EXPECT_TRUE(ReachesLobby()) << log;
    EXPECT_FALSE(WaitNetworkPopup::IsWaiting());
}

TEST_F(StartTest, GoesWhereTheManifestSays) {
    Serve();
    auto other = Make<GameServer>(GameServerSettings{.publisherKey = Server().settings.publisherKey});
    Login_ManifestR manifest{.serverUrl = other->Url(), .dynamicConfig = {{"matchTier", "3"}, {"open", " TRUE "}}};
    Server().On<Login_Manifest>([&](const Login_Manifest&) { return manifest; });
    Start();
    EXPECT_TRUE(ReachesLobby()) << log;
    EXPECT_EQ(Server().Players().size(), 0);
    EXPECT_EQ(other->Players().size(), 1);
    EXPECT_EQ(DynamicConfig::Get("matchTier", 2), 3);
    EXPECT_TRUE(DynamicConfig::Get("open", false));
    EXPECT_THROW(DynamicConfig::Get("open", 2), std::runtime_error);
}

TEST_F(StartTest, IgnoresAManifestThatLeadsToStrangers) {
    for (const char* known :
         {"https://tumblewarden.example", "https://audit.tumblewarden.example:8443/a", "http://127.0.0.1:80"}) {
        EXPECT_TRUE(GameFramework::MayServe(known)) << known;
    }
    for (const char* strange :
         {"http://game.tumblewarden.example", "https://eviltumblewarden.example", "tumblewarden.example", "https://",
          "https://tumblewarden.example:1@evil.example", "http://127.0.0.1:1@evil.example",
          "http://127.0.0.1.evil.example", "https://evil.example#.tumblewarden.example",
          "https://evil.example\\.tumblewarden.example"}) {
        EXPECT_FALSE(GameFramework::MayServe(strange)) << strange;
    }
    Serve();
    Server().On<Login_Manifest>([&](const Login_Manifest&) {
        return Login_ManifestR{.serverUrl = "https://game.tumblewarden.example.evil.example"};
    });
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
    EXPECT_EQ(Logged("Intro OnProgress"), 0);
    Confirm();
    EXPECT_EQ(opened, "https://tumblewarden.example/download");
    EXPECT_EQ(NextDialog(), "检测到有新版本, 请跳转到应用商店下载") << log;
}

TEST_F(StartTest, GoesOnWithoutThePublishersStart) {
    Settings<DesktopSdkSettings>().answers["game-init"] = {DesktopAnswer::Fail};
    Start();
    EXPECT_FALSE(ReachesLobby(29));
    EXPECT_TRUE(ReachesLobby()) << log;
}

TEST_F(StartTest, OffersToClearTheCacheWhenTheStartTakesAMinute) {
    Settings<DesktopSdkSettings>().answers["user_login_show_dialog"] = {DesktopAnswer::Ok, 70};
    Start();
    Node& button = *CanvasRoot::Instance()->node.FindBelow("cacheBtn");
    Pass(58);
    EXPECT_FALSE(button.Active());
    Pass(4);
    ASSERT_TRUE(button.Active());
    Service<Pointer>().Click(button);
    Pass(0.5);
    auto labels = PersistantCanvas::Instance()->node.GetAllBelow<Label>();
    EXPECT_TRUE(std::ranges::any_of(labels, [](const Label* label) { return label->Text() == "清除缓存成功!"; }));
    EXPECT_TRUE(ReachesLobby()) << log;
}

TEST_F(StartTest, FinishesABattleThatWasPlayedAlone) {
    int finishedAt = 0;
    Serve();
    Server().On<InGame_AlreadyGame>([](Player&, const InGame_AlreadyGame&) {
        return InGame_AlreadyGameR{.config = GDSessionConfig{.maxPlayers = 1}, .wave = 7};
    });
    Server().On<InGame_Finish>([&](Player&, const InGame_Finish& finish) { finishedAt = finish.wave; });
    Start();
    EXPECT_TRUE(ReachesLobby(6)) << log;
    EXPECT_EQ(finishedAt, 7);
}

TEST_F(StartTest, GetsInAfterNineRefusedLogins) {
    forgedLogins = 9;
    Start();
    EXPECT_TRUE(Wait(20, [] { return InLobby() || Dialog(); }));
    EXPECT_TRUE(InLobby()) << log;
    EXPECT_EQ(publisherLogins, 10);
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
    Serve();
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

KalduneSettingProvider& Studio() {
    Settings<AppDataSettings>().local = false;
    return Service<KalduneSettingProvider>();
}
void MendStudio(StartTest&) { Studio() = {}; }

void LeaveBattleOpen(StartTest& test, bool open) {
    test.Server().On<InGame_AlreadyGame>([open](Player&, const InGame_AlreadyGame&) {
        return open ? InGame_AlreadyGameR{.config = GDSessionConfig{.sessionName = "gone"}} : InGame_AlreadyGameR{};
    });
    test.Server().On<InGame_Finish>(
        [](Player&, const InGame_Finish&) -> InGame_FinishR { throw Refusal(EErrorCode::LOADUSER_FAILED); });
}

const Wrong Wrongs[] = {
    {"NoNetwork",
     {NetworkError},
     [](StartTest& test) { test.device.interfaces = [] { return std::vector<NetworkInterface>(); }; },
     [](StartTest& test) { test.device.interfaces = Device::ReadInterfaces; }},
    {"BrokenTable",
     {NetworkError},
     [](StartTest& test) { test.data.Write("Content/CacheBin/Item.bytes", "nonsense"); },
     [](StartTest& test) { std::filesystem::remove(test.data.path / "Content/CacheBin/Item.bytes"); }},
    {"PublisherRefuses",
     {"连接服务器失败", NetworkError},
     [](StartTest&) { Settings<DesktopSdkSettings>().answers["user_login_show_dialog"] = {DesktopAnswer::Fail}; },
     [](StartTest&) { Settings<DesktopSdkSettings>().answers.clear(); }},
    {"ServerRefuses",
     {"连接服务器失败", NetworkError},
     [](StartTest& test) { test.forgedLogins = 20; },
     [](StartTest&) {}},
    {"UnknownVersion",
     {NetworkError},
     [](StartTest&) { Studio().app.ErrorCode = AppSetting::Flags::NotFound_Version; },
     MendStudio},
    {"UnknownError",
     {NetworkError},
     [](StartTest&) { Studio().app.ErrorCode = static_cast<AppSetting::Flags>(9); },
     MendStudio},
    {"NoTablePackages", {NetworkError}, [](StartTest&) { Studio().tables.clear(); }, MendStudio},
    {"FailedDownload",
     {NetworkError},
     [](StartTest&) {
         Service<TableCache>().holdsAll = false;
         Studio().package.reset();
     },
     MendStudio},
    {"PackageWithoutKey", {NetworkError}, [](StartTest&) { Studio().useDecryptDataTable = true; }, MendStudio},
    {"BattleThatCannotEnd",
     {NetworkError},
     [](StartTest& test) { LeaveBattleOpen(test, true); },
     [](StartTest& test) { LeaveBattleOpen(test, false); }},
};
INSTANTIATE_TEST_SUITE_P(All, WrongStartTest, testing::ValuesIn(Wrongs),
                         [](const auto& one) { return one.param.name; });

TEST_F(StartTest, TellsWhyTheStudioHasClosed) {
    std::string opened;
    device.browser = [&](const std::string& address) { opened = address; };
    Studio().noticeMessages = "六点再来";
    Start();
    ASSERT_TRUE(ReachesLobby()) << log;
    EXPECT_EQ(Service<Preferences>().GetText("TableVersion"), "Version1");
    EXPECT_TRUE(AppDataController::IsInternalOpen());

    AppDataController::Accept({.WarningCode = AppSetting::Flags::Version_ToLower}).Detach();
    Pass(1);
    Service<Keyboard>().Press(Keyboard::Key::Back, false);  // no way around it
    Pass(1);
    Service<Pointer>().Click(*CanvasRoot::Instance()->node.FindBelow("updateButton"));
    Pass(1);
    EXPECT_EQ(opened, Settings<AppDataSettings>().store);

    AppDataController::Accept({}).Detach();
    EXPECT_EQ(NextDialog(), "六点再来");
    Confirm();
    EXPECT_TRUE(loop.Quitting());
}

TEST_F(StartTest, KeepsTheGateClosedUntilARunningBattleIsRejoined) {
    Serve();
    Server().On<InGame_AlreadyGame>([](Player&, const InGame_AlreadyGame&) {
        return InGame_AlreadyGameR{.config = GDSessionConfig{.sessionName = "here"}};
    });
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
    struct Case {
        const char *link, *joined;
    };
    for (const Case& one : {Case{"21234", "1234 in 2"}, {"1234", "1234 in 1"}, {"x1234", ""}}) {
        SCOPED_TRACE(one.link);
        auto& kept = Service<Preferences>();
        kept.SetInt("s_login_state", 1);  // means a saved login, too, but there is no token
        kept.SetText("s_login_room", one.link);
        GameSceneManager::ClearLoadScene();
        if (backstage)
            GameSceneManager::ChangeScene(GameSceneType::IntroScene);
        else
            Start();
        Pass(1);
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

TEST_F(StartTest, HearsOfMails) {
    Start();
    ASSERT_TRUE(ReachesLobby());
    auto& mails = OutGameClient::Instance().MailList;
    mails = {{.id = 5}};
    Server().Push(Role(), RMail_NewMailNotify{});
    EXPECT_TRUE(Wait(5, [&] { return mails.empty() || mails[0].id != 5; }));
}

TEST_F(StartTest, QueuesTheOffersThatCanBeBought) {
    Start();
    ASSERT_TRUE(ReachesLobby());
    auto& role = OutGameClient::Role();
    auto& queue = LobbyPopupScheduler::Instance();
    queue.AddQueue([] { return Until([] { return false; }); }, PopupPriority::Error, true);
    Pass(1);
    const auto &packages = Table::Shop::GetProducts(200), &skins = Table::Shop::GetProducts(400);
    ASSERT_TRUE(packages.size() >= 2 && !skins.empty());
    int first = packages[0]->Id, second = packages[1]->Id, skin = skins[0]->Id, unknown = 77777;

    struct Case {
        const char* what;
        std::vector<int> offers, soldOut;
        size_t popups;
    };
    for (const Case& one : {Case{"a package comes before a skin", {first, skin}, {}, 1},
                            {"all packages, if one is left", {first, second}, {first}, 2},
                            {"the skin, once", {first, skin, skin}, {first}, 1},
                            {"nothing is left", {first, skin}, {first, skin}, 0},
                            {"a product of a newer version", {first, unknown}, {}, 0}}) {
        SCOPED_TRACE(one.what);
        ShopTriggerNotify push;
        int64_t now = DateTime::UtcNow().UnixSeconds();
        for (int id : one.offers) {
            push.shopTriggers.push_back({.id = id, .buyLimit = 1, .lastTriggeredTime = now});
            push.shopProductItems.push_back({id, std::ranges::count(one.soldOut, id) ? 99 : 0, now});
        }
        size_t before = queue.QueueLength();
        Server().Push(Role(), push);
        Pass(1);
        EXPECT_EQ(queue.QueueLength() - before, one.popups);
        EXPECT_TRUE(role.GetShopTriggerItem(one.offers.back()));
    }
    EXPECT_TRUE(role.config.isTriggered);
}

struct Goodbye {
    const char *name, *why, *title, *message;
};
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
    {"Redirect", "redirect", "账号重复登录", "您的账号在其他地方重复登录，点击退出！！！"},
    {"Maintenance", "server stopped", "游戏维护", "游戏维护中，点击退出！！！"},
    {"AnnouncedMaintenance", "服务器正在停机维护中，六点再来", "提示", "服务器正在停机维护中，六点再来"},
    {"Full", "session busy", "游戏拥挤", "当前登陆人数过多，服务器拥挤，请稍后再试！！！"},
};
INSTANTIATE_TEST_SUITE_P(All, GoodbyeTest, testing::ValuesIn(Goodbyes), [](const auto& one) { return one.param.name; });

TEST_F(StartTest, TellsOfALoginElsewhere) {
    Start();
    ASSERT_TRUE(ReachesLobby());
    auto elsewhere = Make<Sender>();
    elsewhere->options.url = Server().Url();
    elsewhere->Connect({.token = Server().Admit(*Server().Look(Role())).roleToken}).Detach();
    EXPECT_EQ(NextDialog(), "您的账号在其他地方重复登录，点击退出！！！");
    Pass(10);
    EXPECT_EQ(Logged("step: Game.Login"), 1) << "the two must not throw each other out in turn";
    Confirm();
    EXPECT_TRUE(loop.Quitting());
}

TEST_F(StartTest, TellsABannedPlayer) {
    forgedLogins = 9;  // the last try brings the news
    Serve();
    Server().Enroll("vemmel-mix", PlayerName).file.ban = {.reason = "使用外挂",
                                                          .endTime = DateTime::UtcNow().UnixSeconds() + 3600};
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
    linksAreCut = true;
    EXPECT_FALSE(isReachable());
    Pass(27);
    EXPECT_EQ(&OutGameClient::Role(), before);  // screens go on with what they have
    linksAreCut = false;
    EXPECT_TRUE(Wait(20, [&] { return &OutGameClient::Role() != before; })) << log;
    Pass(5);
    EXPECT_TRUE(isReachable());
    EXPECT_TRUE(InLobby());
    EXPECT_FALSE(Dialog());
    EXPECT_FALSE(WaitNetworkPopup::IsWaiting());
    EXPECT_EQ(publisherLogins, 1);
}

TEST_F(StartTest, LogsInOnceForAllWhoAsk) {
    Start();
    ASSERT_TRUE(ReachesLobby());
    for (int i = 0; i < 3; ++i) LoginController::HandleErrorCode(RpcCode::Canceled);
    Server().End(Role(), "for no reason");
    Pass(10);
    EXPECT_EQ(Logged("step: Game.Login"), 2);

    LoginController::HandleErrorCode(RpcCode::Canceled);
    LoginController::Login().Detach();  // is quicker than the silent one
    Pass(10);
    EXPECT_EQ(Logged("step: Game.Login"), 3);
}

TEST_F(StartTest, AsksThePublisherAgainWhenHisWordIsRefused) {
    Start();
    ASSERT_TRUE(ReachesLobby());
    forgedLogins = 1;
    LoginController::Login().Detach();
    Pass(1);
    Server().End(Role(), "for no reason");
    Pass(10);
    EXPECT_EQ(Logged("step: Game.Login"), 2);
    EXPECT_EQ(publisherLogins, 3);
}

TEST_F(StartTest, KeepsThePlayersRecordWhileHisLoginFails) {
    Start();
    ASSERT_TRUE(ReachesLobby());
    int64_t role = Role();
    Server().On<Role_Login>([](Player&, const Role_Login&) { throw Refusal(EErrorCode::LOADUSER_FAILED); });
    Server().End(role, "for no reason");
    ASSERT_TRUE(Wait(20, [this] { return Logged("_tryReLogin fail") >= 2; })) << log;
    EXPECT_EQ(Role(), role);  // an empty one would be drawn, and saved
    EXPECT_FALSE(Dialog());
}

TEST_F(StartTest, HearsWhatHappenedInTheBackground) {
    Start();
    ASSERT_TRUE(ReachesLobby());
    Service<Stage>().AppPause(true);
    Server().End(Role(), "kick");
    Pass(5);
    EXPECT_FALSE(Dialog());
    Service<Stage>().AppFocus(true);  // in the order of a desktop
    Service<Stage>().AppPause(false);
    EXPECT_EQ(NextDialog(), "已离线，请重新登录！！！");
}

// ---- errors that reach the player in the lobby ----------------------------------------------------------------------

enum class Then { Lobby, Intro, Quit };
struct Trouble {
    const char* name;
    void (*cause)();
    const char* dialog;  // its key; null: none
    Then then;
};
struct TroubleTest : StartTest, testing::WithParamInterface<Trouble> {};

TEST_P(TroubleTest, LeadsOn) {
    const auto& [name, cause, dialog, then] = GetParam();
    Start();
    ASSERT_TRUE(ReachesLobby());
    cause();
    ASSERT_EQ(NextDialog(3), dialog ? LocalizationManager::GetText(dialog) : "none");
    if (dialog) Confirm();
    EXPECT_EQ(loop.Quitting(), then == Then::Quit);
    if (then == Then::Quit) return;
    Pass(10);
    EXPECT_TRUE(ReachesLobby()) << log;
    EXPECT_EQ(Logged("step: Complete"), then == Then::Intro ? 2 : 1);
}

void Disconnect(KalduneWebSocketCloseDescription why) {
    AccountLogin::CreateLoginOption().callback.onDisconnect(why, false).Detach();
}

constexpr const char* NetworkErrorKey = "popup_system_network_server_error_intro";
const Trouble Troubles[] = {
    {"NoMate",
     [] {
         GameErrorHandler::OnErrorAsync(1002).Detach();
         LobbyPopupScheduler::Instance().RunQueue().Detach();  // as when he comes from the battle's scene
     },
     "system_popup_matching_canceled", Then::Lobby},
    {"UnknownBattleError", [] { GameErrorHandler::OnErrorAsync(10000).Detach(); }, nullptr, Then::Intro},
    {"BattleLink", [] { GameErrorHandler::OnErrorAsync(-1).Detach(); }, NetworkErrorKey, Then::Intro},
    {"BattleEndsSlowly", GameErrorHandler::ShowInGameNetworkError, NetworkErrorKey, Then::Intro},
    {"AccountUnreachable", [] { GameErrorHandler::OnLoginError(KalduneErrorCode::FailedConnect); },
     "popup_system_network_error", Then::Intro},
    {"AccountKicked", [] { Disconnect(KalduneWebSocketCloseDescription::Kickout); },
     "popup_system_network_server_error", Then::Quit},
    {"AccountWithdrawn",
     [] {
         AccountLogin::IsRequestWithdwal() = true;
         Disconnect(KalduneWebSocketCloseDescription::Kickout);
     },
     nullptr, Then::Lobby},
};
INSTANTIATE_TEST_SUITE_P(All, TroubleTest, testing::ValuesIn(Troubles), [](const auto& one) { return one.param.name; });

}  // namespace
