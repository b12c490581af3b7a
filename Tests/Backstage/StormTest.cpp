// Fault injection on whole clients. A monkey taps whatever it can reach, in the lobby, the shop, tutorials and battles,
// while connections are cut, delayed and refused, the servers restart and refuse requests, the publisher fails, clocks
// jump, disks fill up and the game is closed. Afterwards a patient player must get back to the lobby, with nothing lost
// or paid twice, and the server's record must hold whatever a result popup has shown.
//
// It runs a fixed list of seeds. STORM_SEEDS=100-199 runs those instead, and STORM_LOG=1 prints the full log.
//
// A seed replays exactly, except for ports, keys, order ids and session numbers, which affect nothing. The sockets are
// real, so this relies on loopback delivering immediately, which Linux does. Other hosts are out of reach, because
// looking up their names takes a varying number of frames.
#include <gtest/gtest.h>

#include <set>

#include "Backstage/BattleLedger.h"
#include "Backstage/Client.h"
#include "Battle/Field/Board.h"
#include "Data/TableInfo.h"
#include "Data/Tables/Items.h"
#include "Data/Tables/Shops.h"
#include "Data/Tables/Waves.h"
#include "Engine/Draw/Screen.h"
#include "Engine/Files.h"
#include "Engine/Preferences.h"
#include "Engine/Random.h"
#include "Engine/TempFolder.h"
#include "Engine/Ui/Button.h"
#include "Engine/Ui/Keyboard.h"
#include "Engine/Web/Faults.h"
#include "Framework/Signals.h"
#include "Framework/Ui/Blocker.h"
#include "Framework/Ui/WaitNetworkPopup.h"
#include "Mutator.h"
#include "OutGame/RewardController.h"
#include "Rpc/Sender.h"
#include "Screens/Lobby/LobbyRules.h"
#include "Screens/Tutorial/TutorialObject.h"
#include "Screens/Tutorial/TutorialRunner.h"
#include "Seeds.h"
#include "Server/GameServer.h"
#include "Session/SessionLauncher.h"
#include "Support/LookCheck.h"
#include "TimeZone.h"

namespace {

constexpr RealSeconds FrameTime{0.05};
constexpr RealSeconds StormLasts{100};
constexpr RealSeconds RecoveryLimit{240};
constexpr RealSeconds PlaysOn{10};       // A battle that outlasts the storm is ended after this time.
constexpr RealSeconds Rests{20};         // Idle time in the lobby; longer than any connection timeout.
constexpr RealSeconds BattleEvery{15};   // The mean idle time in the lobby before the next battle.
constexpr RealSeconds RouterIsDown{25};  // Longer than a session with the game server survives.
constexpr RealSeconds Patience{30};      // After the storm, the longest time without anything to tap.
constexpr int64_t Hour = 3600'000'000;   // In microseconds, like the next one.
constexpr int64_t BeforeMidnight = 1'800'028'740'000'000;  // One minute before a day begins.
constexpr const char* TimeZones[] = {"UTC0", "CST-8", "EST5", "XXX-14"};

// The errors that a storm may log. Any other is an escaped exception or a content error.
constexpr std::string_view ExpectedErrors[] = {
    "connecting again: ",
    "the game server ends the session: ",
    "No space left on device",
    ": connection refused",  // HTTP requests.
    ": Empty reply from server",
    ": the connection was cut",
    ": no answer in time",
    "canceled",  // The request ended with its session.
    "offline",
    "rror: storm",  // A refusal.
    "no video: ",
    "unawaited task: preload_ad failed",  // The player left the screen that wanted a video.
    "播放器负载故障",                     // The game server did not return the players.
    "设置房间名失败",                     // The game server was not told that a friend room was created, or closed.
    "解散房间失败",
    "网络中断..",
    "重新连接未知错误.",  // The game server did not confirm an abandoned battle.
};

// Log lines that differ between runs: ports, temporary folders, secret order ids and wall-clock timings.
constexpr std::string_view MachineSpecific[] = {
    "127.0.0.1:", "No space left", "支付平台订单", "Execution Time", "表csv", "表 Initialize",
};

struct Dice : Mutator {
    explicit Dice(uint32_t seed) { random.seed(seed); }
    bool OneIn(size_t count) { return Below(count) == 0; }
    // Call it every frame.
    bool Every(RealSeconds mean) { return OneIn(static_cast<size_t>(mean.value / FrameTime.value)); }
    template <class List>
    auto Pick(const List& list) {
        return list[Below(std::size(list))];
    }
};

// ---- player actions, run in the client's loop -----------------------------------------------------------------------

void TapAt(Vec2 point) { Service<Pointer>().Press(point), Service<Pointer>().Release(); }

// Returns false if the button is hidden or covered. A tap would then hit something else.
bool Tap(const Node& view, std::string_view button) {
    std::optional<Vec2> point = TapPoint(*view.FindBelow(button));
    if (point) TapAt(*point);
    return point.has_value();
}

bool AnswerDialog(bool yes) {
    SystemPopup* dialog = Client::Dialog();
    return dialog && Tap(dialog->node, dialog->Data.OnOk ? "okButton" : yes ? "yesButton" : "noButton");
}

Vec2 Anywhere(Dice& dice) {
    const Screen& screen = Service<Screen>();
    size_t x = dice.Below(static_cast<size_t>(screen.Width())), y = dice.Below(static_cast<size_t>(screen.Height()));
    return Vec2(x, y);
}

template <class T>
std::vector<T*> AllRunning() {
    auto all = Service<Stage>().FindAll<T>();
    std::erase_if(all, [](const T* one) { return !one->Running(); });
    return all;
}

void TapAButton(Dice& dice) {  // Once or, impatiently, up to three times.
    constexpr int Tries = 6;   // Many buttons are covered.
    std::vector<Button*> buttons = AllRunning<Button>();
    std::optional<Vec2> at;
    for (int tries = 0; tries < Tries && !at && !buttons.empty(); ++tries) at = TapPoint(dice.Pick(buttons)->node);
    Vec2 point = at.value_or(Anywhere(dice));
    for (size_t taps = dice.OneIn(5) ? 1 + dice.Below(3) : 1; taps > 0; --taps) TapAt(point);
}

void UseTheBoard(Dice& dice) {  // Taps and drags units.
    auto cells = AllRunning<BoardCellObject>();
    if (cells.empty()) return TapAButton(dice);
    Pointer& pointer = Service<Pointer>();
    pointer.Press(dice.Pick(cells)->node);
    if (dice.OneIn(2)) pointer.Move(Anywhere(dice));
    dice.OneIn(8) ? pointer.Cancel() : pointer.Release();
}

bool CanTap() {
    return std::ranges::any_of(AllRunning<Button>(), [](const Button* one) { return TapPoint(one->node).has_value(); });
}

void RandomInput(Dice& dice) {
    size_t what = dice.Below(40);
    if (what < 2)
        Service<Keyboard>().Press(Keyboard::Key::Back);
    else if (what < 6)
        AnswerDialog(dice.OneIn(4));
    else if (what < 32)
        TapAButton(dice);
    else
        UseTheBoard(dice);
}

bool IsIdleInLobby() {
    return GameSceneManager::IsCurrentScene(GameSceneType::LobbyScene) && OutGameClient::IsLoggedIn() &&
           !GameSession::Current() && !Client::Dialog() && !Loading::IsShow() && !Blocker::IsShow() &&
           !WaitNetworkPopup::IsWaiting() && !TutorialRunner::IsRunningTutorial() &&
           PersistantCanvas::Pages().GetCount() == 0 && PersistantCanvas::Popups().GetCount() == 0 &&
           CanvasRoot::Pages().GetCount() == 1 && CanvasRoot::Popups().GetCount() == 0;
}

std::string WhatIsOnTop() {  // The path of the node that the last tap hit.
    std::string path;
    for (const Node* node = Service<Pointer>().Last().hit.Get(); node; node = node->Parent()) {
        path = "/" + node->name + path;
    }
    return path;
}

std::string Situation() {
    SystemPopup* dialog = Client::Dialog();
    GameSession* session = GameSession::Current();
    const ViewBase* popup = CanvasRoot::IsValid() ? CanvasRoot::Popups().GetCurrent() : nullptr;
    return fmt::format(
        "in {}, logged in: {}, session: {}, loading: {}, blocked: {}, waiting: {}, popup: {}, dialog: {}, at {}",
        EnumName(GameSceneManager::CurrentType()), OutGameClient::IsLoggedIn(),
        session ? EnumName(session->GetGameState()) : "none", Loading::IsShow(), Blocker::IsShow(),
        WaitNetworkPopup::IsWaiting(), popup ? popup->Type().name : "none", dialog ? dialog->Data.Message : "none",
        WhatIsOnTop());
}

// ---- fault injection for one machine --------------------------------------------------------------------------------

void SetNetwork(bool up) {
    Service<Device>().interfaces = [up] {
        return std::vector<NetworkInterface>{{.kind = NetworkInterface::Kind::Wireless, .up = up}};
    };
}

Fault RefuseOtherHosts(ConnectionStep, std::string_view url) { return {.cut = !url.contains("//127.0.0.1:")}; }

void ChangeConnections(Dice& dice, uint16_t gamePort) {
    constexpr FaultOdds Kinds[] = {
        {},
        {},
        {.delayed = 0.02, .longestDelay = RealSeconds(1)},
        {.refused = 0.3, .cut = 0.002, .delayed = 0.01, .longestDelay = RealSeconds(12)},
        {.refused = 0.5, .cut = 0.1, .delayed = 0.3, .longestDelay = RealSeconds(3)},
        {.refused = 1, .cut = 1},
    };
    SetNetwork(!dice.OneIn(12));
    FaultPlan game = SeededFaults(dice.random(), dice.Pick(Kinds));
    FaultPlan relay = SeededFaults(dice.random(), dice.OneIn(2) ? dice.Pick(Kinds) : FaultOdds{});
    Service<Faults>().plan = [=, port = fmt::format(":{}/", gamePort)](ConnectionStep step, std::string_view url) {
        Fault refused = RefuseOtherHosts(step, url);
        return refused.cut ? refused : (url.contains(port) ? game : relay)(step, url);
    };
}

void ChangePublisher(Dice& dice) {
    using enum DesktopAnswer;
    constexpr DesktopAnswer Answers[] = {Ok, Ok, Ok, Fail, Cancel};
    for (const char* action :
         {"user_login_show_dialog", "preload_ad", "show_ad", "show-pay-dialog", "user-share-by-view"}) {
        Settings<DesktopSdkSettings>().answers[action] = {dice.Pick(Answers), static_cast<float>(dice.Below(4))};
    }
}

void ChangeClockAndDisk(Dice& dice) {
    if (dice.Every(RealSeconds(40))) {
        int64_t hours = static_cast<int64_t>(dice.Below(61)) - 30;
        Log::Info("storm: the clock is {} hours off", hours);
        Loop().SetUtcMicroseconds(BeforeMidnight + hours * Hour);
    }
    if (dice.Every(RealSeconds(10))) Service<Faults>().diskIsFull = dice.OneIn(2);
}

void ClearFaults() {  // The clock stays wrong.
    Service<Faults>() = {.plan = RefuseOtherHosts};
    Service<Stage>().AppPause(false);
    SetNetwork(true);
    Settings<DesktopSdkSettings>().answers.clear();
}

// ---- one seed -------------------------------------------------------------------------------------------------------

// A refused result is answered and so lost, and unreported waves aren't paid.
bool MayRefuse(std::string_view command) {
    return !command.contains("login") && command != WireName<Role_SaveConfig>() &&
           command != WireName<InGame_AlreadyGame>() && command != WireName<InGame_ClearWave>() &&
           command != WireName<InGame_Finish>();
}

enum class Players { Beginners, Samples, TutorialA, TutorialB };

Players PlayersOf(uint32_t seed) {
    using enum Players;
    constexpr Players Kinds[] = {Beginners, Samples, Beginners, Samples, TutorialA, Samples, Beginners, TutorialB};
    return Kinds[seed / 2 % std::size(Kinds)];
}

class Storm {
  public:
    explicit Storm(uint32_t seed) : players(PlayersOf(seed)), dice(seed), participants(1 + seed % 2) {
        Service<Assets>().AddContent();
        TableSheetHelper::LoadTable();
        Service<Random>().Seed(seed);
        serverLoop.SetUtcMicroseconds(BeforeMidnight);
        LiveInTimeZone(dice.Pick(TimeZones));
        // Without tutorials there is no plan B, whose battles never end without their script.
        data.Write("Server/settings.json", fmt::format(R"({{"samplePlayers": {}, "tutorialB": {}}})",
                                                       players == Players::Samples, players == Players::TutorialB));
        StartServers(0, 0);
        for (size_t i = 0; i < participants.size(); ++i) {
            participants[i].name = fmt::format("player{}", i + 1);
            Boot(participants[i]);
        }
    }

    void Play() {
        RealSeconds begins(dice.OneIn(3) ? 0 : 12);  // During start-up, or once the first battle runs.
        while (Now() < begins + StormLasts) {
            bool stormActive = Now() >= begins;
            if (stormActive) ChangeClockAndDisk(dice);
            if (stormActive && dice.Every(RealSeconds(20))) refuses = dice.OneIn(3);
            if (dice.Every(RealSeconds(30))) SendMails();
            if (dice.Every(RealSeconds(20))) PayForSubscription(participants[dice.Below(participants.size())]);
            if (stormActive && dice.Every(RealSeconds(80))) CutSharedRouter();
            if (stormActive && dice.Every(RealSeconds(200)) && !Service<Faults>().diskIsFull) RestartServers();
            Step([&](Participant& participant) {
                if (stormActive) InjectFaults();
                if (dice.Every(BattleEvery) && IsIdleInLobby()) StartBattle();
                if (dice.Every(RealSeconds(0.25))) RandomInput(dice);
                if (participant.client->Plays() && dice.Every(RealSeconds(40))) EndBattle();
            });
        }

        Log::Info("storm: it is over");
        refuses = false;
        ClearFaults();
        for (Participant& participant : participants) {
            participant.client->Do(ClearFaults);
            participant.busyAt = participant.stoppedAt = participant.couldTapAt = Now();
        }
        auto rests = [&](const Participant& participant) { return Now() > participant.busyAt + Rests; };
        for (RealSeconds limit = Now() + RecoveryLimit; Now() < limit && !std::ranges::all_of(participants, rests);) {
            Step([&](Participant& participant) { Recover(participant); });
        }
        for (Participant& participant : participants) {
            if (rests(participant))
                ExpectConsistent(participant);
            else
                ADD_FAILURE() << participant.name << " is stuck " << participant.client->Do(Situation);
        }
    }

    std::vector<std::string> transcript;  // Every log line with its time.

  private:
    struct Participant {
        std::string name;
        std::unique_ptr<Client> client;
        RealSeconds busyAt, stoppedAt;  // When the player was last not idle in the lobby, and last not playing.
        RealSeconds couldTapAt;
        bool missesGoods = false;  // A delivery of paid goods has failed in this run of the game.
        bool seesResult = false;
        std::vector<GameResultParam> results;  // What the result popups have shown.
    };
    struct Account {
        BattleLedger battles;
        std::set<std::string> paidOrders;
        std::set<int64_t> subscriptionMails;
    };

    RealSeconds Now() const { return serverLoop.RealTime(); }
    uint16_t GamePort() const {
        std::string url = servers->game->Url();
        return static_cast<uint16_t>(std::stoi(url.substr(url.rfind(':') + 1)));
    }

    void StartServers(uint16_t gamePort, uint16_t relayPort) {
        servers.emplace(data.path / "Server", gamePort, relayPort);
        servers->game->newSeed = SeededRolls(static_cast<int32_t>(dice.random()) & INT32_MAX);
        servers->game->beforeCommand = [this](std::string_view command) {
            if (refuses && MayRefuse(command) && dice.OneIn(10)) throw Refusal(EErrorCode::UNKOWN_ERROR, "storm");
        };
    }

    void RestartServers() {
        Log::Info("storm: the servers restart");
        uint16_t gamePort = GamePort(), relayPort = servers->relay.Port();
        servers.reset();
        serverLoop.Step(FrameTime);  // Frees the ports.
        StartServers(gamePort, relayPort);
    }

    void CutSharedRouter() {  // All players lose the relay, or everything, at the same moment.
        Log::Info("storm: the router is down");
        routerIsUpAt = Now() + RouterIsDown;
        std::string game = dice.OneIn(2) ? fmt::format(":{}/", GamePort()) : "no exception";
        for (Participant& participant : participants) {
            participant.client->Do([&] {
                Service<Faults>().plan = [=](ConnectionStep, std::string_view url) {
                    return Fault{.cut = !url.contains(game)};
                };
            });
        }
    }

    void Boot(Participant& participant) {
        participant.missesGoods = false;
        participant.client.reset();
        participant.client =
            std::make_unique<Client>(data.path, participant.name, GamePort(), servers->relay.Port(), [&] {
                Service<Random>().Seed(dice.random());
                SetNetwork(true);
                Service<Faults>().plan = RefuseOtherHosts;
                Service<Preferences>().Open(data.path / participant.name / "Preferences.json");
                if (players == Players::Beginners) TurnOffTutorials();
                Loop().SetUtcMicroseconds(serverLoop.UtcMicroseconds());
                LiveInTimeZone(dice.Pick(TimeZones));
            });
    }

    void Step(const std::function<void(Participant&)>& act) {
        for (Participant& participant : participants) {
            logSource = participant.name;
            participant.client->Do([&] {
                act(participant);
                Loop().Step(FrameTime);
                const GameResultPopup* result = Client::Result();
                if (result && !participant.seesResult) {
                    participant.results.push_back(result->Data);
                    const WaveController* waves = WaveController::Instance();
                    if (waves && !result->Data.IsTutorial()) EXPECT_EQ(result->Data.Wave, waves->GetWaveCnt());
                }
                participant.seesResult = result != nullptr;
            });
            if (!participant.client->loop.Quitting()) continue;
            Log::Info("storm: the player quit and restarts the game");
            Boot(participant);
        }
        logSource = "server";
        serverLoop.Step(FrameTime);
        for (const auto& [role, player] : servers->game->Players()) Audit(player, accounts[role]);
    }

    void InjectFaults() {
        if (Now() > routerIsUpAt && dice.Every(RealSeconds(8))) ChangeConnections(dice, GamePort());
        if (dice.Every(RealSeconds(15))) ChangePublisher(dice);
        if (dice.Every(RealSeconds(20))) Service<Stage>().AppPause(dice.OneIn(2));
        const InGameController* match = InGameController::Instance();
        if (dice.Every(RealSeconds(match && match->IsFinished() ? 10 : 200))) Loop().Quit();
        ChangeClockAndDisk(dice);
    }

    void SendMails() {
        for (const auto& [role, player] : servers->game->Players()) {
            RMailUserMail mail{.title = "storm", .expireAt = (BeforeMidnight + 24 * Hour) / 1000};
            servers->game->Find(role)->Send(mail, {{ItemType::Gold, 0, 5}});
        }
    }

    void PayForSubscription(const Participant& participant) {  // Once per account.
        if (!participant.client->Do(OutGameClient::IsLoggedIn)) return;
        Player& player = *servers->game->Find(participant.client->Role());
        std::string order = fmt::format("storm {}", player.role.id);
        player.file.orders[order] = Table::ShopConfig::Get().VIPProductId;
        servers->game->Paid(order);
    }

    void StartBattle() {
        size_t kind = dice.Below(participants.size() == 1 ? 3 : 12);
        Log::Info("storm: a battle of kind {}", kind);
        if (kind == 0)
            MatchingHelper::PlayTutorial();
        else if (kind == 1)
            MatchingHelper::PlayPractice(1);
        else
            MatchingHelper::PlayCoOp(1).Detach();
    }

    void EndBattle() {
        if (TutorialRunner::IsRunningTutorial()) return;  // The script ends its battle, which can't be lost.
        WaveController& waves = *WaveController::Instance();
        if (!waves.Mine()) return;  // Both players' ends would contradict each other.
        bool isWon = !ClientSession::IsTutorial() && dice.OneIn(3);
        if (isWon) waves.StartWave(Table::Wave::GetMaxWave(waves.WaveGroupTable().Id));
        Log::Info("storm: the battle is {}", isWon ? "won" : "lost");
        InGameController::Instance()->GameFinish({.IsClear = isWon,
                                                  .Wave = waves.GetWaveCnt(),
                                                  .Reason = isWon ? EGameOverReason::None : EGameOverReason::Wave});
    }

    // Whether the servers' clock was set, or a day has ended, since the client logged in. It does so again within two
    // minutes after it has noticed.
    bool IsOutdated() const {
        if (!OutGameClient::IsLoggedIn()) return false;
        int64_t ahead = ResetCalculator::Now().UnixSeconds() - serverLoop.UtcMicroseconds() / 1'000'000;
        return std::abs(ahead) > 120 || ResetCalculator::CanReset(OutGameClient::Role());
    }

    // Plays as a patient person who wants to be alone in the lobby.
    void Recover(Participant& participant) {
        if (Loop().Frame() % 10 != 0) return;  // The player reacts twice per second.
        if (!IsIdleInLobby() || IsOutdated()) participant.busyAt = Now();
        if (IsIdleInLobby() && IsOutdated()) Send(Role_SaveConfig{OutGameClient::Config()}).Detach();  // To notice.
        if (CanTap()) participant.couldTapAt = Now();
        if (Now() > participant.couldTapAt + Patience) {
            ADD_FAILURE() << participant.name << " has nothing to tap " << Situation();
            participant.couldTapAt = Now() + RecoveryLimit;
        }
        if (!participant.client->Plays() || Loading::IsShow() || Blocker::IsShow()) participant.stoppedAt = Now();
        const TutorialObject* tutorial = TutorialObject::Current();
        bool isTutorial = tutorial && tutorial->node.Active();  // The lobby has the overlay at all times.
        if (Now() > participant.stoppedAt + PlaysOn) EndBattle();
        if (AnswerDialog(isTutorial) || (isTutorial && SkipTutorial(*tutorial))) return;
        if (IsIdleInLobby() && participant.missesGoods) return Loop().Quit();  // The next start asks for them again.
        if (IsResultCovered()) Service<Keyboard>().Press(Keyboard::Key::Back);
        participant.client->LeavesResult();  // Either popup may cover the other.
        if (!GameSceneManager::IsCurrentScene(GameSceneType::LobbyScene) || IsIdleInLobby()) return;
        dice.OneIn(2) ? Service<Keyboard>().Press(Keyboard::Key::Back) : TapAButton(dice);
    }

    // The player was reporting a team mate as the storm ended.
    static bool IsResultCovered() {
        const ViewBase* top = Client::Result() ? PersistantCanvas::Popups().GetCurrent() : nullptr;
        return top && top != Client::Result() && top->IsRunning();
    }

    static bool SkipTutorial(const TutorialObject& tutorial) {
        EventManager::emit(GlobalSignal::Event_SkipTutorial_1);
        return Tap(tutorial.node, "skipButton");
    }

    static void Audit(const Player& player, Account& account) {
        account.battles.Note(player);
        account.paidOrders.insert(player.file.paidOrders.begin(), player.file.paidOrders.end());
        for (const RMailUserMail& mail : player.file.mail) {
            if (mail.title == SubscriptionMail().Title) account.subscriptionMails.insert(mail.id);
        }
    }

    static const Table::MailFormat& SubscriptionMail() {
        return *Table::MailFormat::Get(Table::ShopSubscribe::Get(Table::ShopConfig::Get().VIPProductId)->MaillFormatId);
    }
    static void ExpectSubscriptionMailed(const Player& player, const Account& account) {
        const GDShopProductItem* bought = player.role.shopProducts.Get(Table::ShopConfig::Get().VIPProductId);
        if (!bought || !player.role.HasVIP()) return;
        auto dayOf = [](DateTime time) { return time.ToChina().Text("yyyy-MM-dd"); };
        size_t days = 0;  // From the purchase to the server's last day. Both count.
        for (DateTime day = ResetCalculator::LastReset(player.role);
             dayOf(day) >= dayOf(ResetCalculator::LastReset(*bought)); ++days)
            day = day.AddDays(-1);
        EXPECT_GE(account.subscriptionMails.size(), days) << "some days' goods weren't mailed";
    }

    static void ExpectRecorded(const GameResultParam& shown, const GDRole& role, const Account& account) {
        if (shown.gameMode == 0 || shown.IsTutorialB) return;  // A skipped tutorial, or one without waves.
        if (shown.IsTutorialA) {
            EXPECT_GE(role.GetOrNewWaveGroup(shown.gameMode).bestWave, shown.Wave);
            return;
        }
        const int reached = std::max(shown.Wave, 1);  // On the server, a match begins with its first wave.
        auto hasPaid = [&](const auto& entry) {
            const BattleRecord& battle = entry.second;
            return battle.answer && battle.progress.currentWave == reached && battle.isWon >= shown.IsClear &&
                   RewardController::Granted(battle.answer->rewardList) == shown.FixedRewards;
        };
        EXPECT_TRUE(std::ranges::any_of(account.battles.battles, hasPaid))
            << "a popup has shown wave " << shown.Wave << ": " << ToText(shown.FixedRewards);
    }

    void ExpectConsistent(Participant& participant) {
        SCOPED_TRACE(participant.name);
        auto answer = participant.client->Do([] { return Send(Role_SaveConfig{OutGameClient::Config()}); });
        for (RealSeconds limit = Now() + Rests; Now() < limit && !answer.Finished();) Step([](Participant&) {});
        ASSERT_TRUE(answer.Finished()) << "the server doesn't answer";

        const Player& player = *servers->game->Look(participant.client->Role());
        EXPECT_TRUE(player.role.orderList.empty()) << "paid goods weren't delivered";
        Account& account = accounts[player.role.id];
        EXPECT_EQ(player.role.totalIAPCount, account.paidOrders.size());
        account.battles.ExpectEachCountedOnce(player);
        ExpectSubscriptionMailed(player, account);
        for (const GameResultParam& shown : participant.results) ExpectRecorded(shown, player.role, account);
        GDRole known = participant.client->Do([] { return OutGameClient::Role(); });
        GDRole stored = player.role;
        participant.client->Do([&] {  // The lobby recharges its copy's stamina ahead of the server.
            for (GDRole* role : {&known, &stored}) LobbyRules::RechargeStamina(*role);
        });
        EXPECT_EQ(KivUtils::B2J(KivUtils::Difference(known, stored)), "{}") << "the client's record differs";
        known.roomInfo = {};  // It holds a port and a signed ticket.
        transcript.push_back(ToText(known));
        std::string file = ReadFile(data.path / "Server" / fmt::format("{}.kiv", known.id));
        EXPECT_TRUE(file == KivUtils::O2D(player.file)) << "the saved file differs from the server's state";
    }

    void OnLog(LogLevel level, const std::string& line) {
        std::string entry = fmt::format("{:.2f} {}: {}", Now().value, logSource, line);
        if (std::getenv("STORM_LOG")) fmt::print("{}\n", entry);
        auto fits = [&](std::string_view part) { return line.contains(part); };
        if (auto* participant = Find(participants, &Participant::name, logSource)) {
            participant->missesGoods |= fits("发货 失败");
        }
        if (level == LogLevel::Error && std::ranges::none_of(ExpectedErrors, fits)) ADD_FAILURE() << entry;
        if (std::ranges::none_of(MachineSpecific, fits)) transcript.push_back(std::move(entry));
    }

    const Players players;
    bool refuses = false;  // The game server.
    RealSeconds routerIsUpAt;
    QuietConsole quiet;
    TempFolder data;
    Dice dice;
    std::string logSource = "server";
    MainLoop serverLoop;  // The current loop, except while a client is stepped.
    Subscription listening = Log::Listen({this, &Storm::OnLog});
    std::optional<LocalServers> servers;
    std::map<int64_t, Account> accounts;  // By role id.
    std::vector<Participant> participants;
};

std::vector<uint32_t> StormSeeds() {  // The usual ones include each kind of player, alone and with a partner.
    return Seeds("STORM_SEEDS", {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15});
}

struct StormTest : testing::TestWithParam<uint32_t> {};

TEST_P(StormTest, RecoversToAConsistentState) { Storm(GetParam()).Play(); }
INSTANTIATE_TEST_SUITE_P(Seed, StormTest, testing::ValuesIn(StormSeeds()), testing::PrintToStringParamName());

std::vector<std::string> TranscriptOf(uint32_t seed) {
    Storm storm(seed);
    storm.Play();
    return std::move(storm.transcript);
}

TEST(StormReplay, SameSeedGivesTheSameLog) {
    uint32_t seed = StormSeeds().front();
    std::vector<std::string> first = TranscriptOf(seed), second = TranscriptOf(seed);
    auto [one, other] = std::ranges::mismatch(first, second);
    EXPECT_EQ(one == first.end() ? "" : *one, other == second.end() ? "" : *other) << "the runs diverge here";
}

}  // namespace
