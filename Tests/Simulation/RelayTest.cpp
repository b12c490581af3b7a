#include <random>

#include "Engine/Log.h"
#include "Simulation/Peers.h"

namespace {

class RelayTest : public PeersTest {
  protected:
    std::mt19937 random{7};
    size_t Below(size_t bound) { return std::uniform_int_distribution<size_t>(0, bound - 1)(random); }

    std::string Mutate(std::string message, const std::vector<std::string>& corpus) {
        for (size_t edits = Below(4); edits > 0 && !message.empty(); --edits) {
            size_t at = Below(message.size()), size = Below(std::min<size_t>(message.size() - at, 12) + 1);
            switch (Below(5)) {
                case 0: message[at] = static_cast<char>(Below(256)); break;
                case 1: message[at] ^= static_cast<char>(1 << Below(8)); break;
                case 2: message.erase(at, size); break;
                case 3: message.insert(Below(message.size()), message.substr(at, size)); break;
                default: {
                    const std::string& other = corpus[Below(corpus.size())];
                    message = message.substr(0, at) + other.substr(Below(other.size()));
                }
            }
        }
        return message;
    }
};

class RecordingLink final : public Link {
  public:
    RecordingLink(std::unique_ptr<Link> link, std::vector<std::string>& sent) : link(std::move(link)), sent(sent) {}
    void Send(std::string_view message) override {
        if (sent.size() < 500) sent.emplace_back(message);
        link->Send(message);
    }
    bool Receive(std::string& message) override { return link->Receive(message); }
    bool Open() const override { return link->Open(); }

  private:
    std::unique_ptr<Link> link;
    std::vector<std::string>& sent;
};

#if __has_feature(address_sanitizer)
constexpr size_t Messages = 100'000;
#else
constexpr size_t Messages = 10'000;
#endif

struct Attacker {
    std::unique_ptr<Link> link;
    std::vector<std::string> own;  // what an honest newcomer might send, so that not all is refused for its first object
    int cut = 0;
};

TEST_F(RelayTest, WithstandsWhateverAPlayerSends) {
    std::array<Attacker, 4> attackers;
    size_t sent = 0;
    while (sent < Messages) {
        std::vector<std::string> corpus;
        Dial recorded = [&](const Endpoint& endpoint) { return std::make_unique<RecordingLink>(Links()(endpoint), corpus); };
        StartArgs args = Args("1");
        args.maxPlayers = 6;
        Peer a(recorded), b(recorded);
        peers.clear();
        Step();
        Enter(a, args);
        Enter(b, Args("2"));
        std::vector<Counter*> owned;
        for (Peer* peer : {&a, &b}) {
            for (int i = 0; i < 3; ++i) owned.push_back(&peer->Spawn({.user = i == 0 ? "1" : "", .followsHost = i == 1}));
        }
        for (int frame = 0; frame < 60; ++frame) {
            owned[Below(6)]->Rpc_Add(1);
            if (frame == 30) b.Spawn().Root().Despawn();
            if (frame == 40) b.Find(owned[0]->Root().Id())->Root().RequestAuthority();
            Step();
        }

        Log::SetConsole(LogLevel::Error);
        for (size_t end = sent + 4000; sent < end; ++sent) {  // about as many as a session has numbers for newcomers
            Attacker& attacker = attackers[sent % attackers.size()];
            if (!attacker.link || !attacker.link->Open()) {
                attacker.cut += attacker.link != nullptr;
                attacker.link = Links()({});
                Endpoint endpoint = Args("evil" + std::to_string(sent % attackers.size())).endpoint;
                attacker.link->Send(Message::Write(Message::Hello{.ticket = endpoint.ticket, .version = "1", .region = "here"}));
                attacker.link->Send(Message::Write(Message::Join{.session = "room"}));
            }
            for (std::string message; attacker.link->Receive(message);) {
                if (!message.starts_with("Welcome")) continue;
                PlayerId me = FromJson<Message::Welcome>(std::string_view(message).substr(7)).you;
                Replica unit = *relay.Find("room")->Find(owned[0]->Root().Id());
                unit.id = {me.value << ObjectId::CountBits | 1};
                unit.owner = me;
                PacketWriter packet;
                packet.Spawn(unit);
                packet.Call(unit.id, 0, 1, std::array{1u});
                packet.Despawn(unit.id);
                attacker.own.assign(1, '\0' + packet.Take(5));
                attacker.link->Send(attacker.own[0]);
            }
            std::string noise(Below(40), '\0');
            for (char& c : noise) c = static_cast<char>(Below(256));
            const auto& from = attacker.own.empty() || Below(2) ? corpus : attacker.own;
            attacker.link->Send(Below(10) ? Mutate(from[Below(from.size())], corpus) : noise);
            if (sent % attackers.size() == 0) relay.Pump(RealSeconds(0));
            if (sent % 200 != 0) continue;

            Step();
            for (Counter* counter : owned) {
                Peer& owner = counter->Runner().Local() == a.runner->Local() ? a : b;
                const Replica* kept = relay.Find("room")->Find(counter->Root().Id());
                ASSERT_TRUE(kept && counter->Mine() && kept->owner == owner.runner->Local());
                ASSERT_EQ(kept->words, owner.runner->Shared().Find(kept->id)->words);
            }
        }
        Log::SetConsole(LogLevel::Info);
        EXPECT_GT(std::ranges::count(a.events, "+evil1"), 200) << "they were inside";
        EXPECT_TRUE(a.runner->Running() && b.runner->Running());
    }
    for (const Attacker& attacker : attackers) EXPECT_GT(attacker.cut, 500);
}

}  // namespace
