// Two whole clients go from boot through the lobby into a battle and back, against the real servers over real sockets.
#include <gtest/gtest.h>

#include "Backstage/Client.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/UnitSpawnHelper.h"
#include "Engine/Log.h"
#include "Engine/Preferences.h"
#include "Engine/TempFolder.h"
#include "Engine/Web/Faults.h"
#include "OutGame/BattleEntry.h"
#include "OutGame/PlatformController.h"
#include "Session/InGame.h"
#include "Session/SessionLauncher.h"

namespace {

// Runs two clients in one process from boot to the lobby, into battles and back, and cuts their
// connections on the way. Both get the same data folder and the same two ports, and
// first.backstage holds the game server whose records the tests read and change. A test acts
// inside one client with Do, then steps both main loops with Wait or Both until the result shows.
// Members are built in the order written, so the folder, the log and the ports have to stay above
// the clients that use them.
struct BattleTest : testing::Test {
    TempFolder data;
    std::string log;
    // Collects each line that isn't Info, from either client, so that a failed assertion can print
    // it. Declared after log, it is destroyed before the string it appends to.
    Subscription listening = Log::Listen([this](LogLevel level, const std::string& line) {
        if (level != LogLevel::Info) log += line + "\n";
    });
    // Gets a port by starting a web server on a loop of its own and reading the port it was given.
    // The server is a temporary, so it is gone again before a client starts there.
    static uint16_t FreePort() {
        MainLoop loop;
        return Make<WebServer>()->Port();
    }
    uint16_t game = FreePort(), relay = FreePort();
    Client first{data.path, "first", game, relay}, second{data.path, "second", game, relay};
    int64_t goldAtFirst = 0;

    // A fatal failure here makes gtest skip the test body, so each test may assume that both
    // clients are in the lobby. The gold is read from the first client, but ExpectPaid measures
    // the second against it too.
    void SetUp() override {
        ASSERT_TRUE(Both(30, &Client::InLobby)) << log;
        goldAtFirst = first.Gold();
    }
    // Steps both loops by 25 ms a round, so one second is about 40 rounds, counted in steps and
    // not by a clock. The condition is checked before each round and once more at the end, so it
    // may run again after it was true and shouldn't change anything. A condition that stays false
    // simply lets the time pass.
    bool Wait(double seconds, const std::function<bool()>& test) {
        for (; seconds > 0 && !test(); seconds -= 0.025) {
            for (Client* client : {&first, &second}) client->Do([&] { client->loop.Step(RealMs(25)); });
        }
        return test();
    }
    // Checks what the server has stored, not what the client shows. The server is reached through
    // the first client whichever client is checked, so first.backstage must still be there.
    void ExpectPaid(Client& client, int wave, int games = 1) {
        const GDRole& role = first.backstage->Server().Look(client.Role())->role;
        EXPECT_EQ(role.totalGameCount, games);
        EXPECT_EQ(role.bestWave, wave);
        EXPECT_GT(client.Gold(), goldAtFirst);
    }
    // Takes the first client through a battle that was already requested: it counts the players,
    // spawns a unit, reaches wave 3 and ends there. A failed ASSERT leaves only this helper and
    // not the test, so call it last.
    void PlayAloneToTheEnd(int players, int games = 1) {
        ASSERT_TRUE(Wait(30, [&] { return first.Plays(); })) << log;
        EXPECT_EQ(first.Do([] { return Controllers::GetOrNew<PlayerContainer>().GetPlayerCount(); }), players);
        first.Do([] { InGameController::Instance()->SpawnPlayerUnit(); });
        ASSERT_TRUE(Wait(60, [&] { return first.Wave() == 3; })) << log;
        // End it directly: the AI would survive for a long time, and a tutorial can't be lost.
        first.Do([] { InGameController::Instance()->GameFinish({.Wave = 3, .Reason = EGameOverReason::Wave}); });
        ASSERT_TRUE(Wait(60, [&] { return first.LeavesResult(); })) << log;
        ExpectPaid(first, 3, games);
    }
    // Both answers must be true in the same round. The second client isn't asked while the first
    // still says no.
    bool Both(double seconds, bool (Client::*test)()) {
        return Wait(seconds, [&] { return (first.*test)() && (second.*test)(); });
    }
};

TEST_F(BattleTest, BothPlayersAreRewardedAfterOneRejoins) {
    for (Client* client : {&first, &second}) client->Do([] { MatchingHelper::PlayCoOp(1).Detach(); });
    ASSERT_TRUE(Both(30, &Client::Plays)) << log;

    // This one unit is the mark to look for later: after rejoining, the second client must count
    // exactly one again.
    second.Do([] { UnitSpawnHelper::SpawnPlayer(*PlayerContainer::LocalPlayer(), 1005).Detach(); });
    Wait(10, [] { return false; });
    EXPECT_EQ(second.Music(), "bgm_tumblewarden_ingame_default");
    second.Do([&] {
        // Cuts only connections whose address contains the relay's port, so the second client
        // keeps its game server while it loses the battle.
        Service<Faults>().plan = [&](ConnectionStep, std::string_view url) {
            return Fault{.cut = url.contains(std::to_string(relay))};
        };
    });
    ASSERT_TRUE(Wait(30, [&] { return second.Asked(); })) << log;
    // Confirmed while the relay is still cut. Once the plan is removed, a later attempt has to
    // succeed without a second confirmation, which is why Asked must be false below.
    second.Confirm();
    Wait(2, [] { return false; });  // The first attempt to rejoin fails too.
    second.Do([] { Service<Faults>().plan = nullptr; });
    ASSERT_TRUE(Both(30, &Client::Plays)) << log;
    EXPECT_EQ(second.Music(), "bgm_tumblewarden_ingame_default");
    EXPECT_FALSE(second.Asked()) << log;
    second.Do([] { EXPECT_EQ(PlayerContainer::LocalPlayer()->GetCount(), 1); });
    EXPECT_TRUE(Wait(2, [&] { return second.Do([] { return PlayerContainer::LocalPlayer()->IsMine(); }); }));

    ASSERT_TRUE(Both(300, &Client::SeesResult)) << log;
    Wait(1, [] { return false; });
    EXPECT_EQ(first.State(), second.State());
    // Read while the result is still open, because the next step leaves it and the stored best
    // wave is compared with this number.
    int wave = first.Wave();
    EXPECT_GT(wave, 2);
    ASSERT_TRUE(Both(60, &Client::LeavesResult)) << log;
    EXPECT_EQ(first.Music(), "bgm_tumblew_outgame");
    ExpectPaid(first, wave);
    ExpectPaid(second, wave);
}

TEST_F(BattleTest, HigherLevelPlayerBecomesMaster) {
    // Raises the second player's level on the server, before either of them looks for a match.
    first.Do([&] { first.backstage->Server().Find(second.Role())->role.lv = 3; });
    first.Do([] {
        Settings<DesktopSdkSettings>().switches["room_adjust"] = 1;
        PlatformController::InitSwitches().Detach();
        MatchingHelper::PlayCoOp(1).Detach();
    });
    Wait(1, [] { return false; });
    // Alone in the session, the first client holds the role. Without this check the last line
    // couldn't show that it moved to the player who joined later.
    EXPECT_TRUE(first.Do(ClientSession::IsSharedMasterOrSingle));
    second.Do([] { MatchingHelper::PlayCoOp(1).Detach(); });
    ASSERT_TRUE(Both(30, &Client::Plays)) << log;
    ASSERT_TRUE(Wait(10, [&] { return first.Wave() == 1; })) << log;
    EXPECT_TRUE(second.Do(ClientSession::IsSharedMasterOrSingle));
}

TEST_F(BattleTest, RejoinInABossWaveShowsTheBossTimer) {
    for (Client* client : {&first, &second}) client->Do([] { MatchingHelper::PlayCoOp(1).Detach(); });
    ASSERT_TRUE(Both(30, &Client::Plays)) << log;
    ASSERT_TRUE(Wait(10, [&] { return first.Wave() == 1; })) << log;
    // Which client is master isn't fixed, so it is looked up, and the boss wave is started on that
    // one.
    bool firstIsMaster = first.Do(ClientSession::IsSharedMasterOrSingle);
    (firstIsMaster ? first : second).Do([] { WaveController::Instance()->StartWave(10); });
    auto showsTimer = [] { return CanvasRoot::Instance()->node.FindBelow("bossTimeRoot")->Active(); };
    ASSERT_TRUE(Wait(10, [&] { return second.Do(showsTimer); }));

    second.Do([&] {
        Service<Faults>().plan = [port = std::to_string(relay)](ConnectionStep, std::string_view url) {
            return Fault{.cut = url.contains(":" + port)};
        };
    });
    ASSERT_TRUE(Wait(30, [&] { return second.Asked(); })) << log;
    // Here the relay is reachable again before the player confirms, so the first attempt to rejoin
    // can succeed.
    second.Do([] { Service<Faults>().plan = nullptr; });
    second.Confirm();
    ASSERT_TRUE(Wait(30, [&] { return second.Plays() && !second.Asked() && !second.Do(Loading::IsShow); })) << log;
    Wait(1, [] { return false; });
    // If the boss wave were already over, a missing timer on the second client would prove
    // nothing, so the first must still show one.
    ASSERT_TRUE(first.Do(showsTimer));
    EXPECT_TRUE(second.Do(showsTimer));
}

TEST_F(BattleTest, RejoiningASessionThatIsGoneFailsAtOnce) {
    for (Client* client : {&first, &second}) client->Do([] { MatchingHelper::PlayCoOp(1).Detach(); });
    ASSERT_TRUE(Both(30, &Client::Plays)) << log;
    for (Client* client : {&first, &second}) {
        client->Do([&] {
            Service<Faults>().plan = [port = std::to_string(relay)](ConnectionStep, std::string_view url) {
                return Fault{.cut = url.contains(":" + port)};
            };
        });
    }
    ASSERT_TRUE(Both(30, &Client::Asked)) << log;
    // The relay is reachable again before the wait, so the rejoin below can't fail because of the
    // cut.
    for (Client* client : {&first, &second}) client->Do([] { Service<Faults>().plan = nullptr; });
    Wait(61, [] { return false; });  // The relay closes the empty session.
    second.Confirm();
    // The old question has to disappear first. Otherwise the next line would be satisfied by it
    // and not by the new one that reports the failure.
    ASSERT_TRUE(Wait(1, [&] { return !second.Asked(); }));
    EXPECT_TRUE(Wait(2, [&] { return second.Asked(); })) << log;
}

TEST_F(BattleTest, ARunningBattleCanBeLeftForTheIntro) {
    first.Do([] { MatchingHelper::PlayPractice(1); });
    ASSERT_TRUE(Wait(30, [&] { return first.Plays() && first.Wave() == 2; })) << log;
    first.Do([] { GameSceneManager::ChangeScene(GameSceneType::IntroScene); });
    EXPECT_TRUE(Wait(30, [&] { return first.InLobby(); })) << log;
    EXPECT_FALSE(log.contains("destroyed object")) << log;
}

TEST_F(BattleTest, AnotherClientTakesOverTheServers) {
    int64_t role = second.Role();
    // The address only serves as a mark for the old login. It is compared and never read through,
    // since the object may be gone by then.
    auto* before = second.Do([] { return &OutGameClient::Role(); });
    first.Do([&] { first.backstage.reset(); });
    EXPECT_TRUE(Wait(30, [&] { return second.Do([] { return &OutGameClient::Role(); }) != before; })) << log;
    EXPECT_EQ(second.Role(), role);
}

TEST_F(BattleTest, FriendJoinsByRoomCode) {
    std::string code;
    first.Do([&] {
        GameSession::OnGlobalJoinSession().Add([&](const SessionInfo& session) { code = session.name; });
        MatchingHelper::CraeteCoOp(1).Detach();
    });
    ASSERT_TRUE(Wait(10, [&] { return code.size() == 5 && code[0] == '1'; })) << code << log;
    Wait(1, [] { return false; });  // Wait for the game server to register the room.
    // The task is kept and not detached, so that the test can see it finish. A wrong code must end
    // it without a single warning or error in the log.
    auto mistyped = second.Do([] { return MatchingHelper::JoinCoOp("2", 1); });
    ASSERT_TRUE(Wait(10, [&] { return mistyped.Finished(); }));
    EXPECT_EQ(log, "");
    second.Do([&] { MatchingHelper::JoinCoOp(code, 1).Detach(); });
    EXPECT_TRUE(Both(30, &Client::Plays)) << log;
}

TEST_F(BattleTest, InvitedNewPlayerSkipsTheTutorial) {
    std::string code;
    first.Do([&] {
        GameSession::OnGlobalJoinSession().Add([&](const SessionInfo& session) { code = session.name; });
        MatchingHelper::CraeteCoOp(1).Detach();
    });
    ASSERT_TRUE(Wait(10, [&] { return !code.empty(); })) << log;
    auto tutorialsDone = [&] { return first.backstage->Server().Look(second.Role())->role.tutorialList.size(); };
    ASSERT_EQ(tutorialsDone(), 0u);

    second.Do([&] {
        // The tutorial is made due and the invitation stored before the intro starts, so the intro
        // finds both and has to prefer the room.
        Service<BattleEntry>().isTutorialDue = [] { return true; };
        Service<Preferences>().SetInt("s_login_state", 1);
        Service<Preferences>().SetText("s_login_room", code);
        GameSceneManager::ChangeScene(GameSceneType::IntroScene);
    });
    ASSERT_TRUE(Both(30, &Client::Plays)) << log;
    EXPECT_TRUE(Wait(10, [&] { return second.Do(Controller::InGame::skipTutorialOnInvite); }));
    EXPECT_GT(tutorialsDone(), 0u);
    EXPECT_TRUE(Wait(10, [&] { return !second.Do(Loading::IsShow); })) << "the intro's gate stays closed";
}

TEST_F(BattleTest, LogsInAgainOnTheResultPopup) {
    first.Do([] { MatchingHelper::PlayPractice(1); });
    ASSERT_TRUE(Wait(30, [&] { return first.Plays() && first.Wave() == 1; })) << log;
    first.Do([] { InGameController::Instance()->GameFinish({.Wave = 1, .Reason = EGameOverReason::Wave}); });
    // The time scale is 0 on the result popup, so the new login has to work while game time stands
    // still.
    ASSERT_TRUE(Wait(30, [&] { return first.SeesResult() && first.loop.TimeScale() == 0; })) << log;

    auto record = [&] { return first.Do([] { return OutGameClient::Instance().root; }); };
    auto before = record();
    // First everything is cut. Then only addresses with "?p=" are, so that requests succeed while
    // the connection still fails, and at last nothing is. The login has to survive all three
    // stages.
    first.Do([] { Service<Faults>().plan = [](ConnectionStep, std::string_view) { return Fault{.cut = true}; }; });
    Wait(20, [] { return false; });
    // The game server answers the authentication again some time before it accepts a connection.
    first.Do([] {
        Service<Faults>().plan = [](ConnectionStep, std::string_view url) { return Fault{.cut = url.contains("?p=")}; };
    });
    Wait(20, [] { return false; });
    first.Do([] { Service<Faults>().plan = nullptr; });
    EXPECT_TRUE(Wait(20, [&] { return record() != before; })) << log;
    EXPECT_TRUE(first.SeesResult());
}

TEST_F(BattleTest, MatchmakingFallsBackToTheAi) {
    first.Do([] { MatchingHelper::PlayCoOp(1).Detach(); });
    ASSERT_TRUE(Wait(60, [&] { return first.Plays(); })) << log;
    // A co-op match was requested, but nobody else is looking for one, so the session must have
    // turned into a practice match.
    EXPECT_EQ(first.Do([] { return ClientSession::Config().gameMode; }), PracticeMode);
}

TEST_F(BattleTest, PracticeMatchPaysRewards) {
    first.Do([] { MatchingHelper::PlayPractice(1); });
    PlayAloneToTheEnd(2);
}

TEST_F(BattleTest, SoloTutorialPaysRewards) {
    first.Do([] {
        OutGameClient::Role().tutorialB = false;
        MatchingHelper::PlayTutorial();
    });
    PlayAloneToTheEnd(1, 0);  // A tutorial doesn't count as a game.
}

}  // namespace
