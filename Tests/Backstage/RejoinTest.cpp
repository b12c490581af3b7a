// A player loses a cooperative battle's connection, and gets back to the battle or to the lobby.
#include <gtest/gtest.h>

#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/UnitSpawnHelper.h"
#include "Engine/Preferences.h"
#include "Engine/Web/Faults.h"
#include "Framework/GameSceneManager.h"
#include "Framework/LocalizationManager.h"
#include "Framework/Ui/Loading.h"
#include "Session/SessionLauncher.h"
#include "Support/TestPlayer.h"
#include "Support/TutorialDriver.h"

namespace {

// Begins every test with two fresh accounts in one cooperative battle. Both ask for a partner
// before either is awaited, since the battle needs the two of them.
struct RejoinTest : testing::Test {
    TestWorld world{Accounts::Fresh};
    TestPlayer first{world}, second{world, "second"};

    void SetUp() override {
        for (TestPlayer* player : {&first, &second}) player->Do([] { MatchingHelper::PlayCoOp(1).Detach(); });
        first.WaitForBattle();
        second.WaitForBattle();
    }
    static bool InLobby() { return GameSceneManager::IsCurrentScene(GameSceneType::LobbyScene); }
};

TEST_F(RejoinTest, RestartedClientRejoinsItsBattle) {
    // The one spawned unit serves as a mark: finding it after the restart shows that the client is
    // back in the same battle and not in a new one.
    second.Tap("GamePage/InGameSpawnButtonView");
    world.Run(5);
    second.SetFault({.cut = true});
    world.Run(2);

    second.Restart();
    // Replaces the cut by a delay on the relay's port alone, so the login is quick and joining the
    // battle is slow.
    second.SetFault({.delay = RealSeconds(2)},
                    fmt::format(":{}", world.RelayPort()));  // The intro's gate closes first.
    // Stops at whichever scene comes first, so a detour through the lobby would be noticed.
    second.WaitUntil([&] { return InLobby() || second.Sees("GamePage"); });
    ASSERT_FALSE(second.Do(InLobby));
    second.WaitUntil(Loading::IsFading);  // The gate opens over the battle.
    second.WaitForBattle();
    EXPECT_FALSE(second.Sees("SystemPopup"));
    second.Do([] { EXPECT_EQ(PlayerContainer::LocalPlayer()->GetCount(), 1); });
}

// The game server has ended the session of a device that slept, and a new login is under way.
TEST_F(RejoinTest, PhoneThatSleptRejoinsAtOnce) {
    first.Do([] {  // Holds out alone.
        // Six units keep the battle from being lost during the 70 seconds in which the partner is
        // away.
        for (int i = 0; i < 6; ++i) UnitSpawnHelper::SpawnPlayer(*PlayerContainer::LocalPlayer(), 4003).Detach();
    });
    second.CloseLid();
    world.Run(70);
    second.OpenLid();
    second.Tap("SystemPopup/okButton");
    second.WaitForBattle();
    // Spawning on one side and counting on the other proves that the two clients share a battle
    // again.
    second.Tap("GamePage/InGameSpawnButtonView");
    first.WaitUntil([] { return PlayerContainer::OtherPlayer()->GetCount() == 1; });
}

TEST_F(RejoinTest, LonePlayerReturnsToTheirBattle) {
    first.Tap("GamePage/InGameSpawnButtonView");
    second.CloseLid();
    world.Run(20);  // The partner is gone.
    // Cuts just the connection to the relay. The fault is lifted before the popup is confirmed, so
    // the attempt to rejoin finds a working line.
    first.SetFault({.cut = true}, fmt::format(":{}", world.RelayPort()));
    world.Run(0.5);
    first.SetFault({});
    first.Tap("SystemPopup/okButton");
    first.WaitForBattle();
    // The unit from before is still there, and a new one can be added, so the battle has continued
    // and takes input.
    first.Do([] { EXPECT_EQ(PlayerContainer::LocalPlayer()->GetCount(), 1); });
    first.Tap("GamePage/InGameSpawnButtonView");
    first.WaitUntil([] { return PlayerContainer::LocalPlayer()->GetCount() == 2; });
}

TEST_F(RejoinTest, BothPlayersReturnAfterClosingTheGame) {
    world.Run(8);
    // Both restart before either is awaited, so the battle has to outlast a time without any
    // player.
    for (TestPlayer* player : {&first, &second}) player->Restart();
    for (TestPlayer* player : {&first, &second}) player->WaitForBattle();
    auto players = [] { return GameSession::Current()->Runner().Players().size(); };
    EXPECT_EQ(first.Do(players), 2u);
    second.Tap("GamePage/InGameSpawnButtonView");
    first.WaitUntil([] { return PlayerContainer::OtherPlayer()->GetCount() == 1; });
}

TEST_F(RejoinTest, AStalledConnectionIsExplainedToBoth) {
    // Looks the text up inside the given client, so the check follows the language that client
    // uses.
    auto sees = [](TestPlayer& player, std::string_view key) {
        return player.Sees("stallRoot/" + player.Do([&] { return LocalizationManager::GetText(key); }));
    };
    second.Do([] {
        // The end is fixed once, when the plan is made, and each step waits for what is left until
        // then. A step after one second is held for three, and one after four seconds passes at
        // once, so the whole backlog is released together.
        Service<Faults>().plan = [end = Loop().RealTime() + RealSeconds(4)](ConnectionStep, std::string_view) {
            return Fault{.delay = std::max(end - Loop().RealTime(), RealSeconds(0))};
        };
    });
    // The stall lasts 4 seconds. The checks come after about 1.5, when it is too short to mention,
    // after 2.5, when each side gets its own text, and after 4.5, when it is over.
    world.Run(1.5);
    EXPECT_FALSE(first.Sees("stallRoot") || second.Sees("stallRoot"));
    world.Run(1);
    EXPECT_TRUE(sees(second, "ingame_stall_own"));
    EXPECT_TRUE(sees(first, "ingame_stall_partner"));
    world.Run(2);
    EXPECT_FALSE(first.Sees("stallRoot") || second.Sees("stallRoot"));
}

TEST_F(RejoinTest, MissedEndIsPaidInTheLobby) {
    world.Run(8);
    second.SetFault({.cut = true});
    world.Run(2);
    // The battle ends while the second player is cut off, so that client learns of the end and of
    // its reward only after the restart.
    first.Do([] { InGameController::Instance()->GameFinish({.Wave = 1, .Reason = EGameOverReason::Wave}); });
    first.Tap("GameResultPopup/closeButton");
    first.WaitForLobby();

    second.Restart();
    second.WaitFor("RewardResultPopup", 60);
    second.TakeRewards();
    second.WaitForLobby();
}

TEST_F(RejoinTest, FailedRejoinEndsInTheLobby) {
    // This cut is not lifted, so every attempt to rejoin fails while the other connections still
    // work.
    second.SetFault({.cut = true}, fmt::format(":{}", world.RelayPort()));
    // How many popups come is left open: each one is confirmed, for up to 60 rounds of a second,
    // until the client gives up and shows the lobby.
    for (int seconds = 0; seconds < 60 && !second.Do(InLobby); ++seconds) {
        if (second.Sees("SystemPopup")) second.Tap("SystemPopup/okButton");
        world.Run(1);
    }
    second.WaitForLobby(10);
}

// The link to a friend's room has opened the game for the first time.
TEST(InvitedNewcomerTest, ReturnsToTheBattle) {
    TestWorld world(Accounts::TutorialB);
    TestPlayer host(world, {.name = "host", .beforeBoot = TurnOffTutorials});
    host.Do([] { MatchingHelper::CraeteCoOp(1).Detach(); });
    // The room's name is read once the session is running.
    host.WaitUntil([] { return GameSession::Current()->Runner().Running(); });
    const std::string room = host.Do([] { return GameSession::Current()->Runner().Session().name; });
    // The two preferences are written before the client boots, as the start-up reads the
    // invitation from them. It leads straight into the battle, so there is no lobby to wait for.
    TestPlayer guest(world, {.name = "guest", .waitsForLobby = false, .beforeBoot = [&] {
                                 Service<Preferences>().SetInt("s_login_state", 1);
                                 Service<Preferences>().SetText("s_login_room", room);
                             }});
    guest.WaitForBattle();
    guest.SetFault({.cut = true}, fmt::format(":{}", world.RelayPort()));
    world.Run(0.5);
    guest.SetFault({});
    guest.Tap("SystemPopup/okButton");
    guest.WaitForBattle();
    EXPECT_FALSE(guest.Sees("SystemPopup"));
}

}  // namespace
