// What a match's end has promised is paid once, whatever happens to the connections, the servers and the game before
// the player is back in the lobby.
#include <gtest/gtest.h>

#include "Battle/ClientSession.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/WaveController.h"
#include "Data/Tables/Items.h"
#include "Data/Tables/Progress.h"
#include "Engine/Web/Faults.h"
#include "OutGame/OutGameClient.h"
#include "Platform/DesktopSdk.h"
#include "Server/GameServer.h"
#include "Session/SessionLauncher.h"
#include "Support/TestPlayer.h"

namespace {

constexpr double LongOutage = 15;           // The client gives up its session after 10 seconds.
constexpr double UntilTheRelayCloses = 80;  // The timeout of a silent connection, and a minute.
// The tests need a wave above zero, because a battle that never got that far is expected to bring
// neither gold nor an answer. LastWave - 1, which is 79, is the highest wave that can't be
// mistaken for having reached the end.
constexpr int Wave = 3, LastWave = 80;

// Reports whatever wave the running client is in, so it has to run inside player.Do. After
// StartPractice(player, LastWave) it reports wave 80 without IsClear, which is a defeat at the
// very end and not a victory.
void Lose() {
    InGameController::Instance()->GameFinish(
        {.Wave = WaveController::Instance()->GetWaveCnt(), .Reason = EGameOverReason::Wave});
}
// Reports the last wave whatever wave the client has reached. The tests therefore start LastWave
// themselves before they call it.
void Win() { InGameController::Instance()->GameFinish({.IsClear = true, .Wave = LastWave}); }

// The usual course of a test is to start a battle, disturb the connections, end the battle, let
// simulated time pass and then compare the server's record with what the player sees. The world
// belongs to the base fixture, so it is built before the players of derived fixtures and outlives
// them.
struct BattleResultTest : testing::Test {
    TestWorld world{Accounts::Fresh};

    // Replaces the client's whole fault plan. An address with the relay's port follows `relay`,
    // any other follows `game`; Cut(player, true, false) thus leaves the game server reachable.
    // The port is read here and captured by value, because the plan is still asked long after this
    // call has returned.
    void Cut(TestPlayer& player, bool relay, bool game) {  // Which of the player's connections.
        player.Do([=, port = fmt::format(":{}", world.RelayPort())] {
            Service<Faults>().plan = [=](ConnectionStep, std::string_view url) {
                return Fault{.cut = url.contains(port) ? relay : game};
            };
        });
    }
    void Cut(TestPlayer& player) { Cut(player, true, true); }
    // Opens no connection itself. It only installs a plan that cuts nothing, and the client or the
    // player still has to make the next attempt.
    void Reconnect(TestPlayer& player) { Cut(player, false, false); }

    // The battle must be running before its WaveController can be told to skip ahead. The second
    // at the end lets the servers hear of the wave: most callers cut the connection next and later
    // expect payment for exactly this wave.
    void StartPractice(TestPlayer& player, int wave = Wave) {
        player.Do([] { MatchingHelper::PlayPractice(1); });
        player.WaitForBattle();
        player.Do([=] { WaveController::Instance()->StartWave(wave); });
        world.Run(1);
    }

    // Both ask for a match before either is waited for, since each is the other's partner. Waiting
    // for the first one earlier would leave it without anybody to play with.
    void StartTogether(TestPlayer& first, TestPlayer& second) {
        for (TestPlayer* player : {&first, &second}) player->Do([] { MatchingHelper::PlayCoOp(1).Detach(); });
        first.WaitForBattle();
        second.WaitForBattle();
        for (TestPlayer* player : {&first, &second}) {
            player->Do([] {
                // Both clients run this, but only the one in charge of the shared battle may start
                // the wave. The other one learns of it through the relay.
                if (ClientSession::IsSharedMasterOrSingle()) WaveController::Instance()->StartWave(Wave);
            });
        }
        world.Run(1);
    }

    // Looks at the server's copy, not at the client's. `bestWave` is the highest over all battles:
    // after battles that reached waves 3 and 2, it is still 3. A tutorial raises it and pays, but
    // doesn't add to `games`.
    static void ExpectRecord(TestPlayer& player, int games, int bestWave) {
        player.OnServer([&](const Player& onServer) {
            EXPECT_EQ(onServer.role.totalGameCount, games);
            EXPECT_EQ(onServer.role.bestWave, bestWave);
            // A fresh account has no gold, so any gold proves a payment, and a player without a
            // best wave must have none. The amount isn't compared, so a double payment has to show
            // in other checks.
            EXPECT_EQ(onServer.role.GetItemCount(ItemType::Gold) > 0, bestWave > 0);
            for (const BattleRecord& battle : onServer.file.battles)
                EXPECT_EQ(battle.answer.has_value(), battle.progress.currentWave > 0) << "it is still open";
        });
    }
    // The popup comes on the way to the lobby, so it is taken before the lobby is waited for. The
    // five seconds afterwards would reveal a second popup for the same battle.
    void ExpectRewardsInLobby(TestPlayer& player) {
        player.WaitFor("RewardResultPopup", 90);
        player.TakeRewards();
        player.WaitForLobby();
        world.Run(5);
        EXPECT_FALSE(player.Sees("RewardResultPopup"));
    }
    // Shows that the rewards count as announced: a new start of the game must not bring them up
    // again. Callers often repeat ExpectRecord afterwards, to see that the restart hasn't counted
    // the battle twice either.
    void ExpectQuietRestart(TestPlayer& player) {
        player.Restart();
        player.WaitForLobby();
        world.Run(5);
        EXPECT_FALSE(player.Sees("RewardResultPopup"));
    }
};

TEST_F(BattleResultTest, ArrivesAfterALongOutage) {
    TestPlayer player(world);
    StartPractice(player);
    Cut(player);
    player.Do(Lose);
    world.Run(LongOutage);
    // After 15 seconds the session is lost, but the player must see that the result is being
    // waited for, and no error. Back then asks whether to leave, and the answer "no" has to keep
    // the wait alive until the connection returns.
    EXPECT_TRUE(player.Sees("InGameResultWaitPopup"));
    EXPECT_FALSE(player.Sees("SystemPopup"));
    player.Back();
    player.Tap("SystemPopup/noButton");
    Reconnect(player);
    player.WaitFor("GameResultPopup");
    ExpectRecord(player, 1, Wave);
    player.Tap("GameResultPopup/closeButton");
    player.WaitForLobby();
    ExpectQuietRestart(player);
    ExpectRecord(player, 1, Wave);
}

// One account plays all the battles, so `games` grows from 1 to 5 in the loop and the last part
// expects 6. The best wave stays 3, as each battle ends in the same wave.
TEST_F(BattleResultTest, SurvivesClosingTheGame) {
    struct Case {
        const char* when;
        double after;
        bool isOffline;
    };
    TestPlayer player(world);
    int games = 0;
    // The delays pick the phase after the defeat in which the game is closed: 0.3 seconds, 2
    // seconds, or the full outage. Only the first entry names its type; the compiler deduces the
    // list from it.
    for (const Case& one : {Case{"in the slow-down", 0.3, false},
                            {"at the banner", 2, false},
                            {"in the slow-down, offline", 0.3, true},
                            {"at the banner, offline", 2, true},
                            {"while waiting", LongOutage, true}}) {
        SCOPED_TRACE(one.when);
        StartPractice(player);
        if (one.isOffline) Cut(player);
        player.Do(Lose);
        world.Run(one.after);
        // If the result were already on the screen, the restart would come too late and the case
        // would prove nothing. Hence the test stops here instead of going on.
        ASSERT_FALSE(player.Sees("GameResultPopup"));
        // The offline cases need no Reconnect. A restarted game begins without the plan that Cut
        // has installed, otherwise it could not reach the lobby below.
        player.Restart();
        ExpectRewardsInLobby(player);
        ExpectRecord(player, ++games, Wave);
        ExpectQuietRestart(player);
        ExpectRecord(player, games, Wave);
    }

    // The ordinary course for comparison: once GameResultPopup has appeared, the rewards count as
    // shown, even if the game is closed without tapping it away. So the restart stays quiet.
    StartPractice(player);
    player.Do(Lose);
    player.WaitFor("WaveGameOverView");
    player.Back();
    EXPECT_FALSE(player.Sees("SystemPopup")) << "the banner would hide the question";
    player.WaitFor("GameResultPopup");
    ExpectQuietRestart(player);
    ExpectRecord(player, games + 1, Wave);
}

TEST_F(BattleResultTest, RewardsOfTheFirstVictoryComeBeforeOtherPopups) {
    TestPlayer player(world);
    StartPractice(player, LastWave);
    player.Do(Win);
    world.Run(0.5);
    player.Restart();
    // Here the order is the point. The rewards are taken first, and only then do the name, the
    // level and the banner get their turn; a popup that came in between would block one of these
    // steps.
    ExpectRewardsInLobby(player);
    ExpectRecord(player, 1, LastWave);
    player.ChooseName("小守卫");
    player.Tap("LevelUpPopup/btn");
    player.WaitFor("VersionBannerPopup");  // The victory has also unlocked this.
}

TEST_F(BattleResultTest, ReachingTheLastWaveLeadsToTheNewHeroOnce) {
    constexpr int OtherOffer = 8006;
    TestPlayer player(world);
    StartPractice(player, LastWave);
    // The time is read from the player's game before the edit, so that the trigger carries a
    // moment which this game considers to be now.
    const int64_t now = player.Do(ResetCalculator::Now).UnixSeconds();
    player.EditRole([=](GDRole& role) { role.shopTriggers.push_back({OtherOffer, 0, now}); });
    // A defeat, although in wave 80: reaching the last wave is enough for the new hero, without a
    // clear.
    player.Do(Lose);
    player.Tap("GameResultPopup/closeButton");
    player.ChooseName("小守卫");
    player.TakeRewards();
    player.Tap("LevelUpPopup/btn");
    player.Tap("VersionBannerPopup/gotoBtn");
    player.WaitFor("ShopTriggerPackagePopup");
    world.Run(1);
    EXPECT_TRUE(player.Sees("ShopNewPresentPopup/NewTips"));
    player.Back();
    world.Run(5);
    // The other offer was triggered as well, yet after Back nothing may open any more. Comparing
    // the whole list of screens also catches a popup that the test doesn't know by name.
    EXPECT_EQ(player.OpenScreens(), std::vector<std::string>{"LobbyPage"});
}

TEST_F(BattleResultTest, TutorialOfPlanAPaysAfterClosingTheGame) {
    TestPlayer player(world);
    player.Do([] {
        // Has to be set before PlayTutorial in the same step, because it decides which tutorial
        // the player gets.
        OutGameClient::Role().tutorialB = false;
        MatchingHelper::PlayTutorial();
    });
    player.WaitForBattle();
    player.Do([] { WaveController::Instance()->StartWave(Wave); });
    player.Do([] { InGameController::Instance()->GameFinish({.Wave = Wave, .IsForce = true}); });
    world.Run(0.5);
    player.Restart();
    ExpectRewardsInLobby(player);
    // The tutorial isn't a counted game, so the first number is 0, but its wave is recorded and
    // its gold is paid.
    ExpectRecord(player, 0, Wave);
}

// When the connection is cut, the server has heard of wave 79 only, and wave 80 begins during the
// outage. The victory must still be credited with wave 80 and counted as one clear.
TEST_F(BattleResultTest, VictoryCountsAlthoughTheLastReportWasLost) {
    TestPlayer player(world);
    StartPractice(player, LastWave - 1);
    Cut(player);
    player.Do([] { WaveController::Instance()->StartWave(LastWave); });
    world.Run(LongOutage);
    Reconnect(player);
    world.Run(10);
    player.Do(Win);
    player.WaitFor("GameResultPopup");
    ExpectRecord(player, 1, LastWave);
    EXPECT_EQ(player.Role().clearCount, 1);
}

// The device drops its connections while the video plays.
TEST_F(BattleResultTest, BonusForAVideoSurvivesAnOutage) {
    TestPlayer player(world);
    // Collecting the normal wave road opens the hard battle that is started below.
    player.EditRole([](GDRole& role) {
        for (const auto* row : Table::WaveRoad::All(1)) role.waveRoadRewarded.push_back({row->Id, true});
    });
    player.Do([] { MatchingHelper::PlayPractice(2); });
    player.WaitForBattle();
    player.Do(Lose);
    player.WaitFor("GameResultPopup/doubleRewardButton");
    // Taken when the ordinary reward has been paid, so that any gold above it can only be the
    // bonus. The button is tapped once, during the outage; after it the bonus has to arrive
    // without a second tap.
    const int gold = player.Role().GetItemCount(ItemType::Gold);
    Cut(player);
    player.Tap("GameResultPopup/doubleRewardButton");
    world.Run(LongOutage);
    Reconnect(player);
    player.WaitUntil([=] { return OutGameClient::Gold() > gold; });
}

TEST_F(BattleResultTest, FullDiskDoesNotStopIt) {
    TestPlayer player(world);
    StartPractice(player);
    Cut(player);
    player.Do([] {
        // Fills the disk of the player's device, in the same step as the defeat, so the game gets
        // no chance to write the result down. The running game must then deliver it from memory.
        Service<Faults>().diskIsFull = true;
        Lose();
    });
    world.Run(LongOutage);
    Reconnect(player);
    player.WaitFor("GameResultPopup");
    ExpectRecord(player, 1, Wave);
}

// The blocks end the life of each TestPlayer, so one device is used by three games in turn. The
// first leaves an undelivered result behind, the second logs in with another account and must not
// get it, and the third returns to the first account and must.
TEST_F(BattleResultTest, ReachesNoOtherAccountOnTheDevice) {
    {
        TestPlayer player(world);
        StartPractice(player);
        Cut(player);
        player.Do(Lose);
        world.Run(1);
    }
    {
        TestPlayer another(world, {.beforeBoot = [] { Settings<DesktopSdkSettings>().player = "another"; }});
        world.Run(5);
        EXPECT_FALSE(another.Sees("RewardResultPopup"));
        ExpectRecord(another, 0, 0);
    }
    TestPlayer player(world, {.waitsForLobby = false});
    ExpectRewardsInLobby(player);
    ExpectRecord(player, 1, Wave);
}

// Both devices use the account "me". The PC is paid for the laptop's open battle, then plays one
// of its own up to wave 2. When the laptop returns with its old result, there must be 2 games and
// not 3, and the best wave remains 3.
TEST_F(BattleResultTest, WaitsOnOneDeviceWhileAnotherIsUsed) {
    TestPlayer laptop(world, {.name = "laptop", .account = "me"});
    StartPractice(laptop);
    Cut(laptop);
    laptop.Do(Lose);
    world.Run(1);
    TestPlayer pc(world, {.name = "pc", .account = "me", .waitsForLobby = false});
    ExpectRewardsInLobby(pc);
    StartPractice(pc, Wave - 1);
    pc.Restart();
    ExpectRewardsInLobby(pc);
    laptop.Restart();
    ExpectRewardsInLobby(laptop);
    ExpectRecord(laptop, 2, Wave);
}

TEST_F(BattleResultTest, SurvivesARestartOfTheServers) {
    TestPlayer player(world);
    StartPractice(player);
    Cut(player);
    player.Do(Lose);
    // No time passes between the defeat and the restart, and the player is offline. The servers
    // thus come back without having heard of the end, and must accept it for a battle they only
    // know from what they saved.
    world.RestartServers();
    Reconnect(player);
    player.WaitFor("GameResultPopup", 60);
    ExpectRecord(player, 1, Wave);
    EXPECT_EQ(player.Role().battleHistory.size(), 1u);
}

struct Departure {
    const char* name;
    void (*leave)(TestPlayer&);
};
// An assertion that fails in here leaves just this function, and the calling test goes on.
// Quitting() only tells that the loop has been asked to end, so CloseLid stops the client
// afterwards, as in ClosingTheGame.
void QuitByTheMenu(TestPlayer& player) {
    player.Back();
    player.WaitFor("SystemPopup/~要退出游戏吗");
    player.Tap("SystemPopup/yesButton");
    ASSERT_TRUE(player.Do([] { return Loop().Quitting(); }));
    player.CloseLid();
}
// The first two stop the client itself. The other two leave it running and only disturb its
// network: one drops the connections, the other keeps them but delays everything by a minute. The
// names become parts of the test names.
const Departure Departures[] = {
    {"Quitting", QuitByTheMenu},
    {"ClosingTheGame", [](TestPlayer& player) { player.CloseLid(); }},
    {"LosingTheNetwork", [](TestPlayer& player) { player.SetFault({.cut = true}); }},
    {"AFrozenConnection", [](TestPlayer& player) { player.SetFault({.delay = RealSeconds(60)}); }},
};
struct AnyDeparture : BattleResultTest, testing::WithParamInterface<Departure> {};
INSTANTIATE_TEST_SUITE_P(By, AnyDeparture, testing::ValuesIn(Departures),
                         [](const auto& test) { return test.param.name; });

TEST_P(AnyDeparture, PaysForTheWaves) {
    TestPlayer alone(world, "alone"), first(world), second(world, "second");
    StartPractice(alone);
    StartTogether(first, second);
    // They leave a second apart, so the second player is alone in the shared battle for a moment
    // before leaving as well. Both must be paid like the one who practised alone.
    for (TestPlayer* player : {&alone, &first, &second}) {
        GetParam().leave(*player);
        world.Run(1);
    }
    world.Run(UntilTheRelayCloses);
    for (TestPlayer* player : {&alone, &first, &second}) {
        player->Restart();
        ExpectRewardsInLobby(*player);
        ExpectRecord(*player, 1, Wave);
        // A fresh account has 30 stamina and a battle costs 5, which leaves 25. A battle charged
        // twice would leave 20.
        EXPECT_EQ(player->Role().GetItemCount(ItemType::Stamina), 25);
        ExpectQuietRestart(*player);
        ExpectRecord(*player, 1, Wave);
    }
}

TEST_F(BattleResultTest, GoingOnWithThePhonePaysForTheWaves) {
    TestPlayer player(world, {.name = "pc", .account = "me"});
    StartPractice(player);
    TestPlayer phone(world, {.name = "phone", .account = "me", .waitsForLobby = false});
    ExpectRewardsInLobby(phone);
    ExpectRecord(phone, 1, Wave);
}

// The connection dies as soon as the server has received this command.
struct NeverBegun : BattleResultTest, testing::WithParamInterface<const char*> {};
INSTANTIATE_TEST_SUITE_P(After, NeverBegun, testing::Values("ingame_enter", "ingame_initializewave"));

TEST_P(NeverBegun, CostsNothingOrIsPlayed) {
    TestPlayer player(world);
    // The server's hook sets the flag and the client's plan reads it. It only ever turns from
    // false to true, so the connection works until the chosen command arrives and stays dead for
    // all later attempts. The shared pointer keeps it alive for both.
    auto cut = std::make_shared<bool>(false);
    world.OnServer([&](GameServer& server) {
        server.beforeCommand = [=, last = GetParam()](std::string_view command) { *cut |= command == last; };
    });
    player.Do([=] {
        Service<Faults>().plan = [=](ConnectionStep, std::string_view) { return Fault{.cut = *cut}; };
        MatchingHelper::PlayPractice(1);
    });
    world.Run(LongOutage);
    // Without this, a command that was never sent would let the test pass without any fault.
    ASSERT_TRUE(*cut);
    world.OnServer([](GameServer& server) { server.beforeCommand = nullptr; });
    Reconnect(player);
    world.Run(10);
    // Both outcomes are right, as long as they are consistent. Either the battle exists, and then
    // it can be lost in wave 1 and counts, or it doesn't, and then there is no game, no gold and
    // all 30 stamina are left.
    if (player.Do([] { return InGameController::IsValid(); })) {
        player.Do(Lose);
        player.Tap("GameResultPopup/closeButton");
        player.WaitForLobby();
        return ExpectRecord(player, 1, 1);
    }
    if (player.Sees("SystemPopup")) player.Tap("SystemPopup/okButton");
    player.WaitForLobby();
    world.Run(5);
    ExpectRecord(player, 0, 0);
    EXPECT_EQ(player.Role().GetItemCount(ItemType::Stamina), 30);
}

// The server answers after each attempt to save, once a second. Here that is around the moment when the client gives
// up.
struct LateAnswer : BattleResultTest, testing::WithParamInterface<int> {};
INSTANTIATE_TEST_SUITE_P(Frame, LateAnswer, testing::Range(0, 10));

// The added gold gives the server something to save, and the warning marks the moment of a failed
// attempt. The parameter shifts the start of the battle by 0 to 0.225 seconds from there, so the
// ten runs sample different orders of the server's answer and the client's surrender.
TEST_P(LateAnswer, CostsNothingOrIsPlayed) {
    TestPlayer player(world);
    auto fillDisk = [&](bool isFull) { world.OnServer([=](GameServer&) { Service<Faults>().diskIsFull = isFull; }); };
    fillDisk(true);
    player.OnServer([](Player& onServer) { onServer.role.AddItem(ItemType::Gold, 1); });
    ASSERT_TRUE(world.RunUntil([&] { return world.Warnings().contains("can't be saved"); }));
    world.Run(GetParam() * 0.025);
    player.Do([] { MatchingHelper::PlayPractice(1); });
    world.Run(59.5);
    fillDisk(false);
    world.Run(10);
    // Whether the client plays decides what the server must have charged: 25 stamina left with a
    // battle, 30 without. A mismatch means that one side believes in a battle which the other
    // doesn't know.
    bool plays = player.Do([] { return InGameController::IsValid(); });
    player.OnServer(
        [&](const Player& onServer) { EXPECT_EQ(onServer.role.GetItemCount(ItemType::Stamina), plays ? 25 : 30); });
}

// ---- battles for two ------------------------------------------------------------------------------------------------

struct TeamResultTest : BattleResultTest {
    TestPlayer first{world}, second{world, "second"};
    // Just a first guess, which SetUp corrects once the relay has chosen who is in charge. Tests
    // use `host` and `guest` where this matters, and `first` and `second` where it doesn't.
    TestPlayer *host = &first, *guest = &second;

    void SetUp() override {
        StartTogether(first, second);
        if (!first.Do(ClientSession::IsSharedMasterOrSingle)) std::swap(host, guest);
    }
    // Both players may report the same match. A single entry in each history shows that the
    // reports were recognised as one battle.
    void ExpectResults(int wave) {
        for (TestPlayer* player : {&first, &second}) {
            player->WaitFor("GameResultPopup", 60);
            ExpectRecord(*player, 1, wave);
            EXPECT_EQ(player->Role().battleHistory.size(), 1u);
        }
    }
};

TEST_F(TeamResultTest, EitherPlayersReportsCountForBoth) {
    // Only the way to the game server is cut, so the guest still hears of the victory through the
    // relay and can report it. The guest's result is awaited before the host returns, which makes
    // the host's own report the second one.
    Cut(*host, false, true);
    host->Do([] { WaveController::Instance()->StartWave(LastWave); });
    world.Run(LongOutage);
    host->Do(Win);
    guest->WaitFor("GameResultPopup");
    Reconnect(*host);
    ExpectResults(LastWave);
    for (TestPlayer* player : {&first, &second}) EXPECT_EQ(player->Role().clearCount, 1);
}

// The relay learns that the match is over before the host's connection, which has become slow, delivers how it ended.
TEST_F(TeamResultTest, WhoRejoinsAtTheEndGetsTheResult) {
    Cut(*guest);
    guest->WaitFor("SystemPopup/okButton");
    Reconnect(*guest);
    // This begins the attempt to rejoin. It isn't waited for, so that the defeat falls into the
    // middle of it.
    guest->Tap("SystemPopup/okButton");
    host->Do(Lose);
    host->SetFault({.delay = RealSeconds(4)});
    world.Run(10);
    Reconnect(*host);
    ExpectResults(Wave);
}

TEST_F(TeamResultTest, BothPlayersMayBeOfflineAtTheEnd) {
    for (TestPlayer* player : {&first, &second}) Cut(*player, false, true);
    host->Do(Lose);
    world.Run(LongOutage);
    for (TestPlayer* player : {&first, &second}) Reconnect(*player);
    ExpectResults(Wave);
}

TEST_F(TeamResultTest, SurvivesARestartOfTheServers) {
    host->Do(Lose);
    world.Run(0.1);
    for (TestPlayer* player : {&first, &second}) Cut(*player);
    world.RestartServers();
    for (TestPlayer* player : {&first, &second}) Reconnect(*player);
    ExpectResults(Wave);
}

// On waking, it learns in one frame how the match has ended and that the connection has closed.
TEST_F(TeamResultTest, ReachesADeviceThatSleptThroughTheEnd) {
    guest->CloseLid();
    world.Run(1);
    host->Do(Lose);
    world.Run(40);
    guest->OpenLid();
    ExpectResults(Wave);
}

struct MissedVictory : TeamResultTest, testing::WithParamInterface<bool> {};
INSTANTIATE_TEST_SUITE_P(Of, MissedVictory, testing::Bool(),
                         [](const auto& test) { return test.param ? "AndARestartOfTheServers" : "Alone"; });

TEST_P(MissedVictory, CountsAndIsPaid) {
    host->Do([] { WaveController::Instance()->StartWave(LastWave); });
    world.Run(1);
    Cut(*guest);
    host->Do(Win);
    host->Tap("GameResultPopup/closeButton");
    host->WaitForLobby();
    // With the parameter set, the guest's victory must also have been saved, as the servers forget
    // what they only kept in memory.
    if (GetParam()) world.RestartServers();
    guest->Restart();
    // The victory must be in the role as soon as the guest logs in, before any popup. The next
    // restart interrupts the announcement, which therefore must be repeated.
    guest->WaitUntil([] { return OutGameClient::IsLoggedIn() && OutGameClient::Role().clearCount > 0; });
    guest->Restart();  // No popup has shown the rewards yet.
    ExpectRewardsInLobby(*guest);
    ExpectRecord(*guest, 1, LastWave);
    EXPECT_EQ(guest->Role().clearCount, 1);
    ExpectQuietRestart(*guest);
}

TEST_F(TeamResultTest, VictoryCountsForWhoTriesToRejoinMeanwhile) {
    host->Do([] { WaveController::Instance()->StartWave(LastWave - 1); });
    world.Run(1);
    // The guest can't reach the relay until the end of the test, so every attempt to rejoin fails.
    // The victory can only come from the game server, which stays connected.
    Cut(*guest, true, false);
    guest->Tap("SystemPopup/okButton");
    world.Run(1);
    host->Do([] { WaveController::Instance()->StartWave(LastWave); });
    world.Run(1);
    host->Do(Win);
    guest->WaitUntilGone("SystemPopup");
    guest->WaitFor("SystemPopup/okButton");  // It has given up.
    guest->Tap("SystemPopup/okButton");
    ExpectRewardsInLobby(*guest);
    ExpectRecord(*guest, 1, LastWave);
    EXPECT_EQ(guest->Role().clearCount, 1);
}

// Their common connection fails just before the host wins.
TEST_F(TeamResultTest, VictoryCountsForWhoReturnsBeforeTheWinner) {
    host->Do([] { WaveController::Instance()->StartWave(LastWave); });
    world.Run(1);
    for (TestPlayer* player : {host, guest}) Cut(*player);
    host->Do(Win);
    world.Run(UntilTheRelayCloses);
    // At this point no server knows of the victory, so the guest is paid for the waves alone. When
    // the host brings the victory later, it must still be added to the guest's settled battle, and
    // also after a restart of the servers.
    guest->Restart();
    ExpectRewardsInLobby(*guest);
    world.RestartServers();
    host->Restart();
    ExpectRewardsInLobby(*host);
    for (TestPlayer* player : {host, guest}) {
        ExpectRecord(*player, 1, LastWave);
        player->OnServer([](const Player& onServer) { EXPECT_EQ(onServer.role.clearCount, 1); });
    }
    ExpectQuietRestart(*guest);
}

// The winner's connection fails in that moment. The guest fights the last boss again, and loses.
struct RepeatedEnd : TeamResultTest, testing::WithParamInterface<bool> {};
INSTANTIATE_TEST_SUITE_P(VictoryArrives, RepeatedEnd, testing::Bool(),
                         [](const auto& test) { return test.param ? "First" : "Last"; });

TEST_P(RepeatedEnd, DoesNotUndoTheVictory) {
    const bool arrivesFirst = GetParam();
    host->Do([] { WaveController::Instance()->StartWave(LastWave); });
    world.Run(1);
    // The relay is cut in both cases, so the guest doesn't learn of the victory. If it is to
    // arrive first, the game server stays reachable: Cut(*host, true, false). Otherwise the
    // guest's defeat is recorded before it, and the result must be the same.
    Cut(*host, true, !arrivesFirst);
    host->Do(Win);
    world.Run(LongOutage);
    guest->Do(Lose);
    guest->Tap("GameResultPopup/closeButton");
    guest->WaitForLobby();
    Reconnect(*host);
    host->WaitFor("GameResultPopup", 60);
    for (TestPlayer* player : {host, guest}) {
        ExpectRecord(*player, 1, LastWave);
        player->OnServer([](const Player& onServer) { EXPECT_EQ(onServer.role.clearCount, 1); });
    }
}

TEST_F(TeamResultTest, VictoryCountsForWhoHasQuit) {
    host->Do([] { WaveController::Instance()->StartWave(LastWave); });
    world.Run(1);
    QuitByTheMenu(*guest);
    host->Do(Win);
    host->Tap("GameResultPopup/closeButton");
    host->WaitForLobby();
    guest->Restart();
    ExpectRewardsInLobby(*guest);
    ExpectRecord(*guest, 1, LastWave);
    EXPECT_EQ(guest->Role().clearCount, 1);
}

struct BothDropOut : TeamResultTest, testing::WithParamInterface<bool> {};
INSTANTIATE_TEST_SUITE_P(Of, BothDropOut, testing::Bool(),
                         [](const auto& test) { return test.param ? "RelayAndGameServer" : "Relay"; });

TEST_P(BothDropOut, BothArePaid) {
    for (TestPlayer* player : {&first, &second}) Cut(*player, true, GetParam());
    world.Run(UntilTheRelayCloses);
    for (TestPlayer* player : {&first, &second}) Reconnect(*player);
    // The first tap tries to rejoin, but the relay has closed the battle by now. The second one
    // accepts that and leads to the lobby.
    first.Tap("SystemPopup/okButton");
    world.Run(2);
    first.Tap("SystemPopup/okButton");
    second.Restart();  // The player may close the game instead of trying to rejoin.
    for (TestPlayer* player : {&first, &second}) {
        player->WaitFor("RewardResultPopup", 90);
        // All gold of the fresh account comes from this battle, so the popup must show exactly the
        // amount that the account holds. A payment made twice but shown once would differ.
        player->WaitFor(fmt::format("RewardResultPopup/{}", player->Role().GetItemCount(ItemType::Gold)));
        ExpectRewardsInLobby(*player);
        ExpectRecord(*player, 1, Wave);
    }
}

// The other device doesn't know how the player left the battle.
TEST_F(TeamResultTest, WhoDropsOutWithThePartnerIsPaidOnAnotherDevice) {
    for (TestPlayer* player : {&first, &second}) Cut(*player);
    world.Run(UntilTheRelayCloses);
    TestPlayer phone(world, {.name = "phone", .account = "second", .waitsForLobby = false});
    ExpectRewardsInLobby(phone);
    ExpectRecord(phone, 1, Wave);
    Reconnect(second);
    ExpectQuietRestart(second);
    ExpectRecord(second, 1, Wave);
}

// The connection fails while the game asks for the open battle. In the lobby, the player could start another one.
TEST_F(TeamResultTest, AStartThatFailsLeavesNoBattleUnpaid) {
    for (TestPlayer* player : {&first, &second}) Cut(*player);
    world.Run(UntilTheRelayCloses);
    auto cut = std::make_shared<bool>(false);
    world.OnServer([&](GameServer& server) {
        server.beforeCommand = [=](std::string_view command) { *cut |= command == WireName<InGame_AlreadyGame>(); };
    });
    second.Restart();
    // Installed after the restart, because a restarted game begins without a plan. The server sets
    // the flag when the question for the open battle arrives, and from then on each connection is
    // cut.
    second.Do([&] { Service<Faults>().plan = [=](ConnectionStep, std::string_view) { return Fault{.cut = *cut}; }; });
    second.WaitFor("SystemPopup/okButton", 60);
    world.Run(5);
    EXPECT_FALSE(second.Sees("LobbyPage"));
    world.OnServer([](GameServer& server) { server.beforeCommand = nullptr; });
    Reconnect(second);
    second.Tap("SystemPopup/okButton");
    ExpectRewardsInLobby(second);
    ExpectRecord(second, 1, Wave);
}

struct PartnerHasLeft : BattleResultTest, testing::WithParamInterface<bool> {
    TestPlayer player{world};

    void SetUp() override {
        // The partner lives only in this function. When it returns, the partner's game is gone,
        // and the player stays behind alone in a battle that was started for two.
        TestPlayer partner(world, "second");
        StartTogether(player, partner);
    }
};
INSTANTIATE_TEST_SUITE_P(OutageOf, PartnerHasLeft, testing::Bool(),
                         [](const auto& test) { return test.param ? "RelayAndGameServer" : "GameServer"; });

TEST_P(PartnerHasLeft, ResultSurvivesAnOutage) {
    world.Run(1);
    Cut(player, GetParam(), true);
    player.Do(Lose);
    world.Run(LongOutage);
    Reconnect(player);
    player.WaitFor("GameResultPopup");
    ExpectRecord(player, 1, Wave);
}

// The other device returns to the end of the battle if the relay still has it. Otherwise it closes the battle, and is
// paid for the waves that the server knows.
TEST_P(PartnerHasLeft, VictoryCountsAlthoughAnotherDeviceWasUsedSince) {
    player.Do([] { WaveController::Instance()->StartWave(LastWave - 1); });
    // The server gets to know wave 79 before the cut. The last wave and the victory follow while
    // it can't hear them, which is why the phone may be paid for 79 at first.
    world.Run(1);
    Cut(player, GetParam(), true);
    player.Do([] { WaveController::Instance()->StartWave(LastWave); });
    player.Do(Win);
    world.Run(UntilTheRelayCloses);
    {
        TestPlayer phone(world, {.name = "phone", .account = "first", .waitsForLobby = false});
        GetParam() ? ExpectRewardsInLobby(phone) : phone.WaitFor("GameResultPopup");
        ExpectRecord(phone, 1, GetParam() ? LastWave - 1 : LastWave);
    }
    Reconnect(player);
    player.Restart();
    ExpectRewardsInLobby(player);
    // The late victory may add to what the phone was paid, but it is still the same battle: one
    // game, one clear, one entry in the history. The gold is noted after this payment and must not
    // change with another restart.
    const int gold = player.Role().GetItemCount(ItemType::Gold);
    ExpectQuietRestart(player);
    ExpectRecord(player, 1, LastWave);
    EXPECT_EQ(player.Role().clearCount, 1);
    EXPECT_EQ(player.Role().battleHistory.size(), 1u);
    EXPECT_EQ(player.Role().GetItemCount(ItemType::Gold), gold);
}

}  // namespace
