/*
 * Checks whom the relay admits to which session, when it drops a client or a session, and that two
 * players' state holds while other clients send it damaged messages. Most tests drive it through
 * whole peers on the fixture's stepped clock; a few write raw messages to a Connection, to send
 * what a peer would not. Tests about client limits or the server's own frame rate set server
 * before they make peers, which puts sockets in place of the in-memory relay. Where a Peer lives
 * in an inner scope, the test clears the peers list before stepping on, because the list holds
 * plain pointers.
 */
#include "Engine/Log.h"
#include "Mutator.h"
#include "Simulation/Peers.h"

namespace {

class RelayTest : public PeersTest, protected Mutator {};

// Passes everything on and keeps what the peer sends, as raw material for mutations.
class RecordingConnection final : public Connection {
  public:
    RecordingConnection(std::unique_ptr<Connection> connection, std::vector<std::string>& sent)
        : connection(std::move(connection)), sent(sent) {}
    void Send(std::string_view message) override {
        // Both peers write to the same vector, so the limit of 500 counts their messages together.
        if (sent.size() < 500) sent.emplace_back(message);
        connection->Send(message);
    }
    bool Receive(std::string& message) override { return connection->Receive(message); }
    bool Open() const override { return connection->Open(); }

  private:
    std::unique_ptr<Connection> connection;
    std::vector<std::string>& sent;
};

#if __has_feature(address_sanitizer)
constexpr size_t Messages = 100'000;
#else
constexpr size_t Messages = 10'000;
#endif

struct Attacker {
    std::unique_ptr<Connection> connection;
    // Valid packets of its own, so that mutations get past the ownership check.
    std::vector<std::string> own;
    int cut = 0;
};

TEST_F(RelayTest, SurvivesMutatedMessages) {
    std::array<Attacker, 4> attackers;
    size_t sent = 0;
    // Each round plays a new session and adds 4000 messages, so a goal of 10'000 takes three
    // rounds and ends at 12'000.
    while (sent < Messages) {
        // Declared before the peers, because their connections refer to it and have to be
        // destroyed first.
        std::vector<std::string> corpus;
        Dial recorded = [&](const Endpoint& endpoint) {
            return std::make_unique<RecordingConnection>(Connections()(endpoint), corpus);
        };
        StartArgs args = Args("1");
        // Two peers and four mutating clients need six seats. Only the peer that creates the
        // session sets this.
        args.maxPlayers = 6;
        Peer a(recorded), b(recorded);
        // The list still points to the peers of the previous round, which are gone. It is emptied
        // before the Step that lets the relay notice their closed connections.
        peers.clear();
        Step();
        Enter(a, args);
        Enter(b, Args("2"));
        std::vector<Counter*> owned;
        for (Peer* peer : {&a, &b}) {
            // Each peer spawns one object for a user, one that follows the host and a plain one.
            // That makes six, the range Below(6) picks from.
            for (int i = 0; i < 3; ++i)
                owned.push_back(&peer->Spawn({.user = i == 0 ? "1" : "", .followsHost = i == 1}));
        }
        for (int frame = 0; frame < 60; ++frame) {
            owned[Below(6)]->Rpc_Add(1);
            if (frame == 30) b.Spawn().Root().Despawn();
            // This request must not succeed: the object belongs to a, who is connected, and its
            // user is 1. The checks further down expect the owner to be unchanged.
            if (frame == 40) b.Find(owned[0]->Root().Id())->Root().RequestAuthority();
            Step();
        }

        Log::SetConsole(LogLevel::Error);
        for (size_t end = sent + 4000; sent < end; ++sent) {  // Roughly until the session runs out of player ids.
            Attacker& attacker = attackers[sent % attackers.size()];
            if (!attacker.connection || !attacker.connection->Open()) {
                // Adds nothing the first time, when there is no connection yet, so this counts
                // only connections that were lost.
                attacker.cut += attacker.connection != nullptr;
                attacker.connection = Connections()({});
                Endpoint endpoint = Args("evil" + std::to_string(sent % attackers.size())).endpoint;
                attacker.connection->Send(
                    relay::Write(relay::Hello{.ticket = endpoint.ticket, .version = "1", .region = "here"}));
                attacker.connection->Send(relay::Write(relay::Join{.session = "room"}));
            }
            for (std::string message; attacker.connection->Receive(message);) {
                if (!message.starts_with("Welcome")) continue;
                PlayerId me = FromJson<relay::Welcome>(std::string_view(message).substr(7)).you;
                // Starts from a replica the relay already holds, so the words of the new object
                // are valid ones.
                Replica unit = *relay.Find("room")->Find(owned[0]->Root().Id());
                // The player's number goes in the upper bits of the id and a count of 1 in the
                // lower CountBits, which makes the object this client's own.
                unit.id = {me.value << ObjectId::CountBits | 1};
                unit.owner = me;
                PacketWriter packet;
                packet.Spawn(unit);
                packet.Call(unit.id, 0, 1, std::array{1u});
                packet.Despawn(unit.id);
                // The leading zero byte marks a binary packet, unlike the other messages, which
                // begin with a name such as Welcome.
                attacker.own.assign(1, '\0' + packet.Take(5));
                attacker.connection->Send(attacker.own[0]);
            }
            std::string noise(Below(40), '\0');
            for (char& c : noise) c = static_cast<char>(Below(256));
            // A client without packets of its own uses the recorded messages; otherwise the choice
            // between the two is even.
            const auto& from = attacker.own.empty() || Below(2) ? corpus : attacker.own;
            // Nine times in ten this is a mutated message, since only a zero from Below(10)
            // selects the noise of up to 39 random bytes.
            attacker.connection->Send(Below(10) ? Mutate(from[Below(from.size())], corpus) : noise);
            if (sent % attackers.size() == 0) relay.Pump(RealSeconds(0));
            // The state is compared on every two hundredth message, twenty times in a round.
            if (sent % 200 != 0) continue;

            Step();
            for (Counter* counter : owned) {
                Peer& owner = counter->Runner().Local() == a.runner->Local() ? a : b;
                const Replica* kept = relay.Find("room")->Find(counter->Root().Id());
                ASSERT_TRUE(kept && counter->Mine() && kept->owner == owner.runner->Local());
                // Compares the relay's words with the owner's, so a change that another client got
                // through would show here.
                ASSERT_EQ(kept->words, owner.runner->Shared().Find(kept->id)->words);
            }
        }
        Log::SetConsole(LogLevel::Info);
        EXPECT_GT(std::ranges::count(a.events, "+evil1"), 200) << "the attackers did join";
        EXPECT_TRUE(a.runner->Running() && b.runner->Running());
    }
    // The clients outlive the rounds, so their counts add up. With 12'000 messages each sends
    // 3000, and more than one in six has to cost it its connection.
    for (const Attacker& attacker : attackers) EXPECT_GT(attacker.cut, 500);
}

TEST_F(RelayTest, MatchesPlayersIntoSessions) {
    auto enter = [&](Peer& peer, std::string user, std::string session, int mode, bool create = true) {
        StartArgs args = Args(std::move(user), std::move(session));
        args.properties = {{"GameMode", mode}, {"IsCustom", false}, {"Hash", "Random"}};
        args.mayCreate = create;
        Enter(peer, args);
        // An empty closed means that the peer is still in its session.
        return peer.closed.value_or(ShutdownReason::Ok);
    };
    std::vector<std::unique_ptr<Peer>> all;
    // The vector may move its pointers as it grows, but not the peers, so references to them and
    // the entries in the peers list stay valid.
    auto next = [&]() -> Peer& { return *all.emplace_back(std::make_unique<Peer>(Connections())); };

    // Without a name, players with equal properties are paired.
    Peer &a = next(), &b = next(), &c = next(), &d = next();
    EXPECT_EQ(enter(a, "1", "", 1), ShutdownReason::Ok);
    EXPECT_EQ(enter(b, "2", "", 2), ShutdownReason::Ok);
    EXPECT_EQ(enter(c, "3", "", 1), ShutdownReason::Ok);
    // Args seats two, so c has joined a, and d finds that session full and gets a new one. With
    // b's other mode that makes three sessions.
    EXPECT_EQ(enter(d, "4", "", 1), ShutdownReason::Ok);
    EXPECT_EQ(a.runner->Session().name.size(), 36u);
    EXPECT_EQ(a.runner->Session().name, c.runner->Session().name);
    EXPECT_NE(a.runner->Session().name, d.runner->Session().name);
    EXPECT_NE(a.runner->Session().name, b.runner->Session().name);

    // The lobby lists the visible sessions and follows changes.
    Peer& friends = next();
    peers.push_back(&friends);
    Task<ShutdownReason> lobby = friends.runner->JoinLobby(Args("5").endpoint);
    Step(5);
    EXPECT_TRUE(lobby.Succeeded());
    EXPECT_EQ(friends.sessions.size(), 3u);
    a.runner->SetVisible(false);
    // These are 12.5 s, longer than the 11 s within which DisconnectsSilentAndFloodingClients
    // expects a silent client to be gone.
    Step(500);
    EXPECT_EQ(friends.sessions.size(), 2u) << "an idle lobby client stays connected";

    // Joining by name needs an existing, open session with room; it may be invisible.
    std::string room = a.runner->Session().name;
    EXPECT_EQ(enter(friends, "5", "30412", 1), ShutdownReason::Ok);
    EXPECT_EQ(enter(next(), "6", "30413", 1, false), ShutdownReason::GameNotFound);
    EXPECT_EQ(enter(next(), "6", room, 1, false), ShutdownReason::GameFull);
    // The room is full with users 1 and 3, but user 1 has a seat there. The new connection takes
    // it over, which closes a.
    EXPECT_EQ(enter(next(), "1", room, 1, false), ShutdownReason::Ok) << "a member keeps their seat";
    EXPECT_TRUE(a.closed);
    friends.runner->SetOpen(false);
    Step();
    EXPECT_EQ(enter(next(), "6", "30412", 1, false), ShutdownReason::GameClosed);

    // Sessions of another version are not found.
    StartArgs args = Args("7", "30412");
    args.endpoint.version = "2";
    args.mayCreate = false;
    Enter(next(), args);
    // The session is closed as well, but the answer is the same as for a name that does not exist.
    EXPECT_EQ(all.back()->closed, ShutdownReason::GameNotFound);
}

TEST_F(RelayTest, LockedSeatsAreKeptForFormerMembers) {
    Peer host(Connections()), guest(Connections()), stranger(Connections()), again(Connections());
    Enter(host, Args("1"));
    Enter(guest, Args("2"));
    // Both seats now belong to users 1 and 2. After the guest leaves, user 3 is told that the
    // session is full although one seat is unused, while the session itself stays open.
    host.runner->LockSeats();
    guest.runner->Shutdown().Detach();
    Step(2);
    Enter(stranger, Args("3"));
    EXPECT_EQ(stranger.closed, ShutdownReason::GameFull);
    Enter(again, Args("2"));
    EXPECT_TRUE(again.runner->Running() && again.runner->Session().open);
}

TEST_F(RelayTest, DesertedSessionAwaitsItsPlayersForAMinute) {
    auto desert = [&](const char* session, void (*prepare)(Runner&)) {
        Peer host(Connections());
        Enter(host, Args("1", session));
        host.Spawn();
        prepare(*host.runner);
        Step();
        host.runner->Shutdown().Detach();
        // The host is destroyed when this lambda returns, so it leaves the list first. The two
        // steps then run the relay without any player.
        peers.clear();
        Step(2);
        return host.runner->Tick();
    };
    auto begin = [](Runner& runner) { runner.LockSeats(); };
    int tick = desert("running", begin);
    desert("not begun", [](Runner&) {});
    desert("over", [](Runner& runner) { runner.LockSeats(), runner.SetOpen(false); });
    // A deserted session is kept only if its seats were locked and it is still open.
    EXPECT_FALSE(Core().Find("not begun") || Core().Find("over"));

    Step(59, RealSeconds(1));
    Peer again(Connections());
    StartArgs args = Args("1", "running");
    args.mayCreate = false;
    Enter(again, args);
    EXPECT_EQ(again.runner->Objects().size(), 1u);
    // At 60 ticks a second, the 59 s of waiting would have added 3540 ticks had the session's
    // clock run on.
    EXPECT_NEAR(again.runner->Tick(), tick, 10) << "no time has passed for the game";
    again.runner->Shutdown().Detach();
    peers.clear();
    Step(61, RealSeconds(1));
    EXPECT_FALSE(Core().Find("running"));

    for (int i = 0; i <= 100; ++i) desert(std::to_string(i).c_str(), begin);
    // The loop deserts 101 sessions and 100 are kept, so the oldest has to go.
    EXPECT_FALSE(Core().Find("0"));
    EXPECT_TRUE(Core().Find("1") && Core().Find("100"));
}

TEST_F(RelayTest, GuestCannotUseUpTheHostsCapacity) {
    Peer host(Connections()), guest(Connections());
    Enter(host, Args("1"));
    Enter(guest, Args("2"));
    while (guest.runner->Running()) {
        guest.Spawn();
        // Only a Step lets the relay see the new objects and end the guest's session, which is
        // what ends this loop.
        if (guest.runner->Objects().size() % 50 == 0) Step();
    }
    for (int i = 0; i < 500; ++i) host.Spawn();
    Step(2);
    EXPECT_TRUE(host.runner->Running());
}

TEST_F(RelayTest, RequiresAValidTicket) {
    Ticket ticket{"realm", "7.x", 1'800'000'000};
    std::string good = ticket.Sign(Key);
    auto read = Ticket::Check(good, Key, 1'700'000'000);
    ASSERT_TRUE(read);
    EXPECT_EQ(*read, ticket);

    std::string other = good;
    // Changes the user but keeps the signature made for the old one.
    other.replace(other.find("7.x"), 3, "8.x");
    for (const std::string& bad : {std::string(), std::string("..."), good.substr(0, good.size() - 1), other,
                                   ticket.Sign("another key"), Ticket{"realm", "7", 1'600'000'000}.Sign(Key)}) {
        Peer peer(Connections());
        StartArgs args = Args("7");
        args.endpoint.ticket = bad;
        Enter(peer, args);
        EXPECT_EQ(peer.closed, ShutdownReason::Error) << bad;
        peers.clear();
    }
}

TEST_F(RelayTest, ConnectionsWithoutATicketMakeRoomForPlayers) {
    server.emplace(std::string(Key), 0, RelayLimits{.clients = 3});
    std::vector<std::unique_ptr<Connection>> silent;
    // Five sockets that send nothing already exceed the limit of three, yet both players have to
    // get in.
    for (int i = 0; i < 5; ++i) silent.push_back(OpenSocket(Args("").endpoint));
    Step(5);
    Peer a(Connections()), b(Connections());
    Enter(a, Args("1"));
    Enter(b, Args("2"));
    EXPECT_TRUE(a.runner->Running() && b.runner->Running());
}

TEST_F(RelayTest, TellsPlayersThatItIsFull) {
    server.emplace(std::string(Key), 0, RelayLimits{.clients = 1});
    Peer a(Connections()), b(Connections());
    Enter(a, Args("1"));
    Enter(b, Args("2"));
    // Unlike a silent connection, a player with a ticket is not displaced by the next one.
    EXPECT_EQ(b.closed, ShutdownReason::MaxUsers);
    EXPECT_TRUE(a.runner->Running());
}

TEST_F(RelayTest, SlowFramesDontDelayBattles) {
    server.emplace(std::string(Key));
    Peer a(Connections()), b(Connections());
    Enter(a, Args("1"));
    Enter(b, Args("2"));
    Counter& counter = a.Spawn();
    Step();
    for (int frame = 0; frame < 30; ++frame) {  // Of the server. The players' frames take a tick each.
        for (int tick = 0; tick < 20; ++tick) {
            for (Peer* peer : peers) peer->runner->Pump(RealSeconds(1.0 / TicksPerSecond));
        }
        // The server takes one frame of 20 ticks where the players take 20 frames. Over the 30
        // rounds the counter gains about 600 ticks, so a copy that fell further behind each time
        // would exceed the two seconds allowed below.
        loop.Step(RealSeconds(20.0 / TicksPerSecond));
    }
    EXPECT_LT(counter.Ticks - b.Find(counter.Root().Id())->Ticks, 2 * TicksPerSecond);
}

TEST_F(RelayTest, AnswersOnlyTheFirstRequestForTheList) {
    auto [client, relayEnd] = MemoryConnection();
    relay.Accept(std::move(relayEnd));
    client->Send(relay::Write(relay::Hello{.ticket = Args("1").endpoint.ticket}));
    for (int i = 0; i < 10; ++i) client->Send(relay::Write(relay::List{}));
    Step();
    std::string list, another;
    EXPECT_TRUE(client->Receive(list) && list.starts_with("Sessions"));
    // The list has been taken by the first Receive, so anything here would be a second answer.
    EXPECT_FALSE(client->Receive(another));
}

TEST_F(RelayTest, DisconnectsSilentAndFloodingClients) {
    Peer a(Connections()), silent(Connections()), noisy(Connections());
    StartArgs args = Args("1");
    args.maxPlayers = 3;
    Enter(a, args);
    Enter(silent, Args("2"));
    Enter(noisy, Args("3"));
    Counter& counter = noisy.Spawn();
    // Without its Pump the silent peer sends nothing more, but its connection stays open, so the
    // relay has to end it by itself.
    peers = {&a, &noisy};
    for (int frame = 0; frame < 440 && !noisy.closed; ++frame) {
        // The flood starts after about 10.5 s and adds 1.6 MB of text a frame.
        if (frame > 420)
            for (int i = 0; i < 4000; ++i) counter.Rpc_Name(std::string(400, 'x'), nullptr);
        Step();
    }
    EXPECT_EQ(a.events.back(), "-3");
    EXPECT_EQ(a.runner->Players().size(), 1u);
    // Pumped once by hand, as it has left the list and could not notice otherwise that it was cut
    // off.
    silent.runner->Pump(RealSeconds(0.025));
    EXPECT_TRUE(silent.closed);
}

}  // namespace
