// The whole client from boot to lobby, against the real server over real sockets on a stepped clock: first the normal
// path, then one failure at a time.
#include <gtest/gtest.h>

#include <set>

#include "Backstage/Backstage.h"
#include "Battle/Rules/InGameController.h"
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
#include "Framework/TimeHelper.h"
#include "Framework/Ui/Blocker.h"
#include "Framework/Ui/Loading.h"
#include "Framework/Ui/SystemPopup.h"
#include "Framework/Ui/WaitNetworkPopup.h"
#include "OutGame/AccountLogin.h"
#include "OutGame/AppDataController.h"
#include "OutGame/BattleEntry.h"
#include "OutGame/DynamicConfig.h"
#include "OutGame/GameErrorHandler.h"
#include "OutGame/LobbyPopupScheduler.h"
#include "OutGame/LoginController.h"
#include "OutGame/OutGameClient.h"
#include "Platform/DesktopSdk.h"
#include "Protocol/Pushes.h"
#include "Rpc/Sender.h"
#include "Session/InGame.h"
#include "Session/SessionLauncher.h"
#include "Support/TutorialDriver.h"

namespace {

// The fixture boots a client and a server in one process and drives both from the main loop it
// owns, so time passes only while a test calls Wait, Pass or loop.Step. A test prepares settings,
// hooks and server handlers, calls Start, and then judges the outcome by the current scene, the
// open dialog, server state and counted log lines. Serve has to come before Start when the server
// needs preparing, because Start creates one only if none exists. Parameterised suites derive from
// the same fixture and run tables of start failures, server closes and lobby errors through a
// shared test body.
constexpr const char* PlayerName = "somebody";
// Dialog texts are compared in full, so this must match the client's message to the last
// character, including the line break tag.
constexpr const char* NetworkError = "目前网络状态不稳定，<br>将返回主画面。";

// Member order matters: members are destroyed in reverse, so the server goes first, then the log
// subscription, then the loop, and the string that the subscription writes to outlives them. The
// folder goes last, after what may still use its files.
struct StartTest : testing::Test {
    TempFolder data;
    std::string log;
    // The two seeds are fixed texts that must not be logged; the second is the stored token of
    // DiscardsAnExpiredLoginToken. Signatures and token endings join them while a test runs, and
    // TearDown searches for each one.
    std::set<std::string> secrets{"encryptCombUser", "of long ago"};
    bool connectionsAreCut = false;
    int forgedLogins = 0;  // This many of the next publisher logins get an invalid signature.
    int publisherLogins = 0;
    MainLoop loop;
    // Many tests use this text as their main evidence, through Logged or contains, so rewording a
    // client log line can break them.
    Subscription listening = Log::Listen([this](LogLevel, const std::string& line) { log += line + "\n"; });
    std::optional<Backstage> backstage;
    Device& device = Service<Device>();

    StartTest() {
        // The clocks of client and server follow the frames, and no test crosses midnight by chance.
        loop.SetUtcMicroseconds(DateTime::Of(2026, 3, 4, 12, 0, 0, DateTime::Kind::China)->UnixMs() * 1000);
        // Each test gets its own folder, so saved files of one test cannot influence the next.
        // TearDown reads the analytics file from here.
        device.dataFolder = data.path;
        // Tests put damaged files below this folder to stand in front of the regular content, and
        // delete them again to bring the regular content back.
        Service<Assets>().AddRoot(data.path / "Content");
        Service<Assets>().AddContent();
        Settings<ServerSettings>().debug = true;  // Log as much as possible.
        Settings<DesktopSdkSettings>().player = PlayerName;
        TurnOffTutorials();
        // The plan is asked about connections as they are made, which lets one hook both collect
        // the tokens sent in URLs and cut the network. It reads connectionsAreCut at each call, so
        // a test can flip the flag midway.
        Service<Faults>().plan = [this](ConnectionStep, std::string_view url) {
            NoteToken(url);
            return Fault{.cut = connectionsAreCut};
        };
    }

    // Neither the log nor the analytics may ever contain a token, a signature or a credential.
    void TearDown() override {
        std::string written = log + TryReadFile(data.path / "GameLog.jsonl").value_or("");
        for (const std::string& secret : secrets) EXPECT_FALSE(written.contains(secret)) << secret << "\n" << written;
    }
    // Takes the value of the p parameter out of the URL. In "h?p=abc&q", from is 1 and the
    // ampersand is at 7, so 7 - 1 - 3 = 3 characters are taken from position 4: "abc". Without an
    // ampersand the count becomes huge and substr stops at the end of the URL. URLs without the
    // parameter are ignored; in the others the token must have at least 32 characters, or the last
    // substr throws.
    void NoteToken(std::string_view url) {
        size_t from = url.find("?p=");
        if (from == url.npos) return;
        std::string_view parameter = url.substr(from + 3, url.find('&', from) - from - 3);
        std::string token = Json::Parse(UnescapeUrl(parameter))["roleToken"].text;
        secrets.insert(token.substr(token.size() - 32));  // URL escaping leaves the end of the token unchanged.
    }

    // Starts the server in the test's folder and installs a desktop SDK whose publisher login is
    // answered here. The key is read from the server at each login, so the signature fits unless a
    // forged one is due.
    void Serve(uint16_t port = 0) {
        backstage.emplace(data.path / "Server", port);
        SDK::Connect(Make<DesktopSdk>(PublisherBackend{.login = [this](std::string player) -> Task<PublisherLogin> {
            // The counter drops at each login and may go below zero without harm. With
            // forgedLogins at 1, the first login compares 1 > 0 and is forged, and the next
            // compares 0 > 0 and is valid.
            std::string key = forgedLogins-- > 0 ? "forged" : Server().settings.publisherKey;
            std::string sign = Publisher::SignLogin(player, key);
            // Recorded before the client receives it, so the leak check also covers signatures
            // that the server refuses.
            secrets.insert(sign);
            ++publisherLogins;
            co_return PublisherLogin{player, sign, DateTime::UtcNow().UnixSeconds()};
        }}));
    }
    // Keeps a server that the test has already set up with Serve; otherwise it makes a default
    // one. Returns while the start-up is still under way, so tests wait for the lobby or a dialog
    // themselves.
    void Start() {
        if (!backstage) Serve();
        StartupScene::Boot();
        Wait(2, GameFramework::IsValid);  // From here on a test may replace the BattleEntry hooks.
    }
    // Steps 25 ms frames until the test holds or the time is used up; one second is about 40
    // frames. The condition is checked before the first step, so one that already holds costs no
    // time. It is evaluated once more for the result, so it must not have side effects. The
    // seconds are those of the stepped clock, not of the machine.
    bool Wait(double seconds, const std::function<bool()>& test) {
        for (; seconds > 0 && !test(); seconds -= 0.025) loop.Step(RealMs(25));
        return test();
    }
    void Pass(double seconds) {
        Wait(seconds, [] { return false; });
    }

    // The scene alone is not enough: the loading page can still cover the lobby after it has
    // become the current scene.
    static bool InLobby() { return GameSceneManager::IsCurrentScene(GameSceneType::LobbyScene) && !Loading::IsShow(); }
    bool ReachesLobby(double seconds = 20) { return Wait(seconds, InLobby); }
    // A failed assertion here marks the test as failed but returns only from this helper; the
    // calling test goes on.
    void CloseNickNamePopup() {  // The lobby asks a new player for a name.
        ASSERT_TRUE(Wait(5, [] { return CanvasRoot::Popups().GetCount() == 1; }));
        CanvasRoot::Popups().CloseAll();
        Pass(1);
    }
    // Counts occurrences, not lines, over the whole test so far. Tests therefore compare totals:
    // the first login counts as 1, and a later one makes it 2.
    int Logged(std::string_view text) const {
        int count = 0;
        for (size_t at = log.find(text); at != log.npos; at = log.find(text, at + 1)) ++count;
        return count;
    }

    // The persistent canvas is searched first, so its dialog wins over one in the scene's canvas.
    // Either canvas may be missing, and a popup that is not running does not count.
    static SystemPopup* Dialog() {  // The topmost dialog, or null.
        for (ViewCanvas* canvas :
             std::initializer_list<ViewCanvas*>{PersistantCanvas::Instance().Get(), CanvasRoot::Instance().Get()}) {
            auto* popup = canvas ? canvas->popups.Find<SystemPopup>() : nullptr;
            if (popup && popup->IsRunning()) return popup;
        }
        return nullptr;
    }
    // A dialog that is already open is returned at once, so confirm the old one before asking for
    // the next. "none" instead of an exception lets a comparison show that no dialog came.
    std::string NextDialog(double seconds = 20) { return Wait(seconds, Dialog) ? Dialog()->Data.Message : "none"; }
    // A dialog must be open, since the result of Dialog is dereferenced unchecked; call NextDialog
    // first. The half second afterwards lets the click take effect, so that the next query does
    // not find the same dialog.
    void Confirm(std::string_view button = "okButton") {
        Service<Pointer>().Click(*Dialog()->node.FindBelow(button));
        Pass(0.5);
    }
    // Valid only after Serve or Start, because the optional is dereferenced unchecked.
    GameServer& Server() { return backstage->Server(); }
    int64_t Role() { return OutGameClient::Role().id; }
};

TEST_F(StartTest, BootsToTheLobby) {
    std::string progress;
    Start();
    auto& listener = ClientBootstrap::Now().OnProgress;
    // The callback is set during the start, so the test waits for it to exist before wrapping it.
    // Wrapping earlier would leave nothing to pass the steps on to.
    ASSERT_TRUE(Wait(5, [&] { return static_cast<bool>(listener); }));
    // Keeps the previous listener in the capture and calls it after recording, so the intro still
    // receives each step and the start continues as usual.
    listener = [&, page = listener](EBootstrapProgress step) {
        progress += std::string(EnumName(step)) + " ";
        page(step);
    };
    ASSERT_TRUE(ReachesLobby()) << log;
    EXPECT_EQ(progress, "AppDataSetting LoadTableData SignIn LoadServerData ");
    EXPECT_EQ(OutGameClient::Role().lv, 1);
    EXPECT_FALSE(OutGameClient::Role().dailyShop.empty());
    EXPECT_GT(OutGameClient::Role().weekShop.weekMythId, 0);
    EXPECT_EQ(Service<Stage>().Loaded(), std::vector<std::string>{"LobbyScene"});
    EXPECT_FALSE(Blocker::IsShow());
    EXPECT_TRUE(data.Read("GameLog.jsonl").contains(R"("curstep":"Complete")"));

    // Two seeds, one signature from the publisher login and one token ending make 4. A lower
    // number would mean that TearDown searches for secrets that were never sent.
    EXPECT_EQ(secrets.size(), 4)
        << "a token and a signature must have been sent, or the check for leaks proves nothing";
    EXPECT_TRUE(log.contains("role_login")) << "the messages are not logged";
}

TEST_F(StartTest, CanStartWithTheSplashScreen) {
    Serve();
    Service<Stage>().Load("Scenes/SplashScene").Detach();
    EXPECT_TRUE(ReachesLobby()) << log;
    // The default differs from what a manifest would be likely to hold, so getting 7 back shows
    // that the key is not set.
    EXPECT_EQ(DynamicConfig::Get("matchTier", 7), 7);  // This path fetches no manifest.
}

TEST_F(StartTest, BackKeyAsksBeforeQuitting) {
    Start();
    ASSERT_TRUE(ReachesLobby());
    CloseNickNamePopup();
    auto ask = [&] {
        Service<Keyboard>().Press(Keyboard::Key::Back, false);
        EXPECT_EQ(NextDialog(), LocalizationManager::GetText("popup_system_quit"));
    };
    ask();
    Pass(0.5);
    // Taken while the dialog is open, because the later press aims at a point on the screen and
    // must hit where the button will appear.
    const Vec2 yes = Service<Stage>().MainCamera->ToScreen(Dialog()->node.FindBelow("yesButton")->WorldCenter());
    Confirm("noButton");
    EXPECT_FALSE(loop.Quitting());

    // The press lands on the yes button 0.4 seconds after the key and must not count as an answer.
    // The same button works when it is clicked another half second later, so the dialog is not
    // simply dead.
    Service<Keyboard>().Press(Keyboard::Key::Back, false);
    Pass(0.4);
    Service<Pointer>().Press(yes);  // Meant for what the question has just covered.
    Service<Pointer>().Release();
    Pass(0.5);
    EXPECT_FALSE(loop.Quitting());
    Confirm("yesButton");
    EXPECT_TRUE(loop.Quitting());
}

TEST_F(StartTest, NewPlayerStartsTheTutorial) {
    Start();
    auto& battle = Service<BattleEntry>();
    // The hooks are replaced after Start, as it has waited for the framework by then, but before
    // the start-up gets far enough to ask them.
    battle.isTutorialDue = [] { return true; };
    bool finished = false;
    // The coroutine refers to locals of the test, which the Wait below keeps alive until the flag
    // is set.
    battle.startTutorial = [&]() -> Task<> {
        co_await NextFrame();
        EXPECT_EQ(Controller::InGame::IsReconnectFlag(), Constants::ingame_totorial);
        MatchingHelper::PlayTutorial();
        co_await Until(InGameController::IsValid);  // The intro scene is gone by then.
        finished = true;
    };
    EXPECT_TRUE(Wait(30, [&] { return finished; })) << log;
    EXPECT_EQ(Logged("step: Complete"), 1);
}

// ---- failures -------------------------------------------------------------------------------------------------------

TEST_F(StartTest, WaitsForAServerThatComesLater) {
    // The temporary server only lends its port number and is gone after this statement, so at
    // first nothing answers there. Serve later opens the real server on the same port.
    uint16_t port = Make<WebServer>()->Port();
    Settings<ServerSettings>().address = fmt::format("http://127.0.0.1:{}", port);
    // Boots directly, because Start would create the server that has to be absent here.
    StartupScene::Boot();
    EXPECT_TRUE(Wait(20, WaitNetworkPopup::IsWaiting));
    EXPECT_EQ(CanvasRoot::Instance()->node.FindBelow("gaugeView")->Get<Gauge>()->Part(), 0);
    // The client has to keep trying for longer than a short outage, and reach the lobby without
    // any click once the server is there.
    Pass(30);
    EXPECT_FALSE(InLobby());
    Serve(port);
    EXPECT_TRUE(ReachesLobby()) << log;
    EXPECT_FALSE(WaitNetworkPopup::IsWaiting());
}

TEST_F(StartTest, FollowsTheManifestRedirect) {
    Serve();
    // Both servers share the publisher key, since the login signs with the key of the first while
    // the second has to accept the signature.
    auto other = Make<GameServer>(GameServerSettings{.publisherKey = Server().settings.publisherKey});
    // The values are text: " TRUE " must be read as true despite its spaces and capitals, "3" as
    // the number 3, and asking for "open" as a number must throw.
    Login_ManifestR manifest{.serverUrl = other->Url(), .dynamicConfig = {{"matchTier", "3"}, {"open", " TRUE "}}};
    Server().On<Login_Manifest>([&](const Login_Manifest&) { return manifest; });
    Start();
    EXPECT_TRUE(ReachesLobby()) << log;
    // No player on the first server and one on the second shows that the login itself, not just
    // the manifest request, went to the new address.
    EXPECT_EQ(Server().Players().size(), 0);
    EXPECT_EQ(other->Players().size(), 1);
    EXPECT_EQ(DynamicConfig::Get("matchTier", 2), 3);
    EXPECT_TRUE(DynamicConfig::Get("open", false));
    EXPECT_THROW(DynamicConfig::Get("open", 2), std::runtime_error);
}

TEST_F(StartTest, IgnoresARedirectToAnUnknownHost) {
    // Accepted are the own domain and its subdomains over https, with or without port and path,
    // and the loopback address over plain http.
    for (const char* known :
         {"https://tumblewarden.example", "https://audit.tumblewarden.example:8443/a", "http://127.0.0.1:80"}) {
        EXPECT_TRUE(GameFramework::MayServe(known)) << known;
    }
    // These look similar but lead elsewhere or lack a part. Text before an @ is user information,
    // so the host is what follows it; a # ends the host; and a name that merely ends in the known
    // one, without a dot before it, is another domain. The own domain over plain http and
    // addresses without scheme or host are refused too.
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
    // The player appears on the original server, so the client ignored the redirect and carried on
    // instead of failing.
    EXPECT_EQ(Server().Players().size(), 1);
}

TEST_F(StartTest, StopsWhenAnUpdateIsRequired) {
    std::string opened;
    device.browser = [&](const std::string& address) { opened = address; };
    Settings<DesktopSdkSettings>().switches["forceUpdate"] = 1;
    Start();
    EXPECT_EQ(NextDialog(), "检测到有新版本, 请跳转到应用商店下载") << log;
    // No progress step may have been logged: the check comes before the start-up proper.
    EXPECT_EQ(Logged("Intro OnProgress"), 0);
    Confirm();
    EXPECT_EQ(opened, "https://tumblewarden.example/download");
    // Confirming opens the store page but does not let the player past; the dialog is back
    // afterwards.
    EXPECT_EQ(NextDialog(), "检测到有新版本, 请跳转到应用商店下载") << log;
}

TEST_F(StartTest, ContinuesWhenPublisherInitFails) {
    Settings<DesktopSdkSettings>().answers["game-init"] = {DesktopAnswer::Fail};
    Start();
    // The pair of waits brackets the delay: the lobby is not there 29 seconds after Start, but
    // comes within the next 20 without any click.
    EXPECT_FALSE(ReachesLobby(29));
    EXPECT_TRUE(ReachesLobby()) << log;
}

TEST_F(StartTest, OffersToClearTheCacheWhenTheStartTakesAMinute) {
    // Holds the login answer back so that the start is still running when the minute is over.
    Settings<DesktopSdkSettings>().answers["user_login_show_dialog"] = {DesktopAnswer::Ok, 70};
    Start();
    Node& button = *CanvasRoot::Instance()->node.FindBelow("cacheBtn");
    // The button has to be hidden after 58 seconds and visible after 58 + 4 = 62, which brackets
    // the one-minute limit.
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
    // The server claims that a battle for one player is still open at wave 7. The client has to
    // finish it with that wave on its way to the lobby, without asking the player.
    Server().On<InGame_AlreadyGame>([](Player&, const InGame_AlreadyGame&) {
        return InGame_AlreadyGameR{.config = GDSessionConfig{.maxPlayers = 1}, .wave = 7};
    });
    Server().On<InGame_Finish>([&](Player&, const InGame_Finish& finish) { finishedAt = finish.wave; });
    Start();
    EXPECT_TRUE(ReachesLobby(6)) << log;
    EXPECT_EQ(finishedAt, 7);
}

TEST_F(StartTest, LogsInAfterNineRefusals) {
    forgedLogins = 9;
    Start();
    // Also stops at a dialog, so that a failure shows at once in the next check rather than after
    // the full time.
    EXPECT_TRUE(Wait(20, [] { return InLobby() || Dialog(); }));
    EXPECT_TRUE(InLobby()) << log;
    // Nine refused signatures and the valid tenth: each attempt fetches a new login from the
    // publisher.
    EXPECT_EQ(publisherLogins, 10);
}

// Whatever stops the start-up, its dialog returns to the intro, as often as needed.
struct StartFailure {
    const char* name;
    std::vector<std::string> dialogs;
    void (*breakIt)(StartTest&);
    void (*fixIt)(StartTest&);
};
struct StartFailureTest : StartTest, testing::WithParamInterface<StartFailure> {};

// The damage is done after Serve and before Start, so breakIt can already use the server and the
// start-up meets the fault from the beginning.
TEST_P(StartFailureTest, ReturnsToTheIntroUntilFixed) {
    const auto& [name, dialogs, breakIt, fixIt] = GetParam();
    Serve();
    breakIt(*this);
    Start();
    // Round 1 confirms without fixing, so the same dialogs must come again. Round 2 fixes the
    // cause while a dialog is still open, and its last confirmation has to lead to the lobby. With
    // two dialogs fixIt runs twice, so it must tolerate repetition.
    for (int round = 1; round <= 2; ++round) {
        for (const std::string& message : dialogs) {
            ASSERT_EQ(NextDialog(40), message) << "in round " << round << "\n" << log;
            if (round == 2) fixIt(*this);
            Confirm();
        }
    }
    EXPECT_TRUE(ReachesLobby()) << log;
}

// Each call also switches off the local settings, so that the start takes its answers from this
// provider.
KalduneSettingProvider& Studio() {
    Settings<AppDataSettings>().local = false;
    return Service<KalduneSettingProvider>();
}
void ResetStudio(StartTest&) { Studio() = {}; }

// With open set, the server reports an unfinished battle and refuses to finish it, so the start
// cannot get past it. Without it, the empty answer means that there is no battle, and the refusal
// no longer matters.
void LeaveBattleOpen(StartTest& test, bool open) {
    test.Server().On<InGame_AlreadyGame>([open](Player&, const InGame_AlreadyGame&) {
        return open ? InGame_AlreadyGameR{.config = GDSessionConfig{.sessionName = "gone"}} : InGame_AlreadyGameR{};
    });
    test.Server().On<InGame_Finish>(
        [](Player&, const InGame_Finish&) -> InGame_FinishR { throw Refusal(EErrorCode::LOADUSER_FAILED); });
}

// ServerRefuses needs no fix: a start makes 10 login attempts, so 20 forged logins last for
// exactly two rounds and the third start gets a valid one. Deleting the broken table twice is
// harmless, since removing a file that is not there only returns false.
const StartFailure StartFailures[] = {
    {"NoNetwork",
     {NetworkError},
     [](StartTest& test) { test.device.interfaces = [] { return std::vector<NetworkInterface>(); }; },
     [](StartTest& test) { test.device.interfaces = Device::ReadInterfaces; }},
    {"BrokenTable",
     {"连接服务器失败", NetworkError},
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
     ResetStudio},
    {"UnknownError",
     {NetworkError},
     [](StartTest&) { Studio().app.ErrorCode = static_cast<AppSetting::Flags>(9); },
     ResetStudio},
    {"NoTablePackages", {NetworkError}, [](StartTest&) { Studio().tables.clear(); }, ResetStudio},
    {"FailedDownload",
     {NetworkError},
     [](StartTest&) {
         // ResetStudio brings back the package but leaves this flag alone.
         Service<TableCache>().holdsAll = false;
         Studio().package.reset();
     },
     ResetStudio},
    {"PackageWithoutKey", {NetworkError}, [](StartTest&) { Studio().useDecryptDataTable = true; }, ResetStudio},
    {"BattleThatCannotEnd",
     {NetworkError},
     [](StartTest& test) { LeaveBattleOpen(test, true); },
     [](StartTest& test) { LeaveBattleOpen(test, false); }},
};
// The row's name becomes part of the test name, so it must be unique in the table and consist of
// letters, digits and underscores.
INSTANTIATE_TEST_SUITE_P(All, StartFailureTest, testing::ValuesIn(StartFailures),
                         [](const auto& one) { return one.param.name; });

TEST_F(StartTest, ShowsUpdateAndMaintenanceNotices) {
    std::string opened;
    device.browser = [&](const std::string& address) { opened = address; };
    Studio().noticeMessages = "六点再来";
    Start();
    ASSERT_TRUE(ReachesLobby()) << log;
    EXPECT_EQ(Service<Preferences>().GetText("TableVersion"), "Version1");
    EXPECT_TRUE(AppDataController::IsInternalOpen());

    // Hands the client a settings answer directly, as the start is over. This one carries only a
    // warning, which has to offer the update without ending the game.
    AppDataController::Accept({.WarningCode = AppSetting::Flags::Version_ToLower}).Detach();
    Pass(1);
    Service<Keyboard>().Press(Keyboard::Key::Back, false);  // The back key must not close the popup.
    Pass(1);
    Service<Pointer>().Click(*CanvasRoot::Instance()->node.FindBelow("updateButton"));
    Pass(1);
    EXPECT_EQ(opened, Settings<AppDataSettings>().store);

    // The same notice did not stop the start above, but with a default answer it is shown, and
    // confirming it quits.
    AppDataController::Accept({}).Detach();
    EXPECT_EQ(NextDialog(), "六点再来");
    Confirm();
    EXPECT_TRUE(loop.Quitting());
}

TEST_F(StartTest, JoinsTheRoomOfAnInvitationLinkOnce) {
    struct Case {
        const char *link, *joined;
    };
    // A new player may not play wave group 2 yet, and there is no group 7 to play.
    for (const Case& one : {Case{"11234", "11234"}, {"1234", "11234"}, {"21234", ""}, {"71234", ""}, {"x1234", ""}}) {
        SCOPED_TRACE(one.link);
        auto& kept = Service<Preferences>();
        kept.SetInt("s_login_state", 1);  // Also signals a saved login, but there is no token.
        kept.SetText("s_login_room", one.link);
        // The first case boots the client; the later ones return to the intro, so that the
        // start-up reads the stored link again in the same client.
        GameSceneManager::ClearLoadScene();
        if (backstage)
            GameSceneManager::ChangeScene(GameSceneType::IntroScene);
        else
            Start();
        Pass(1);
        std::string joined;
        // Registered after the first second because the first case has no server before Start.
        // Refusing the room keeps the player out of it, so each case ends in the lobby.
        Server().On<InGame_GetRoomInfo>([&](Player&, const InGame_GetRoomInfo& command) -> InGame_GetRoomInfoR {
            joined = command.roomId;
            throw Refusal(EErrorCode::ROOM_NOT_FOUND);
        });
        EXPECT_TRUE(ReachesLobby()) << log;
        EXPECT_EQ(joined, one.joined);
        // The link is erased even if it was invalid or the room refused, or the next start would
        // try to join again.
        EXPECT_EQ(kept.GetText("s_login_room"), "");
    }
}

TEST_F(StartTest, DiscardsAnExpiredLoginToken) {
    Service<Preferences>().SetInt("s_login_state", 1);
    Service<Preferences>().SetText("s_login_token", "of long ago");
    Start();
    EXPECT_TRUE(ReachesLobby()) << log;
    // Reaching the lobby alone could also mean that the stored token was never looked at; this
    // line shows that the saved login was tried first.
    EXPECT_TRUE(log.contains("start sLogin code"));
}

TEST_F(StartTest, ReloadsMailOnPush) {
    Start();
    ASSERT_TRUE(ReachesLobby());
    auto& mails = OutGameClient::Instance().MailList;
    // A made-up mail marks the list: once it has gone, the list has been loaded from the server
    // again.
    mails = {{.id = 5}};
    Server().Push(Role(), RMail_NewMailNotify{});
    EXPECT_TRUE(Wait(5, [&] { return mails.empty() || mails[0].id != 5; }));
}

TEST_F(StartTest, QueuesTheOffersThatCanBeBought) {
    Start();
    ASSERT_TRUE(ReachesLobby());
    auto& role = OutGameClient::Role();
    auto& queue = LobbyPopupScheduler::Instance();
    // This entry never finishes, so whatever is queued after it stays there and can be counted.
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
    // Sold-out offers do not count by themselves, but one that is left brings all packages: with
    // the first of two sold out, both still pop up. Skins get their turn only when no package is
    // left, and a repeated skin counts once. A product missing from the tables silences the whole
    // push, even though the first one could be bought.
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
            // A count of 99 is far above the limit of 1 and marks the product as sold out; 0
            // leaves it available.
            push.shopProductItems.push_back({id, std::ranges::count(one.soldOut, id) ? 99 : 0, now});
        }
        // The queue keeps growing from case to case because nothing leaves it, so only the
        // difference belongs to this push.
        size_t before = queue.QueueLength();
        Server().Push(Role(), push);
        Pass(1);
        EXPECT_EQ(queue.QueueLength() - before, one.popups);
        // The offer is recorded in the role even if no popup was queued for it.
        EXPECT_TRUE(role.GetShopTriggerItem(one.offers.back()));
    }
    EXPECT_TRUE(role.config.isTriggered);
}

// The reason that the server gives when it closes the session, and the dialog that the client has
// to make of it.
struct ServerClose {
    const char *name, *why, *title, *message;
};
struct ServerCloseTest : StartTest, testing::WithParamInterface<ServerClose> {};

TEST_P(ServerCloseTest, ShowsTheReasonAndQuits) {
    Start();
    ASSERT_TRUE(ReachesLobby());
    Server().End(Role(), GetParam().why);
    EXPECT_EQ(NextDialog(), GetParam().message);
    EXPECT_EQ(Dialog()->Data.Title, GetParam().title);
    // The dialog must wait for the player; only the confirmation quits.
    Pass(5);
    EXPECT_FALSE(loop.Quitting());
    Confirm();
    EXPECT_TRUE(loop.Quitting());
}

// The first reason contains the words for both a kick and a maintenance, and has to be shown as a
// kick. An announcement has no title of its own: its text is shown unchanged under a general
// title.
const ServerClose ServerCloses[] = {
    {"Kick", "kick, server stopped", "掉线", "已离线，请重新登录！！！"},
    {"Redirect", "redirect", "账号重复登录", "您的账号在其他地方重复登录，点击退出！！！"},
    {"Maintenance", "server stopped", "游戏维护", "游戏维护中，点击退出！！！"},
    {"AnnouncedMaintenance", "服务器正在停机维护中，六点再来", "提示", "服务器正在停机维护中，六点再来"},
    {"Full", "session busy", "游戏拥挤", "当前登陆人数过多，服务器拥挤，请稍后再试！！！"},
};
INSTANTIATE_TEST_SUITE_P(All, ServerCloseTest, testing::ValuesIn(ServerCloses),
                         [](const auto& one) { return one.param.name; });

TEST_F(StartTest, ReportsADuplicateLogin) {
    Start();
    ASSERT_TRUE(ReachesLobby());
    // Plays the second device: it connects to the same server with a fresh token for the same
    // role, which makes the server end the first session.
    auto elsewhere = Make<Sender>();
    elsewhere->options.url = Server().Url();
    elsewhere->Connect({.token = Server().Admit(*Server().Look(Role())).roleToken}).Detach();
    EXPECT_EQ(NextDialog(), "您的账号在其他地方重复登录，点击退出！！！");
    Pass(10);
    EXPECT_EQ(Logged("step: Game.Login"), 1) << "the two devices must not keep kicking each other";
    Confirm();
    EXPECT_TRUE(loop.Quitting());
}

TEST_F(StartTest, ShowsTheBanReason) {
    forgedLogins = 9;  // Only the last attempt learns of the ban.
    Serve();
    // The account has to exist before the client starts, so that its login finds the ban. The end
    // lies an hour ahead, so the ban is still in force throughout the test.
    Server().Enroll("vemmel-mix", PlayerName).file.ban = {.reason = "使用外挂",
                                                          .endTime = DateTime::UtcNow().UnixSeconds() + 3600};
    Start();
    EXPECT_EQ(NextDialog(), "使用外挂") << log;
    Pass(15);  // The dialog stays open.
    ASSERT_TRUE(Dialog());
    Confirm();
    EXPECT_TRUE(loop.Quitting());
}

TEST_F(StartTest, LogsInAgainWhenTheConnectionIsLost) {
    Start();
    ASSERT_TRUE(ReachesLobby());
    // A completed login replaces the role object, so a changed address shows that one has
    // happened, and an unchanged one that the old data is still in use.
    auto* before = &OutGameClient::Role();
    auto isReachable = [&] {
        // The optional tells a missing answer from a negative one. The wait of 4 seconds outlasts
        // the ping's limit of 3, because the coroutine refers to these locals and must finish
        // before they go.
        std::optional<bool> is;
        auto ask = [&]() -> Task<> { is = co_await LoginController::IsPingOk(3); };
        ask().Detach();
        EXPECT_TRUE(Wait(4, [&] { return is.has_value(); }));
        return is.value_or(false);
    };
    EXPECT_TRUE(isReachable());
    connectionsAreCut = true;
    EXPECT_FALSE(isReachable());
    Pass(27);
    EXPECT_EQ(&OutGameClient::Role(), before);  // Screens keep using the old data.
    connectionsAreCut = false;
    EXPECT_TRUE(Wait(20, [&] { return &OutGameClient::Role() != before; })) << log;
    Pass(5);
    EXPECT_TRUE(isReachable());
    EXPECT_TRUE(InLobby());
    EXPECT_FALSE(Dialog());
    EXPECT_FALSE(WaitNetworkPopup::IsWaiting());
    // The new login reuses the publisher credential from the start and does not bother the player
    // again.
    EXPECT_EQ(publisherLogins, 1);
}

TEST_F(StartTest, RecoversWhenTheConnectionIsLostDuringALogin) {
    Start();
    ASSERT_TRUE(ReachesLobby());
    connectionsAreCut = true;
    Settings<DesktopSdkSettings>().answers["user_login_show_dialog"] = {DesktopAnswer::Ok,
                                                                        25};  // Outlasts the session.
    // The task is kept rather than detached, so that the test can see when this login has ended.
    Task<bool> login = LoginController::Login();
    ASSERT_TRUE(Wait(90, [&] { return login.Finished(); }));
    ASSERT_EQ(Logged("Socket OnClose"), 1) << log;

    // The login ended while the network was gone, so nobody asks for another; the client has to
    // recover by itself.
    connectionsAreCut = false;
    EXPECT_TRUE(Wait(30, [this] { return Logged("step: Game.Login") == 2; })) << log;
}

TEST_F(StartTest, RecoversWhenAFailedLoginHasEndedTheOldSession) {
    Start();
    ASSERT_TRUE(ReachesLobby());
    // Refuses exactly one login: the counter is at 1 for the first and at 0 or below for later
    // ones. The failed one is not repeated by the test, so the second completed login must come
    // from the client.
    int refusals = 1;
    Server().On<Role_Login>([&](Player&, const Role_Login&) {
        if (refusals-- > 0) throw Refusal(EErrorCode::LOADUSER_FAILED);
    });
    LoginController::Login().Detach();
    EXPECT_TRUE(Wait(10, [this] { return Logged("step: Game.Login") == 2; })) << log;
}

TEST_F(StartTest, RecoversWhenTheNextSessionIsLostAtOnce) {
    Start();
    ASSERT_TRUE(ReachesLobby());
    Server().End(Role(), "for no reason");
    // The short limits keep the test's own login close behind the loss, before the client's silent
    // recovery has settled matters.
    ASSERT_TRUE(Wait(1, [this] { return Logged("Socket OnClose") == 1; }));
    LoginController::Login().Detach();
    ASSERT_TRUE(Wait(1, [this] { return Logged("step: Game.Login") == 2; })) << log;
    // The second loss hits a session that has only just begun, and the third login has to come
    // without any help from the test.
    Server().End(Role(), "for no reason");
    EXPECT_TRUE(Wait(20, [this] { return Logged("step: Game.Login") == 3; })) << log;
}

TEST_F(StartTest, ShowsEveryErrorInTurn) {
    Start();
    ASSERT_TRUE(ReachesLobby());
    for (int i = 0; i < 2; ++i) GameErrorHandler::ShowServerNetworkErrorAndIntro();  // Identical ones share a dialog.
    // This error arrives while the first dialog is open. It has to wait its turn and must not be
    // lost when the first confirmation leads to the intro.
    Server().End(Role(), "other login");
    Pass(1);
    EXPECT_EQ(NextDialog(), NetworkError);
    Confirm();
    Pass(10);
    ASSERT_EQ(NextDialog(), "您的账号在其他地方重复登录，点击退出！！！");
    EXPECT_EQ(Logged("step: Game.Login"), 1) << "a login would kick the other device";
    Confirm();
    EXPECT_TRUE(loop.Quitting());
}

TEST_F(StartTest, SecondChangeToTheIntroSupersedesTheFirst) {
    Start();
    // Tries gaps of 0 to 8 frames, that is 0 to 200 ms, so the second change meets the first at
    // different stages of its work.
    for (int gap = 0; gap < 9; ++gap) {
        ASSERT_TRUE(ReachesLobby());
        Pass(3);
        Loading::Show<LoadingPage>();
        GameErrorHandler::ShowInGameNetworkErrorAndIntro();
        for (int frame = 0; frame < gap; ++frame) loop.Step(RealMs(25));
        GameErrorHandler::ShowInGameNetworkErrorAndIntro();
        ASSERT_TRUE(ReachesLobby()) << gap << " frames apart";
        // Exactly one scene may remain; a leftover from the superseded change would show up in
        // this list.
        EXPECT_EQ(Service<Stage>().Loaded(), std::vector<std::string>{"LobbyScene"});
    }
}

TEST_F(StartTest, FailedChangeToTheIntroOffersARetry) {
    Start();
    ASSERT_TRUE(ReachesLobby());
    // Incomplete JSON stands in for the intro scene, so loading it fails until the file is
    // deleted.
    data.Write("Content/Scenes/IntroScene.json", "{");
    GameSceneManager::ChangeScene(GameSceneType::IntroScene);
    ASSERT_EQ(NextDialog(), NetworkError);
    std::filesystem::remove(data.path / "Content/Scenes/IntroScene.json");
    Confirm();
    EXPECT_TRUE(ReachesLobby()) << log;
}

TEST_F(StartTest, ConcurrentRequestsShareOneLogin) {
    Start();
    ASSERT_TRUE(ReachesLobby());
    // Three failed requests and a closed connection all call for a login. One for the start and
    // one shared by all of them make 2.
    for (int i = 0; i < 3; ++i) LoginController::HandleErrorCode(RpcCode::Canceled);
    Server().End(Role(), "for no reason");
    Pass(10);
    EXPECT_EQ(Logged("step: Game.Login"), 2);

    // The explicit login makes the silent one superfluous, so the total rises by one, to 3, and
    // not by two.
    LoginController::HandleErrorCode(RpcCode::Canceled);
    LoginController::Login().Detach();  // Finishes before the silent re-login starts.
    Pass(10);
    EXPECT_EQ(Logged("step: Game.Login"), 3);
}

TEST_F(StartTest, RenewsARefusedPublisherCredential) {
    Start();
    ASSERT_TRUE(ReachesLobby());
    // Set after the start, so that the first login is valid and the next one is refused.
    forgedLogins = 1;
    LoginController::Login().Detach();
    Pass(1);
    Server().End(Role(), "for no reason");
    Pass(10);
    EXPECT_EQ(Logged("step: Game.Login"), 2);
    // One login for the start, one that is refused and one to replace it make 3. Reusing the
    // refused credential would leave the number at 2.
    EXPECT_EQ(publisherLogins, 3);
    EXPECT_TRUE(log.contains(Server().Url() + " refuses the login")) << "the terminal names the server";
}

TEST_F(StartTest, KeepsTheRecordWhileReloginFails) {
    Start();
    ASSERT_TRUE(ReachesLobby());
    int64_t role = Role();
    // Refuses each login from here on, so the client stays in the state between an ended session
    // and a new one.
    Server().On<Role_Login>([](Player&, const Role_Login&) { throw Refusal(EErrorCode::LOADUSER_FAILED); });
    Server().End(role, "for no reason");
    ASSERT_TRUE(Wait(20, [this] { return Logged("_tryReLogin fail") >= 2; })) << log;
    EXPECT_EQ(Role(), role);  // An empty record would be drawn and saved.
    EXPECT_FALSE(Dialog());
}

TEST_F(StartTest, RequestsMadeDuringAReloginSucceed) {
    Start();
    ASSERT_TRUE(ReachesLobby());
    Server().End(Role(), "for no reason");
    // The second authentication shows that the new login has begun but need not be complete. A
    // request sent in this gap has to wait for it instead of failing.
    ASSERT_TRUE(Wait(10, [this] { return Logged("step: AuthUser") == 2; })) << log;
    auto call = Send(Role_SetCustomData{"early", "1"});
    ASSERT_TRUE(Wait(10, [&] { return call.Finished(); }));
    EXPECT_EQ(OutGameClient::Role().GetCustomData("early"), "1") << log;
}

TEST_F(StartTest, HandlesABackgroundCloseOnResume) {
    Start();
    ASSERT_TRUE(ReachesLobby());
    Service<Stage>().AppPause(true);
    Server().End(Role(), "kick");
    // A dialog must not open while the game is paused, but the reason for the close has to be kept
    // until the resume.
    Pass(5);
    EXPECT_FALSE(Dialog());
    Service<Stage>().AppFocus(true);  // A desktop sends the focus before the resume.
    Service<Stage>().AppPause(false);
    EXPECT_EQ(NextDialog(), "已离线，请重新登录！！！");
}

TEST_F(StartTest, ContinuesAfterTheComputerWasAsleep) {
    Start();
    ASSERT_TRUE(ReachesLobby());
    // A single step of 30 hours takes both clocks from noon to 18:00 on the next day, so a
    // midnight lies within it and the old session has had no traffic.
    loop.Step(RealSeconds(TimeSpan::Hours(30).TotalSeconds()));
    Pass(30);
    EXPECT_TRUE(InLobby() && !Dialog()) << log;
    // The client's clock has to agree with China time to within a second, although no frames ran
    // during the jump.
    EXPECT_NEAR((TimeHelper::CurrentTime() - DateTime::UtcNow().ToChina()).TotalSeconds(), 0, 1);
}

TEST_F(StartTest, ConnectionThatReturnsInTheBackgroundHidesTheWaitPopup) {
    Start();
    ASSERT_TRUE(ReachesLobby());
    connectionsAreCut = true;
    device.interfaces = [] { return std::vector<NetworkInterface>(); };  // As while the Wi-Fi is off.
    ASSERT_TRUE(Wait(30, WaitNetworkPopup::IsWaiting));
    Service<Stage>().AppPause(true);
    connectionsAreCut = false;
    device.interfaces = Device::ReadInterfaces;
    Pass(10);
    Service<Stage>().AppPause(false);
    // The network came back while the game was paused, so the popup must also go away without a
    // change that happens after the resume.
    EXPECT_TRUE(Wait(10, [] { return !WaitNetworkPopup::IsWaiting(); })) << log;
}

// ---- errors that reach the player in the lobby ----------------------------------------------------------------------

enum class Then { Lobby, Intro, Quit };
// What sets off the error, which dialog it shows and where the player ends up.
struct LobbyError {
    const char* name;
    void (*cause)();
    const char* dialog;  // The text key, or null for no dialog.
    Then then;
};
struct LobbyErrorTest : StartTest, testing::WithParamInterface<LobbyError> {};

TEST_P(LobbyErrorTest, ShowsItsDialogAndContinues) {
    const auto& [name, cause, dialog, then] = GetParam();
    Start();
    ASSERT_TRUE(ReachesLobby());
    CloseNickNamePopup();
    cause();
    // Without a dialog, "none" is expected, which takes the full 3 seconds to establish.
    ASSERT_EQ(NextDialog(3), dialog ? LocalizationManager::GetText(dialog) : "none");
    if (dialog) Confirm();
    EXPECT_EQ(loop.Quitting(), then == Then::Quit);
    if (then == Then::Quit) return;
    // The lobby is still the current scene at this moment, so without the pause the next check
    // could succeed before a return to the intro has begun.
    Pass(10);
    EXPECT_TRUE(ReachesLobby()) << log;
    // A return to the intro runs the whole start-up again and completes it a second time; staying
    // in the lobby leaves the count at 1.
    EXPECT_EQ(Logged("step: Complete"), then == Then::Intro ? 2 : 1);
}

// Builds the login options only to get at the client's own disconnect callback, and calls it as
// the account connection would.
void Disconnect(KalduneWebSocketCloseDescription why) {
    AccountLogin::CreateLoginOption().callback.onDisconnect(why, false).Detach();
}

constexpr const char* NetworkErrorKey = "popup_system_network_server_error_intro";
const LobbyError LobbyErrors[] = {
    {"NoMate",
     [] {
         GameErrorHandler::OnErrorAsync(1002).Detach();
         LobbyPopupScheduler::Instance().RunQueue().Detach();  // The lobby does this when it is entered.
     },
     "system_popup_matching_canceled", Then::Lobby},
    {"UnknownBattleError", [] { GameErrorHandler::OnErrorAsync(10000).Detach(); }, nullptr, Then::Intro},
    {"BattleConnection", [] { GameErrorHandler::OnErrorAsync(-1).Detach(); }, NetworkErrorKey, Then::Intro},
    {"BattleEndsSlowly", GameErrorHandler::ShowInGameNetworkError, NetworkErrorKey, Then::Intro},
    {"AccountUnreachable", [] { GameErrorHandler::OnLoginError(KalduneErrorCode::FailedConnect); },
     "popup_system_network_error", Then::Intro},
    {"AccountKicked", [] { Disconnect(KalduneWebSocketCloseDescription::Kickout); },
     "popup_system_network_server_error", Then::Quit},
    {"AccountWithdrawn",
     [] {
         // This flag is the only difference from AccountKicked: the same kick must then neither
         // show a dialog nor quit.
         AccountLogin::IsRequestWithdwal() = true;
         Disconnect(KalduneWebSocketCloseDescription::Kickout);
     },
     nullptr, Then::Lobby},
};
INSTANTIATE_TEST_SUITE_P(All, LobbyErrorTest, testing::ValuesIn(LobbyErrors),
                         [](const auto& one) { return one.param.name; });

}  // namespace
