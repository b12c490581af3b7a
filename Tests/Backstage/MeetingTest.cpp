// Players who tap "quick match" at different moments, as whole clients against the real servers.
#include <gtest/gtest.h>

#include "Battle/Rules/InGameController.h"
#include "Data/Tables/Battle.h"
#include "Engine/Web/Faults.h"
#include "Framework/Ui/Toast.h"
#include "OutGame/GameErrorHandler.h"
#include "Protocol/GDRole.h"
#include "Server/GameServer.h"
#include "Session/ReadyContainer.h"
#include "Session/SessionLauncher.h"
#include "Simulation/Relay.h"
#include "Support/TestPlayer.h"

namespace {

// Serves as a second base of the parameterized fixtures and as a local object in the plain tests.
// The clients are declared after the world and thus destroyed before it. They are held by pointer,
// so references from Add stay valid when the vector grows.
struct MeetingWorld {
    TestWorld world;
    std::vector<std::unique_ptr<TestPlayer>> players;

    // Returns a client with the matching popup open and no search begun. The name uses the size
    // before insertion, so the accounts are player0, player1 and so on, and each has its own
    // record.
    TestPlayer& Add(int level = 10) {
        auto& player =
            *players.emplace_back(std::make_unique<TestPlayer>(world, fmt::format("player{}", players.size())));
        player.EditRole([=](GDRole& role) { role.lv = level; });
        player.Tap("quickButton");
        world.Run(0.5);  // The popup starts nothing during its show animation.
        return player;
    }
    // Takes no player: it answers for the client in which it is evaluated, which WaitUntil takes
    // care of. The session is tested for null first, since there is none before a search.
    static bool IsInRoom() { return GameSession::Current() && GameSession::Current()->Runner().Running(); }
    // Returns as soon as the player is in a room, even if alone there. Delays in the tests are
    // counted from this moment, not from a meeting.
    static void Search(TestPlayer& player) {
        player.Tap("quickStartBtn");
        player.WaitUntil(IsInRoom);
    }
    static std::string OpenRoom(TestPlayer& host) {  // Returns the code that a friend types.
        host.Do([] { MatchingHelper::CraeteCoOp(1).Detach(); });
        host.WaitUntil(IsInRoom);
        return host.Do([] { return GameSession::Current()->Runner().Session().name; });
    }
    // Counts the player too: 0 means no session, 1 waiting alone, 2 a partner in the room.
    static size_t PlayersWith(TestPlayer& player) {
        return player.Do([] { return GameSession::Current() ? GameSession::Current()->Runner().Players().size() : 0; });
    }
    // Two players in each room don't prove a meeting, as each might have met somebody else. The
    // equal room names do.
    static void ExpectToMeet(TestPlayer& one, TestPlayer& other) {
        for (TestPlayer* player : {&one, &other}) player->WaitForBattle();
        for (TestPlayer* player : {&one, &other}) EXPECT_EQ(PlayersWith(*player), 2u);
        auto battle = [] { return GameSession::Current()->roomName; };
        EXPECT_EQ(one.Do(battle), other.Do(battle));
    }
};

// ---- the moment -----------------------------------------------------------------------------------------------------

struct Meeting {
    // Runs from the moment the first player is in a room to the tap of the second.
    double offset;  // In seconds.
    int firstLevel = 10, secondLevel = 10;
};

class MeetingTest : public testing::TestWithParam<Meeting>, public MeetingWorld {};

TEST_P(MeetingTest, HappensWheneverTwoSearchAtTheSameTime) {
    TestPlayer &first = Add(GetParam().firstLevel), &second = Add(GetParam().secondLevel);
    Search(first);
    world.Run(GetParam().offset);
    Search(second);
    ExpectToMeet(first, second);
}

// The offsets come close to the ten seconds after which a lone search ends with the computer. A
// single number keeps both levels at 10, while {1, 6, 50} lets levels 6 and 50 search one second
// apart.
const Meeting Meetings[] = {{0}, {5}, {7.5}, {9.5}, {1, 6, 50}, {8, 50, 20}};
// GoogleTest wants unique names of letters, digits and underscores, so the offset is written in
// whole milliseconds: {7.5} becomes Levels10And10After7500Ms.
std::string NameOf(const testing::TestParamInfo<Meeting>& test) {
    auto [offset, first, second] = test.param;
    return fmt::format("Levels{}And{}After{}Ms", first, second, static_cast<int>(1000 * offset));
}
INSTANTIATE_TEST_SUITE_P(, MeetingTest, testing::ValuesIn(Meetings), NameOf);

TEST(LevelTierTest, AreLeftWhenTheSearchWidens) {
    MeetingWorld meeting;
    TestPlayer &low = meeting.Add(10), &high = meeting.Add(20);
    for (TestPlayer* player : {&low, &high}) {
        // Each client has its own tables, so both are changed, and before the search begins. The
        // bounds 5, 15, 30 and 60 separate level 10 from level 20.
        player->Do(
            [] { const_cast<Table::MatchingConfig&>(Table::MatchingConfig::Get()).MatchingTiers = {5, 15, 30, 60}; });
        meeting.Search(*player);
    }
    meeting.world.Run(4);
    // After four seconds the players are still apart, which shows that the tiers do count. The
    // meeting below must then come from the widened search.
    EXPECT_EQ(meeting.PlayersWith(low), 1u);
    meeting.ExpectToMeet(low, high);
}

// ---- a partner who leaves again -------------------------------------------------------------------------------------

struct Departure {
    // Becomes part of the test's name, so it must keep to letters and digits.
    const char* name;
    void (*leave)(TestPlayer&);
};
class DepartureTest : public testing::TestWithParam<Departure>, public MeetingWorld {};

TEST_P(DepartureTest, LeavesTheOtherSearching) {
    TestPlayer &player = Add(), &leaver = Add(), &third = Add();
    // The leaver searches first and is alone for three seconds, so the player joins a room that
    // somebody else opened and must be able to go on without its founder.
    Search(leaver);
    world.Run(3);
    Search(player);
    GetParam().leave(leaver);
    // The loss has to be noticed within a second, for a cancelled search as well as for a cut
    // connection.
    ASSERT_TRUE(world.RunUntil([&] { return PlayersWith(player) == 1; }, 1));
    // Time for a wrong reaction to appear. The search must go on silently, with its popup open and
    // no toast.
    world.Run(2);
    EXPECT_TRUE(player.Sees("RandomMatchingPopup"));
    EXPECT_EQ(player.Do(Toast::LastToastText), "");
    Search(third);
    ExpectToMeet(player, third);
}

TEST_P(DepartureTest, LeavesAFriendRoomOpen) {
    TestPlayer &host = Add(), &leaver = Add(), &third = Add();
    std::string code = OpenRoom(host);
    // Waits until the guest is inside, so that the departure below really happens from the room.
    auto join = [&](TestPlayer& guest) {
        guest.Do([&] { MatchingHelper::JoinCoOp(code, 1).Detach(); });
        guest.WaitUntil(IsInRoom);
    };
    join(leaver);
    GetParam().leave(leaver);
    ASSERT_TRUE(world.RunUntil([&] { return PlayersWith(host) == 1; }, 1));
    world.Run(2);
    // The same code must still lead to the room after its first guest has gone.
    join(third);
    ExpectToMeet(host, third);
}

const Departure Departures[] = {
    {"ByCancelling", [](TestPlayer& leaver) { leaver.Do(MatchingHelper::Cancel); }},
    {"ByLosingTheConnection", [](TestPlayer& leaver) { leaver.SetFault({.cut = true}); }},
};
INSTANTIATE_TEST_SUITE_P(, DepartureTest, testing::ValuesIn(Departures),
                         [](const auto& test) { return test.param.name; });

// The players identify themselves during the first frames, and then load the battle.
class SuddenDepartureTest : public testing::TestWithParam<int>, public MeetingWorld {};

TEST_P(SuddenDepartureTest, LeavesABattleWithTheComputer) {
    TestPlayer &player = Add(), &leaver = Add();
    Search(player);
    // Not Search, which would wait for the leaver's own room: the frames below are counted from
    // the moment the player sees two in the room.
    leaver.Tap("quickStartBtn");
    player.WaitUntil([&] { return PlayersWith(player) == 2; });
    // One step is 0.025 seconds, so 6 stands for 0.15 seconds and 20 for half a second after the
    // partner appeared.
    world.Run(0.025 * GetParam());
    leaver.Restart();
    player.WaitForBattle(20);
    // The computer isn't counted among the players of the session.
    EXPECT_EQ(PlayersWith(player), 1u);
    EXPECT_FALSE(player.Sees("SystemPopup"));
    // The player starts with 25 and a battle costs 5. So 20 means one payment, and 15 would mean
    // that the abandoned battle was paid as well.
    player.OnServer([](Player& stored) { EXPECT_EQ(stored.role.GetItemCount(ItemType::Stamina), 20) << "paid twice"; });
}
INSTANTIATE_TEST_SUITE_P(Frames, SuddenDepartureTest, testing::Values(0, 3, 4, 5, 6, 14, 20),
                         testing::PrintToStringParamName());

// The computer takes the leaver's place in a new battle, which the game server refuses.
TEST(ReplacementTest, CostsNothingIfItFails) {
    MeetingWorld meeting;
    TestPlayer &player = meeting.Add(), &leaver = meeting.Add();
    meeting.Search(player);
    leaver.Tap("quickStartBtn");
    // With the room record present, the meeting is settled. From here on a departure leads to a
    // new battle instead of a further search.
    player.WaitUntil([] { return GameSession::Current() && GameSession::Current()->RoomRecord(); });
    meeting.world.OnServer([](GameServer& server) {
        // Refuses this one command and lets the others through, so the client can still return to
        // the lobby and talk to the server.
        server.beforeCommand = [](std::string_view command) {
            if (command == "ingame_enter") throw Refusal(EErrorCode::UNKOWN_ERROR, "not now");
        };
    });
    leaver.Restart();
    player.Tap("SystemPopup/okButton");
    player.WaitForLobby();
    // The full 25 are still there, as the battle was never entered.
    player.OnServer([](Player& stored) { EXPECT_EQ(stored.role.GetItemCount(ItemType::Stamina), 25); });
}

// The other player learns in one frame that both are ready and that the partner has left.
class LastMomentTest : public testing::TestWithParam<bool>, public MeetingWorld {};

TEST_P(LastMomentTest, CostsNoSecondBattle) {
    const bool isGuest = GetParam();
    TestPlayer &player = Add(), &leaver = Add();
    // Whoever searches first opens the room. If the guest is to leave, the player goes first,
    // otherwise the leaver does.
    Search(isGuest ? player : leaver);
    (isGuest ? leaver : player).Tap("quickStartBtn");
    // The id is read beforehand and kept as text, the form in which IsReady is asked. The wait
    // ends when the leaver's own client counts it as ready to initialize the battle.
    leaver.WaitUntil([id = std::to_string(leaver.Role().id)] {
        return GameSession::Current() && GameSession::Current()->RoomRecord() &&
               Controllers::GetOrNew<ReadyContainer>().IsReady(PlayerReadyType::GameInitialize, id);
    });
    // The guest gets two steps of 0.025 seconds and the host one, so that the departure arrives
    // together with the readiness of both.
    world.Run(isGuest ? 0.05 : 0.025);
    leaver.Restart();
    player.WaitForBattle();
    player.OnServer([](Player& stored) { EXPECT_EQ(stored.role.GetItemCount(ItemType::Stamina), 20) << "paid twice"; });
}
INSTANTIATE_TEST_SUITE_P(, LastMomentTest, testing::Bool(),
                         [](const auto& test) { return test.param ? "GuestLeaves" : "HostLeaves"; });

TEST(FriendRoomTest, TellsTheGuestThatItHasClosed) {
    MeetingWorld meeting;
    TestPlayer &host = meeting.Add(), &guest = meeting.Add();
    std::string code = MeetingWorld::OpenRoom(host);
    guest.Do([&] { MatchingHelper::JoinCoOp(code, 1).Detach(); });
    // The guest must be seen in the room before it closes, or there would be nobody to tell.
    host.WaitUntil([&] { return meeting.PlayersWith(host) == 2; });
    host.Do(MatchingHelper::Cancel);
    guest.WaitUntil(
        [] { return Toast::LastToastText() == LocalizationManager::GetText("popup_matching_room_tips_2"); });
}

TEST(FriendRoomTest, RewardsTheHostOfANewcomer) {
    MeetingWorld meeting;
    TestPlayer &host = meeting.Add(), &guest = meeting.Add(1);
    guest.EditRole([](GDRole& role) { role.achievementQuest = {}; });  // The sample players have fought together.
    // Taken before the room opens, since both counters must rise by exactly one through this
    // single battle.
    const GDRole before = host.Role();
    std::string code = MeetingWorld::OpenRoom(host);
    guest.Do([&] { MatchingHelper::JoinCoOp(code, 1).Detach(); });
    host.WaitFor("InGameStartView/新守护者");
    host.WaitForBattle();
    // Ends the battle at once from the host's side, so the result appears without any waves being
    // played.
    host.Do([] { InGameController::Instance()->GameFinish({.Wave = 1, .Reason = EGameOverReason::Wave}); });
    host.WaitFor("GameResultPopup/~卷轴翻倍");
    EXPECT_EQ(host.Role().inviteInfo.inviteTimes, before.inviteInfo.inviteTimes + 1);
    EXPECT_EQ(host.Role().inviteCount, before.inviteCount + 1);
}

// The guest couldn't return to the battle, and types its code instead.
TEST(FriendRoomTest, CantBeJoinedOnceItsBattleRuns) {
    MeetingWorld meeting;
    TestPlayer &host = meeting.Add(), &guest = meeting.Add();
    std::string code = MeetingWorld::OpenRoom(host);
    guest.Do([&] { MatchingHelper::JoinCoOp(code, 1).Detach(); });
    guest.WaitForBattle();
    guest.Restart();
    // The fault is limited to addresses with the relay's port. The login still works, but the way
    // back into the battle is barred, so the guest lands in the lobby.
    guest.SetFault({.cut = true}, fmt::format(":{}", meeting.world.RelayPort()));
    guest.WaitForLobby();
    guest.SetFault({});
    // The task is kept rather than detached, because the test asks whether it finishes. An attempt
    // that hangs would fail after two seconds.
    Task<ShutdownReason> joins = guest.Do([&] { return MatchingHelper::JoinCoOp(code, 1); });
    guest.WaitUntil([&] { return joins.Finished(); }, 2);
}

TEST(FriendRoomTest, IsNotFoundWhileItsPlayersSeeTheResult) {
    MeetingWorld meeting;
    TestPlayer &host = meeting.Add(), &guest = meeting.Add(), &late = meeting.Add();
    std::string code = MeetingWorld::OpenRoom(host);
    guest.Do([&] { MatchingHelper::JoinCoOp(code, 1).Detach(); });
    host.WaitForBattle();
    host.Do([] { InGameController::Instance()->GameFinish({.Wave = 1, .Reason = EGameOverReason::Wave}); });
    host.WaitFor("GameResultPopup");

    late.Tap("createBtn");
    late.Tap("joinBtn");
    // The input field takes the session name without its first character, whereas JoinCoOp is
    // given the whole name.
    late.Type("joinInput", code.substr(1));
    late.Tap("MatchingPopup/joinBtnRoot");
    late.WaitFor("ToastView/找不到这个房间");
    EXPECT_FALSE(late.Sees("SystemPopup"));
}

// The guest loses the connection while both load the battle, and rejoins it before the host learns of that and leaves.
class StalledHostTest : public testing::TestWithParam<double>, public MeetingWorld {};

TEST_P(StalledHostTest, LeavesNobodyInABattleThatNeverBegan) {
    TestPlayer &host = Add(), &guest = Add();
    Search(host);
    guest.Tap("quickStartBtn");
    // The controller exists once the host has begun to set up the battle, which is the moment to
    // stall it.
    host.WaitUntil([] { return InGameController::IsValid(); });
    host.Do([] {
        // The end is fixed when the plan is made, and each connection step is put off until then.
        // With 1 second, a step after 0.4 seconds waits 0.6, and steps after the end wait 0.
        Service<Faults>().plan = [end = Loop().RealTime() + RealSeconds(GetParam())](ConnectionStep, std::string_view) {
            return Fault{.delay = std::max(end - Loop().RealTime(), RealSeconds(0))};
        };
    });
    guest.SetFault({.cut = true}, fmt::format(":{}", world.RelayPort()));
    // Short enough for the guest to be back while the host is still stalled, even in the case of
    // 0.3 seconds.
    world.Run(0.05);
    guest.SetFault({});
    host.WaitForBattle();
    guest.WaitForLobby();
    // The guest's battle never began, so its 25 stamina must be untouched.
    guest.OnServer([](Player& stored) { EXPECT_EQ(stored.role.GetItemCount(ItemType::Stamina), 25); });
}
INSTANTIATE_TEST_SUITE_P(Ms, StalledHostTest, testing::Values(0.3, 1),
                         [](const auto& test) { return std::to_string(static_cast<int>(1000 * test.param)); });

TEST(BattleSetUpTest, LostNetworkIsCalledThat) {
    MeetingWorld meeting;
    TestPlayer &player = meeting.Add(), &mate = meeting.Add();
    for (TestPlayer* one : {&player, &mate}) one->Tap("quickStartBtn");
    player.WaitUntil([] { return GameSession::Current() && GameSession::Current()->RoomRecord(); });
    // Without an address the cut applies to all connections, unlike the cuts of the relay alone.
    player.SetFault({.cut = true});
    player.WaitFor("SystemPopup/~目前网络");
}

// The third player finds both in one session, and opens another.
TEST(ThreePlayersTest, MeetWhenOneLeavesDuringTheMeeting) {
    MeetingWorld meeting;
    TestPlayer &player = meeting.Add(), &leaver = meeting.Add(), &third = meeting.Add();
    meeting.Search(player);
    leaver.Do([] {  // The connection is too slow to introduce the players to each other.
        // Delays just what the leaver receives, by two seconds. What it sends arrives at once, so
        // the player sees a partner who doesn't yet know of the player.
        Service<Faults>().plan = [](ConnectionStep step, std::string_view) {
            return Fault{.delay = RealSeconds(step == ConnectionStep::Receive ? 2 : 0)};
        };
    });
    leaver.Tap("quickStartBtn");
    player.WaitUntil([&] { return meeting.PlayersWith(player) == 2; });
    meeting.Search(third);
    // Leaves two players alone in different sessions, who must still find each other.
    leaver.Restart();
    meeting.ExpectToMeet(player, third);
}

// The battle would cost stamina, and end as soon as the player answers the error, or seconds later.
TEST(LoneSearchTest, StartsNoBattleBehindAnError) {
    MeetingWorld meeting;
    TestPlayer& player = meeting.Add();
    // Asks the server's record, because the payment is booked there. The result comes out through
    // the captured variable.
    auto stamina = [&] {
        int64_t count = 0;
        player.OnServer([&](Player& stored) { count = stored.role.GetItemCount(ItemType::Stamina); });
        return count;
    };
    int64_t before = stamina();
    meeting.Search(player);
    // Nine seconds are one less than a lone search lasts. The five seconds with the error open
    // pass that limit, and no battle may start behind it.
    meeting.world.Run(9);
    player.Do(GameErrorHandler::ShowServerNetworkErrorAndIntro);
    meeting.world.Run(5);
    player.Tap("SystemPopup/okButton");
    player.WaitForLobby();
    EXPECT_EQ(stamina(), before);

    meeting.world.Run(3);
    player.Do(GameErrorHandler::ShowInGameNetworkError);
    player.WaitFor("SystemPopup/okButton");
    player.Tap("SystemPopup/okButton");
    meeting.world.Run(1);
    // The second case: the error has been answered, and a battle is requested one second later.
    // After six more seconds the player must be in the lobby with the stamina unchanged.
    player.Do([] { MatchingHelper::PlayPractice(1); });
    meeting.world.Run(6);
    player.WaitForLobby();
    EXPECT_EQ(stamina(), before);
}

TEST(FullRelayTest, OffersTheComputerButNoFriendRoom) {
    MeetingWorld meeting;
    TestPlayer &player = meeting.Add(), &host = meeting.Add();
    // Built and destroyed inside OnServer, so that the relay lives and ends where the server runs.
    // The reset at the end of the test keeps it from being destroyed on leaving the function.
    std::optional<RelayServer> full;
    // Port 0 lets the system pick a free port, which Port() then reports. A limit of 0 clients
    // means that nobody gets in.
    meeting.world.OnServer([&](GameServer&) { full.emplace("a key", 0, RelayLimits{.clients = 0}); });
    for (TestPlayer* one : {&player, &host}) {
        one->Do([&] {
            // Replaces the port and keeps the rest of the address, so the clients reach the full
            // relay instead of the usual one.
            GameSession::Relay() = [port = full->Port()](Endpoint relay) {
                relay.port = port;
                return OpenSocket(relay);
            };
        });
    }
    player.Tap("quickStartBtn");
    player.WaitForBattle(10);
    EXPECT_TRUE(player.Do([] { return GameSession::Current()->Config().IsSingleMode(); }));

    host.Tap("createBtn");
    host.Tap("createSubBtn");
    // A friend room can't be replaced by the computer, so the host is told by a toast, without an
    // error popup.
    host.WaitUntil(
        [] { return Toast::LastToastText() == LocalizationManager::GetText("toast_matching_max_ccu_reached"); });
    EXPECT_FALSE(host.Sees("SystemPopup"));
    meeting.world.OnServer([&](GameServer&) { full.reset(); });
}

// A search of ten seconds ends with the computer, also if somebody has come and gone meanwhile.
TEST(LoneSearchTest, EndsWithTheComputer) {
    MeetingWorld meeting;
    TestPlayer &lone = meeting.Add(), &visited = meeting.Add(20), &visitor = meeting.Add();
    auto playsAlone = [](TestPlayer& player) {
        return player.Do([] { return GameSession::Current() && GameSession::Current()->Config().IsSingleMode(); });
    };
    meeting.Search(lone);
    // The two limits enclose the ten seconds: not yet after 9.5, but by 10.1.
    EXPECT_FALSE(meeting.world.RunUntil([&] { return playsAlone(lone); }, 9.5));
    EXPECT_TRUE(meeting.world.RunUntil([&] { return playsAlone(lone); }, 0.6));
    meeting.Search(visited);
    meeting.world.Run(7);
    meeting.Search(visitor);
    visitor.Do(MatchingHelper::Cancel);
    // Seven seconds have passed before the visitor and two more pass here, so the computer is
    // still due. It must come within the next 1.1 seconds, which shows that the visit didn't start
    // the ten seconds anew.
    EXPECT_FALSE(meeting.world.RunUntil([&] { return playsAlone(visited); }, 2));
    EXPECT_TRUE(meeting.world.RunUntil([&] { return playsAlone(visited); }, 1.1));
}

}  // namespace
