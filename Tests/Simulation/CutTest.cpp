#include "Simulation/Peers.h"

namespace {

// Closes after a given number of messages in either direction; the next message is lost.
class BreakingConnection final : public Connection {
  public:
    BreakingConnection(std::unique_ptr<Connection> connection, int& left, std::function<void()> packetSent)
        : connection(std::move(connection)), left(left), packetSent(std::move(packetSent)) {}
    void Send(std::string_view message) override {
        if (!Passes()) return;
        connection->Send(message);
        if (message.starts_with('\0')) packetSent();
    }
    bool Receive(std::string& message) override { return connection && connection->Receive(message) && Passes(); }
    bool Open() const override { return connection && connection->Open(); }

  private:
    bool Passes() {
        if (left-- == 0) connection = nullptr;
        return connection != nullptr;
    }
    std::unique_ptr<Connection> connection;
    int& left;
    std::function<void()> packetSent;
};

enum class Role { Client, Master, Founder };

// One peer stays connected. The other's connection is cut after each message in turn while it joins, plays and owns
// objects, as a client, as the new master, or as the session's founder. It then rejoins and plays on. In the end all
// peers agree, everything it sent has been applied, and each call ran once.
class CutTest : public PeersTest, public testing::WithParamInterface<Role> {
  protected:
    bool Play(int messages) {  // Returns false if the connection was never cut.
        peers.clear();
        Step();  // Lets the relay close the previous session.
        Peer stays(Connections());
        std::vector<std::unique_ptr<Peer>> lives;
        ObjectId targetId, player;
        auto found = [&](Peer& founder, std::string user) {
            Enter(founder, Args(std::move(user)));
            targetId = founder.Spawn({.user = "1"}).Root().Id();
            founder.Spawn({.followsHost = true});
            player = founder.Spawn({.user = "2"}).Root().Id();
        };

        int left = -1, added = 0, arrived = 0, sentTicks = 0;
        Dial dial = [&](const Endpoint& endpoint) {
            return std::make_unique<BreakingConnection>(Connections()(endpoint), left, [&] {
                arrived = added;
                if (Counter* own = lives.back()->Find(player); own && own->Mine()) sentTicks = own->Ticks;
            });
        };
        if (GetParam() == Role::Founder) {
            lives.push_back(std::make_unique<Peer>(dial));
            found(*lives.back(), "2");
            Enter(stays, Args("1"));
            stays.Find(targetId)->wanted = true;
            Step(5);
        } else {
            found(stays, "1");
        }
        Counter& target = *stays.Find(targetId);
        EXPECT_TRUE(target.Mine());
        left = messages;
        Ref<Counter> unit;
        for (int frame = 0; frame < 50; ++frame) {
            if (frame == 40) left = -1;  // No more cuts from here on.
            if (lives.empty() || lives.back()->closed) {
                if (const SharedState* kept = relay.Find("room"); kept && sentTicks > 0) {
                    EXPECT_EQ(kept->Find(player)->words[0], static_cast<uint32_t>(sentTicks))
                        << "cut after " << messages;
                }
                added = arrived;
                lives.push_back(std::make_unique<Peer>(dial));
                peers = {&stays, lives.back().get()};
                StartArgs args = Args("2");
                args.mayCreate = false;
                lives.back()->runner->Start(args).Detach();
            }
            Peer& peer = *lives.back();
            if (frame == 20 && GetParam() == Role::Master && peer.runner->Running())
                stays.runner->SetMaster(peer.runner->Local());
            if (Counter* there = peer.Find(target.Root().Id())) {
                there->Rpc_Add(1);
                ++added;
                if (unit && frame % 3 == 0)
                    unit->Root().Despawn();
                else if (!unit)
                    unit = peer.Spawn({.user = "2"});
            }
            if (Counter* own = peer.Find(player)) own->wanted = true;
            Step();
        }
        ExpectEqual();
        EXPECT_EQ(target.Sum, 100 + arrived) << "cut after " << messages;
        EXPECT_TRUE(lives.back()->Find(player)->Mine());
        return lives.size() > 1;
    }
};

TEST_P(CutTest, LosesNothingAndRepeatsNothing) {
    int messages = 0;
    while (Play(messages) && !HasFailure()) ++messages;
    EXPECT_GT(messages, 80);
}

INSTANTIATE_TEST_SUITE_P(Roles, CutTest, testing::Values(Role::Client, Role::Master, Role::Founder),
                         [](const auto& info) { return std::string(EnumName(info.param)); });

}  // namespace
