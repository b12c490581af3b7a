// A fixture with a relay and several peers on one stepped clock, and a minimal game for them to play.
#pragma once

#include <gtest/gtest.h>

#include <thread>

#include "Engine/MainLoop.h"
#include "Simulation/Relay.h"
#include "Simulation/Runner.h"
#include "Simulation/Ticket.h"

struct Box {
    int16_t kind = 0;
    uint8_t level = 0;
    float speed = 0;
};

// Counts its ticks and the values that calls add.
class Counter : public Behaviour {
  public:
    Net<int> Ticks{this, "Ticks"};
    Net<int64_t> Sum{this, "Sum", 100};
    // The limit counts characters, not bytes: a name of thirteen Chinese characters loses only its
    // last, though each takes three bytes in UTF-8.
    NetText<12> Name{this, "Name"};
    Net<Box> Cargo{this, "Cargo", {.kind = -1, .level = 2, .speed = 0.5f}};
    NetMap<int, Box, 5> Boxes{this, "Boxes"};
    Net<Ref<Counter>> Friend{this, "Friend"};
    // The last argument says who may send the call. A call refused for its sender or its length
    // returns false.
    Call<int> Rpc_Add{this, &Counter::Add, From::Any};
    Call<std::string, Ref<Counter>> Rpc_Name{this, &Counter::Rename, From::Owner};
    Call<> Rpc_HostOnly{this, &Counter::HostOnly, From::Host};

    std::vector<std::string> log;  // The hooks that ran on this copy.
    int replays = 0, frames = 0, hostCalls = 0, seenTicks = 0;
    bool wanted = false;  // Requests authority every frame until it is granted.

    void Add(const Caller& caller, int more) {
        // Keeps the ticks this copy had when the call ran, which shows whether the sender's state
        // of that tick was applied first.
        seenTicks = Ticks;
        lastCaller = caller.player;
        // Runs on copies too, but there the owner's state later replaces the result. In
        // KeepsTwoPeersEqual a copy reads 110 after its own call, then 111 once the owner has
        // counted both.
        Sum += more;
    }
    void Rename(std::string name, Ref<Counter> other) {
        Name = name;
        log.push_back(other ? "friend " + other->Name.Get() : "no friend");
    }
    void HostOnly() { ++hostCalls; }
    PlayerId lastCaller;

  protected:
    void Wake() override {
        // State is not readable yet in this hook. On the spawning peer, the before callback of the
        // spawn can already read and set it.
        EXPECT_THROW(Ticks.Get(), std::logic_error);
        log.push_back("wake");
    }
    void Spawned() override { log.push_back("spawned " + Name.Get()); }
    void AfterSpawned() override { log.push_back("after"); }
    void Tick() override { ++Ticks; }
    void Replay() override { ++replays; }
    void Frame() override {
        ++frames;
        // Repeats the request because one may come too early: HandsOverTheMasterRole sets wanted
        // while the owner is still connected, and the object changes hands only after that owner
        // has left.
        if (wanted && !Mine()) Root().RequestAuthority();
    }
    void AuthorityChanged() override { log.push_back(Mine() ? "mine" : "another's"); }
    void Despawned() override { log.push_back("despawned " + Name.Get()); }
};

// A session-wide call that needs no spawned object.
class Door : public Behaviour {
  public:
    Call<std::string, PlayerId> Rpc_Enter{this, &Door::Enter, From::Any};
    std::string entered;
    void Enter(std::string user, PlayerId player) { entered += user + "=" + std::to_string(player.value) + " "; }
};

class Peer : public ObjectProvider, public RunnerEvents {
  public:
    explicit Peer(Dial dial) : runner(Make<Runner>(*this, *this, std::move(dial))) {}

    Own<Runner> runner;
    // Has to stay below runner, since members are initialised in order of declaration and this one
    // adds a part through it.
    Door& door = runner->Common().Add<Door>();
    bool holdsBack = false;
    std::vector<std::string> events;
    std::vector<SessionInfo> sessions;
    std::optional<ShutdownReason> closed;

    Answer Acquire(NetObject& object) override {
        // Acts as a scene that is still loading: the object is not created yet, and calls to it
        // wait until a later attempt answers Ready.
        if (holdsBack) return Answer::Retry;
        if (object.Address() != "Counter") return Answer::Failed;
        object.Add<Counter>();
        return Answer::Ready;
    }
    void PlayerJoined(PlayerId player) override { events.push_back("+" + std::string(runner->User(player))); }
    void PlayerLeft(PlayerId player) override { events.push_back("-" + std::string(runner->User(player))); }
    void SessionsListed(const std::vector<SessionInfo>& list) override { sessions = list; }
    void Closed(ShutdownReason reason) override {
        EXPECT_FALSE(closed) << "closed twice";
        closed = reason;
        for (NetObject* object : runner->Objects()) EXPECT_NO_THROW(object->Part<Counter>()->Ticks.Get());
    }

    Counter& Spawn(SpawnArgs args = {}) {
        // Expects the new object at once and at the end of the list, so holdsBack must be unset.
        size_t before = runner->Objects().size();
        runner->Spawn("Counter", std::move(args)).Detach();
        EXPECT_GT(runner->Objects().size(), before);
        return *runner->Objects().back()->Part<Counter>();
    }
    Counter* Find(ObjectId id) {
        auto* part = dynamic_cast<Counter*>(runner->Find(id, 0));
        return part;
    }
};

class PeersTest : public testing::Test {
  protected:
    static constexpr std::string_view Key = "key of the tests";

    MainLoop loop;
    Relay relay{std::string(Key)};
    std::optional<RelayServer> server;  // When set, it replaces `relay` and peers connect over sockets.
    // Plain pointers, which Step pumps. A test that destroys a listed peer has to take it out
    // before the next Step.
    std::vector<Peer*> peers;

    // In seconds this is 1'700'000'000. Tickets from Args carry 1'800'000'000 as their end, so
    // they are still valid.
    PeersTest() { loop.SetUtcMicroseconds(1'700'000'000'000'000); }

    const Relay& Core() const { return server ? server->Core() : relay; }
    StartArgs Args(std::string user, std::string session = "room") const {
        Endpoint endpoint{.ticket = Ticket{"realm", user, 1'800'000'000}.Sign(Key),
                          .version = "1",
                          .region = "here",
                          .host = "127.0.0.1"};
        if (server) endpoint.port = server->Port();
        return {.mode = SessionMode::Shared, .endpoint = endpoint, .userId = user, .session = session, .maxPlayers = 2};
    }
    Dial Connections() {
        // Decided when this is called, so a test sets server before it makes its peers.
        if (server) return OpenSocket;
        return [this](const Endpoint&) {
            auto [near, far] = MemoryConnection();
            relay.Accept(std::move(far));
            // near is a structured binding, which a return does not move by itself.
            return std::move(near);
        };
    }
    void Step(int frames = 1, RealSeconds passed = RealSeconds(0.025)) {
        // The time per frame is not divided, so the game also runs five times as far: Step(2)
        // becomes ten frames, 0.25 s.
        if (server) frames *= 5;  // A socket message takes several frames.
        for (; frames > 0; --frames) {
            // Peers go before the relay, so it can handle what they send in the same frame, while
            // its answers reach them in the next at the earliest.
            for (Peer* peer : peers) peer->runner->Pump(passed);
            relay.Pump(passed);
            loop.Step(passed);
            if (server) std::this_thread::sleep_for(std::chrono::microseconds(200));
        }
    }
    void Enter(Peer& peer, StartArgs args) {
        if (std::ranges::find(peers, &peer) == peers.end()) peers.push_back(&peer);
        // A refused start finishes too, so tests look at closed or Running() afterwards.
        Task<ShutdownReason> start = peer.runner->Start(std::move(args));
        for (int frame = 0; frame < 100 && !start.Finished(); ++frame) Step();
        EXPECT_TRUE(start.Finished());
    }

    // Compares, word by word, the relay's state, each peer's replicas and each peer's objects.
    void ExpectEqual(std::string_view session = "room") {
        Step(5, RealSeconds(0));  // Deliver the messages in flight.
        const SharedState* kept = Core().Find(session);
        ASSERT_TRUE(kept);
        for (Peer* peer : peers) {
            if (!peer->runner->Running()) continue;
            const SharedState& known = peer->runner->Shared();
            EXPECT_EQ(known.master, kept->master);
            ASSERT_EQ(known.objects.size(), kept->objects.size());
            ASSERT_EQ(peer->runner->Objects().size(), kept->objects.size());
            for (const auto& [id, replica] : kept->objects) {
                const Replica* copy = known.Find({id});
                ASSERT_TRUE(copy);
                EXPECT_EQ(copy->owner, replica->owner) << id;
                EXPECT_EQ(copy->words, replica->words) << id;
                auto seen = peer->runner->Find({id}, 0)->Root().State();
                EXPECT_TRUE(std::ranges::equal(seen, replica->words)) << id;
            }
        }
    }
};
