/*
 * Times one simulated second, 60 ticks, of 300 networked objects, and counts the bytes sent
 * meanwhile. Match joins two peers through a relay in memory: the owner spawns Busy objects, whose
 * Tick rewrites their words, and the outgoing messages of both peers pass through a
 * CountingConnection into one shared counter. The second benchmark sets a lone peer with Idle
 * objects against a spin of one real millisecond.
 */
#include <fmt/format.h>

#include <chrono>

#include "Benchmark.h"
#include "Simulation/Relay.h"
#include "Simulation/Runner.h"
#include "Simulation/Ticket.h"

namespace {

constexpr int Units = 300;
// A nanosecond over a sixtieth of a second, so 60 pumps add up to slightly more than a second
// instead of rounding short of it.
constexpr RealSeconds OneTick{1.0 / 60 + 1e-9};

struct Idle : Behaviour {
    NetArray<int, 20> Words{this, "Words"};
};

struct Busy : Behaviour {
    NetArray<int, 20> Words{this, "Words"};
    static inline int every = 1;  // The number of ticks between two changes.

    void Tick() override {
        // With every at 10, the object with id 7 changes at ticks 3, 13 and 23. Consecutive ids
        // take turns, so about a tenth change in each tick; the rest write their old values again.
        int more = (Runner().Tick() + Root().Id().value) % every == 0 ? 1000 : 0;
        for (size_t i = 0; i < 20; ++i) Words.Set(i, Words[i] + more);
    }
};

struct Peer : ObjectProvider, RunnerEvents {
    explicit Peer(Dial dial = {}) : runner(Make<Runner>(*this, *this, std::move(dial))) {}
    Answer Acquire(NetObject& object) override {
        if (object.Address() == "Busy")
            object.Add<Busy>();
        else
            object.Add<Idle>();
        return Answer::Ready;
    }
    void Fill(const char* address) {
        for (int i = 0; i < Units; ++i) runner->Spawn(address).Detach();
    }
    Own<Runner> runner;
};

struct CountingConnection final : Connection {
    CountingConnection(std::unique_ptr<Connection> inner, size_t& bytes) : inner(std::move(inner)), bytes(bytes) {}
    void Send(std::string_view message) override {
        bytes += message.size();
        inner->Send(message);
    }
    bool Receive(std::string& message) override { return inner->Receive(message); }
    bool Open() const override { return inner->Open(); }
    std::unique_ptr<Connection> inner;
    size_t& bytes;
};

struct Match {  // Two peers and the relay between them.
    size_t bytes = 0;
    // The counter and the relay are declared before the peers, whose dialers refer to them, so
    // they are destroyed after the peers.
    Relay relay{"key", {.bytes = 1e9}};
    Peer owner{Dialer()}, other{Dialer()};

    Match() {
        for (Peer* peer : {&owner, &other}) {
            std::string ticket = Ticket{"realm", peer == &owner ? "1" : "2", INT64_MAX}.Sign("key");
            peer->runner
                ->Start(
                    {.mode = SessionMode::Shared, .endpoint = {.ticket = ticket}, .session = "match", .maxPlayers = 2})
                .Detach();
            for (int i = 0; i < 3; ++i) Tick();
        }
        owner.Fill("Busy");
        for (int i = 0; i < 10; ++i) Tick();
        bytes = 0;
    }
    Dial Dialer() {
        return [this](const Endpoint&) {
            auto [near, far] = MemoryConnection();
            relay.Accept(std::move(far));
            return std::make_unique<CountingConnection>(std::move(near), bytes);
        };
    }
    void Tick() {
        owner.runner->Pump(OneTick);
        // The relay runs between the peers, so what the owner sends can reach the other peer
        // within the same tick.
        relay.Pump(OneTick);
        other.runner->Pump(OneTick);
    }
    void Play(int changes) {
        Busy::every = changes;
        for (int i = 0; i < 60; ++i) Tick();
    }
};

BENCHMARK_RATIO("a second of 300 objects, a tenth changing / all changing", 0.5) {
    auto match = std::make_shared<Match>();
    size_t sent[2];
    for (int changes : {10, 1}) {
        match->bytes = 0;
        match->Play(changes);
        sent[changes == 1] = match->bytes;
    }
    double ratio = static_cast<double>(sent[0]) / static_cast<double>(sent[1]);
    fmt::print("{:<60}{:>9} B {:>9} B {:>8.2f}{:>8.1f}\n", "  and what the owner sends in it", sent[0], sent[1], ratio,
               0.1);
    // Both closures share this one match and keep it alive after the function returns.
    return {[=] { match->Play(10); }, [=] { match->Play(1); }};
}

BENCHMARK_RATIO("a second of 300 idle objects alone / a real millisecond", 1) {
    auto alone = std::make_shared<Peer>();
    alone->runner->Start({}).Detach();
    alone->Fill("Idle");
    return {
        [=] {
            for (int i = 0; i < 60; ++i) alone->runner->Pump(OneTick);
        },
        [] {
            using Clock = std::chrono::steady_clock;
            // Spins instead of sleeping, since a sleep may last longer than asked.
            for (auto end = Clock::now() + std::chrono::milliseconds(1); Clock::now() < end;) {
            }
        },
    };
}

}  // namespace
