/*
 * Checks what a game sees of its Runner: ticks and clock, the order of hooks, networked values,
 * calls, and who owns an object as players leave, return or pass on the master role. RunnerTest
 * cases play alone or over memory connections, while each SharedTest case runs twice, over memory
 * and over sockets. A typical case enters two peers, changes an object on its owner, steps a few
 * frames and reads the other peer's copy. The steps are needed because changes travel through the
 * relay; until then a copy shows its old state.
 */
#include <deque>

#include "Simulation/Peers.h"

namespace {

class RunnerTest : public PeersTest {};

class SharedTest : public PeersTest, public testing::WithParamInterface<bool> {
  protected:
    // Runs before the test body, so the peers made there already connect to the server.
    SharedTest() {
        if (GetParam()) server.emplace(std::string(Key));
    }
};
INSTANTIATE_TEST_SUITE_P(Connections, SharedTest, testing::Bool(),
                         [](const auto& info) { return info.param ? "Sockets" : "Memory"; });

TEST_F(RunnerTest, PlaysAloneWithoutARelay) {
    Peer peer({});
    peers = {&peer};
    // Without a relay the start completes within the call, so nothing is stepped before the check.
    Task<ShutdownReason> start = peer.runner->Start({.userId = "7"});
    ASSERT_TRUE(start.Succeeded());
    EXPECT_TRUE(peer.runner->Host());
    EXPECT_EQ(peer.events, std::vector<std::string>{"+7"});
    int begun = peer.runner->Tick();
    EXPECT_GT(begun, 0);

    // The before callback runs between the wake and spawned hooks: state is readable by then, and
    // the name it sets is already in the spawned entry of the log.
    Counter& counter = peer.Spawn({.user = "7", .before = [](NetObject& object) {
                                       auto& counter = *object.Part<Counter>();
                                       EXPECT_EQ(counter.Sum, 100);
                                       counter.Name = "一二三四五六七八九十百千万";
                                   }});
    EXPECT_EQ(counter.log, (std::vector<std::string>{"wake", "spawned 一二三四五六七八九十百千", "after"}))
        << "cut to twelve characters";
    Step(40);
    // Forty frames of 0.025 s are one second, which makes 60 ticks, or one and a half a frame.
    EXPECT_EQ(counter.Ticks, 60) << "ticks keep their own rate";
    EXPECT_EQ(counter.frames, 40);

    TickTimer timer = TickTimer::After(*peer.runner, 0.1f);
    // At 60 ticks a second, 0.1 s is 6 ticks. The paused second that follows would be ten times as
    // long, yet the timer must not expire in it.
    EXPECT_EQ(timer.Remaining(*peer.runner), 6);
    EXPECT_FALSE(TickTimer().Remaining(*peer.runner));
    peer.runner->Pause(true);
    Step(40);
    EXPECT_FALSE(timer.Expired(*peer.runner));
    EXPECT_EQ(counter.Ticks, 60);
    EXPECT_EQ(counter.frames, 80) << "only ticks are paused";
    EXPECT_TRUE(counter.Rpc_Add(5));
    EXPECT_EQ(counter.Sum, 105);
    Ref<Counter> second = peer.Spawn();
    second->Root().Despawn();
    EXPECT_FALSE(second) << "a despawn works at once, also while paused";
    EXPECT_EQ(peer.runner->Objects().size(), 1u);

    peer.runner->Pause(false);
    peer.runner->Pump(RealSeconds(60));
    // Sixty seconds would be 3600 ticks, but one Pump runs no more than MostCaughtUp. The tick
    // number advances by the same amount, so the rest is dropped and not skipped over.
    EXPECT_EQ(counter.Ticks, 60 + Runner::MostCaughtUp);
    EXPECT_EQ(peer.runner->Tick(), begun + 60 + Runner::MostCaughtUp) << "single mode skips no tick";

    Ref<Counter> left = counter;
    peer.runner->Shutdown().Detach();
    EXPECT_EQ(peer.closed, ShutdownReason::Ok);
    EXPECT_FALSE(left);
}

// The relay's address may arrive after the player has given up.
TEST_F(RunnerTest, CannotStartAfterItsShutdown) {
    Peer peer(Connections());
    peer.runner->Shutdown().Detach();
    auto listed = peer.runner->JoinLobby(Args("7").endpoint), entered = peer.runner->Start(Args("7"));
    loop.Settle();
    std::vector<ShutdownReason> reasons;
    // Both tasks have finished, so this coroutine does not wait and fills reasons before the next
    // line reads it.
    Start([&]() -> Task<> { reasons = {co_await listed, co_await entered}; }).Detach();
    EXPECT_EQ(reasons, std::vector(2, ShutdownReason::Cancelled));
}

TEST_F(RunnerTest, ClockRunsOnAfterAnOutage) {
    constexpr double Frame = 0.025, OutageBegins = 3.9, OutageEnds = 9;
    for (bool delaysReplies : {false, true}) {  // Otherwise it delays the pings.
        std::unique_ptr<Connection> farEnd;
        Peer peer([&](const Endpoint&) {
            auto [near, far] = MemoryConnection();
            // The test keeps the relay's end of the connection and plays the relay by hand, which
            // lets it choose when each ping is answered.
            farEnd = std::move(far);
            return std::move(near);
        });
        peer.runner->Start(Args("1")).Detach();
        farEnd->Send(relay::Write(relay::Welcome{.you = {1}, .master = {1}, .clock = 1}));
        std::deque<relay::Ping> late;
        double mostWrong = 0;
        for (double time = 0; time < 15; time += Frame) {
            const double clock = 1 + time * Runner::TickRate;
            for (std::string message; farEnd->Receive(message);) {
                // Keeps the clock at which the ping arrived along with the time it was sent, for
                // the case where only the replies are late.
                if (message.starts_with("Ping")) late.push_back({FromJson<relay::Ping>(message.substr(4)).sent, clock});
            }
            if (!late.empty() && (time < OutageBegins || time > OutageEnds)) {  // They arrive one after another.
                // After the outage a round trip can look 5.1 s long. Halving it would put the
                // clock about 2.55 s wrong, some 153 ticks: behind when the replies were late,
                // ahead when the pings were.
                farEnd->Send(relay::Write(relay::Ping{late.front().sent, delaysReplies ? late.front().clock : clock}));
                late.pop_front();
            }
            peer.runner->Pump(RealSeconds(Frame));
            mostWrong = std::max(mostWrong, std::abs(peer.runner->Tick() - clock));
        }
        EXPECT_LE(mostWrong, Runner::MostCaughtUp) << (delaysReplies ? "late replies" : "late pings");
    }
}

TEST_F(RunnerTest, KeepsListsAndMapsInOrder) {
    Peer peer({});
    peer.runner->Start({}).Detach();
    Counter& counter = peer.Spawn();
    Changes changes(counter);
    EXPECT_TRUE(changes.Poll().empty()) << "the initial state is not a change";

    for (int key : {7, 3, 5, 1, 9}) counter.Boxes.Set(key, {static_cast<int16_t>(-key), 1, 0.5f});
    // Five entries fill the map. A new key throws, and the entries already there stay as they
    // were.
    EXPECT_THROW(counter.Boxes.Set(8, {}), std::out_of_range);
    counter.Boxes.Remove(3);
    counter.Boxes.Set(7, {70, 0, 0});
    std::string keys;
    for (const auto& [key, box] : counter.Boxes.Get())
        keys += std::to_string(key) + ":" + std::to_string(box.kind) + " ";
    // Setting a key again keeps its place, so 7 stays first with its new value, and removing 3
    // closes the gap without reordering the others.
    EXPECT_EQ(keys, "7:70 5:-5 1:-1 9:-9 ");
    EXPECT_FALSE(counter.Boxes.Find(3));
    EXPECT_THROW(counter.Boxes[4], std::out_of_range);

    // State is held in 32-bit words, and this value does not fit in one.
    counter.Sum = -5'000'000'000;
    EXPECT_EQ(counter.Sum, -5'000'000'000);
    // Sum comes first although Boxes was written first: the order is that of the declarations in
    // Counter.
    EXPECT_EQ(changes.Poll(), (std::vector<const NetProperty*>{&counter.Sum, &counter.Boxes}));
    EXPECT_TRUE(changes.Poll().empty());
}

TEST_F(RunnerTest, SpawnsInsideAnotherSpawn) {
    Peer peer({});
    peers = {&peer};
    peer.runner->Start({}).Detach();
    Ref<Counter> inner;
    Counter& outer = peer.Spawn({.before = [&](NetObject& object) {
        auto* outer = object.Part<Counter>();
        // Starts a second spawn while the first is still in its before callback, so that the two
        // objects can refer to each other before either after-spawn hook runs.
        peer.runner
            ->Spawn("Counter", {.before =
                                    [&](NetObject& object) {
                                        inner = object.Part<Counter>();
                                        inner->Friend = Ref<Counter>(outer);
                                        outer->Friend = inner;
                                    }})
            .Detach();
        EXPECT_EQ(inner->log.back(), "spawned ") << "its after-spawn hook waits for the whole batch";
    }});
    EXPECT_EQ(inner->log.back(), "after");
    EXPECT_EQ(outer.Friend->Friend.Get(), &outer);
    inner->Root().Despawn();
    // A reference to a despawned object reads as null, so it need not be cleared by hand.
    EXPECT_EQ(outer.Friend.Get(), nullptr);
}

TEST_P(SharedTest, KeepsTwoPeersEqual) {
    Peer a(Connections()), b(Connections());
    Enter(a, Args("1"));
    Enter(b, Args("2"));
    // Each peer hears of itself as well, and the later one also of the player who was there before
    // it.
    EXPECT_EQ(a.events, (std::vector<std::string>{"+1", "+2"}));
    EXPECT_EQ(b.events, (std::vector<std::string>{"+1", "+2"}));
    EXPECT_TRUE(a.runner->Host());
    EXPECT_FALSE(b.runner->Host());

    // Session-wide calls need no object.
    EXPECT_TRUE(b.door.Rpc_Enter("2", b.runner->Local()));
    Step(2);
    EXPECT_EQ(a.door.entered, "2=2 ");
    EXPECT_EQ(b.door.entered, "2=2 ");

    // State set before the spawn is visible in every hook on the other peer.
    Counter& mine = a.Spawn(
        {.at = {1, 2, 3}, .user = "2", .before = [](NetObject& object) { object.Part<Counter>()->Name = "first"; }});
    ObjectId id = mine.Root().Id();
    Step(2);
    Counter* copy = b.Find(id);
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->log, (std::vector<std::string>{"wake", "spawned first", "after"}));
    EXPECT_EQ(copy->Root().SpawnedAt(), Vec3(1, 2, 3));
    EXPECT_FALSE(copy->Mine());

    // The owner's next packet undoes a write on a copy, even if it carries no change.
    copy->Cargo = Box{9, 9, 9};
    copy->Boxes.Set(3, {1, 1, 1});
    EXPECT_EQ(copy->Cargo->kind, 9);
    Step(2);
    EXPECT_EQ(copy->Cargo->kind, -1);
    EXPECT_TRUE(copy->Boxes.Empty());
    EXPECT_GT(copy->replays, 0);

    // Calls run after the sender's state of their tick.
    mine.Ticks = 5000;
    mine.Rpc_Add(1);
    copy->Rpc_Add(10);
    EXPECT_EQ(copy->Sum, 110) << "at once on the sender";
    Step(3);
    EXPECT_GE(copy->seenTicks, 5000);
    // The initial 100 plus 1 from the owner and 10 from the copy, each counted once.
    EXPECT_EQ(copy->Sum, 111);
    EXPECT_EQ(mine.Sum, 111);
    EXPECT_EQ(mine.lastCaller, b.runner->Local());

    // Sender restrictions.
    EXPECT_FALSE(copy->Rpc_HostOnly());
    EXPECT_TRUE(mine.Rpc_HostOnly());
    EXPECT_TRUE(mine.Rpc_Name(std::string(492, 'x'), nullptr));
    // This peer does not own the object, but the object was spawned for its user, and From::Owner
    // admits that too.
    EXPECT_TRUE(copy->Rpc_Name("by its user", nullptr));
    EXPECT_FALSE(mine.Rpc_Name(std::string(493, 'x'), nullptr)) << "more than 512 bytes with its header";
    Step(3);
    EXPECT_EQ(copy->hostCalls, 1);
    EXPECT_EQ(mine.Name.Get(), "by its user");

    // Its user takes it over without losing the former owner's last writes.
    mine.Boxes.Set(1, {1, 2, 3});
    mine.Boxes.Set(2, {4, 5, 6});
    mine.Boxes.Remove(1);
    int64_t sum = mine.Sum;
    // Sent right before the request, so the call and the change of owner overlap. The new owner
    // has to end with the old sum plus 5, neither losing the call nor counting it twice.
    copy->Rpc_Add(5);
    copy->Root().RequestAuthority();
    Step(6);
    EXPECT_TRUE(copy->Mine());
    EXPECT_EQ(copy->Sum, sum + 5);
    EXPECT_FALSE(mine.Mine());
    EXPECT_EQ(copy->log.back(), "mine");
    EXPECT_EQ(mine.log.back(), "another's");
    EXPECT_EQ(copy->Boxes.Get().size(), 1u);
    mine.Root().Despawn();
    EXPECT_TRUE(mine.Root().Valid()) << "only the owner despawns";
    ExpectEqual();

    // An object that lives for one tick still reaches the other peer, with its last state.
    Counter& brief = b.Spawn();
    brief.Rpc_Add(1);
    copy->Friend = Ref<Counter>(brief);
    copy->Rpc_Name("x", Ref<Counter>(brief));
    brief.Root().Despawn();
    Step(3);
    // The call found the object still there, with its empty name. By now it is despawned, so the
    // reference stored in Friend reads as null.
    EXPECT_EQ(mine.log.back(), "friend ");
    EXPECT_EQ(mine.Friend.Get(), nullptr);
    ExpectEqual();

    int difference = a.runner->Tick() - b.runner->Tick();
    EXPECT_LE(std::abs(difference), 3);
}

TEST_F(RunnerTest, KeepsTheLastValidStateOfACopy) {
    Peer a(Connections()), b(Connections());
    Enter(a, Args("1"));
    Enter(b, Args("2"));
    // The spawning peer keeps this object and only the receiver rejects it, so the two peers
    // differ by one object from here on.
    a.Spawn().Cargo = Box{.speed = NAN};
    Counter& mine = a.Spawn();
    Step(2);
    ASSERT_EQ(b.runner->Objects().size(), 1u) << "an invalid spawn is ignored";
    Counter& copy = *b.Find(mine.Root().Id());

    mine.Sum = 5;
    // This key makes the whole state invalid for the receiver. It takes over no part of it, so Sum
    // stays at 100 until the map is cleared, and then becomes 5.
    mine.Boxes.Set(1 << 30, {});
    Step(2);
    EXPECT_EQ(copy.Sum, 100);
    mine.Boxes.Clear();
    Step(2);
    EXPECT_EQ(copy.Sum, 5);

    // This last value never becomes valid on the copy, so the peer that takes the object over goes
    // on from 5.
    mine.Sum = INT64_MAX;
    a.runner->Shutdown().Detach();
    copy.wanted = true;
    Step(6);
    ASSERT_TRUE(copy.Mine());
    EXPECT_EQ(copy.Sum, 5) << "a new owner continues from the valid state";
}

TEST_P(SharedTest, HandsOverTheMasterRole) {
    Peer a(Connections()), b(Connections());
    Enter(a, Args("1"));
    Enter(b, Args("2"));
    Counter& controller = a.Spawn({.followsHost = true});
    Counter& own = a.Spawn({.user = "1"});
    Step(2);
    Counter *there = b.Find(controller.Root().Id()), *others = b.Find(own.Root().Id());

    controller.Sum = 7;
    // Takes effect on this peer at once, before the relay has answered, so for a moment neither
    // peer drives the controller.
    a.runner->SetMaster(b.runner->Local());
    EXPECT_FALSE(a.runner->Host());
    EXPECT_FALSE(controller.Mine()) << "it stops driving at once";
    EXPECT_TRUE(own.Mine());
    // Spawned after the role was given away, so it does not move with the others and stays with
    // this peer.
    Counter& late = a.Spawn({.followsHost = true});
    int ticks = controller.Ticks;
    Step(4);
    EXPECT_TRUE(b.runner->Host());
    EXPECT_TRUE(there->Mine());
    EXPECT_FALSE(others->Mine());
    EXPECT_TRUE(late.Mine());
    // Written just before the handover, so the new host must have received the last state before
    // it went on.
    EXPECT_EQ(there->Sum, 7);
    EXPECT_GT(there->Ticks, ticks);
    ExpectEqual();

    // An object cannot be taken while its owner is connected.
    ObjectId other = b.Spawn({.user = "2"}).Root().Id();
    Step(2);
    Counter* theirs = a.Find(other);
    // The wish stays set. It is refused for now, and is granted further down once the owner has
    // left.
    theirs->wanted = true;
    Step(4);
    EXPECT_FALSE(theirs->Mine());

    // The host leaves. Its last call arrives, followsHost objects move on, and the rest go to whoever requests them.
    others->Rpc_Add(3);
    b.runner->Shutdown().Detach();
    Step(3);
    // The starting 100 plus the 3 of a call sent right before the shutdown.
    EXPECT_EQ(own.Sum, 103);
    Step(3);
    EXPECT_TRUE(theirs->Mine());
    EXPECT_EQ(a.events.back(), "-2");
    EXPECT_TRUE(a.runner->Host());
    EXPECT_TRUE(controller.Mine());
    ExpectEqual();

    // The last player rejoins before the old connection has timed out.
    ObjectId id = controller.Root().Id();
    Peer again(Connections());
    Enter(again, Args("1"));
    Step(3);
    EXPECT_TRUE(a.closed);
    EXPECT_TRUE(again.runner->Host());
    ASSERT_TRUE(again.Find(id));
    EXPECT_TRUE(again.Find(id)->Mine());
    ExpectEqual();
}

TEST_P(SharedTest, RejoinerReceivesAllObjectsOnceReady) {
    Peer a(Connections()), b(Connections()), again(Connections());
    Enter(a, Args("1"));
    Enter(b, Args("2"));
    Counter& counter = a.Spawn();
    // These are references, not plain pointers, since this peer is closed later in the test.
    Ref<Counter> units[] = {b.Spawn({.user = "2"}), b.Spawn({.user = "2"})};
    ObjectId id = units[1]->Root().Id();
    Step(5);
    // Closes the session to strangers. User 2 is already a member and can still come back.
    a.runner->SetOpen(false);
    Step(2);

    again.holdsBack = true;  // Its battle scene is still loading.
    StartArgs args = Args("2");
    args.mayCreate = false;
    Enter(again, args);
    EXPECT_EQ(again.runner->Players().size(), 2u);
    Step(2);
    EXPECT_TRUE(b.closed) << "the same user's new connection replaces the old one";
    // The peer has joined, but Acquire answers Retry, so it has no objects yet.
    EXPECT_EQ(again.runner->Objects().size(), 0u);
    counter.Name = "later";
    counter.Rpc_Add(5);
    Step(3);
    again.holdsBack = false;
    Step(2);
    ASSERT_EQ(again.runner->Objects().size(), 3u);
    Counter* copy = again.Find(counter.Root().Id());
    // The name was changed after the peer had joined, so the object is created from the newest
    // state and not from that of the moment of joining.
    EXPECT_EQ(copy->log[1], "spawned later");
    EXPECT_EQ(copy->lastCaller, a.runner->Local()) << "calls wait for their object";
    // Objects of the replaced connection do not return to their user by themselves; the new peer
    // has to request them.
    again.Find(id)->wanted = true;
    Step(4);
    EXPECT_TRUE(again.Find(id)->Mine());
    ExpectEqual();

    Peer stranger(Connections());
    Enter(stranger, Args("3"));
    EXPECT_EQ(stranger.closed, ShutdownReason::GameClosed);
}

}  // namespace
