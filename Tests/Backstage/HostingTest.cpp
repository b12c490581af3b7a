// A client whose settings name a hosted server: it has none of that server's keys and uses its guest service.
#include <gtest/gtest.h>

#include <fstream>

#include "Backstage/Client.h"
#include "Backstage/RemoteServer.h"
#include "Data/TableInfo.h"
#include "Engine/TempFolder.h"
#include "Engine/Web/Faults.h"
#include "Platform/Platform.h"
#include "Protocol/Commands.h"
#include "Rpc/Sender.h"
#include "Support/TutorialDriver.h"

namespace {

// Runs servers from a temporary folder and a guest client in one process, on one loop. Host
// replaces the servers with ones that read the given settings, and Join then points the client at
// their address, so Host has to come first. Finish steps the loop until a task ends, which lets a
// test call the client or plain HTTP as if it were synchronous. The player's folder holds the
// guest secrets and outlives each Join.
struct HostingTest : testing::Test {
    TempFolder host, player;
    MainLoop loop;
    std::optional<LocalServers> servers;

    HostingTest() {
        Service<Assets>().AddContent();
        TableSheetHelper::LoadTable();
    }
    void Host(const std::string& settings) {
        // The old servers must be gone before new ones open the same folder, which admits one at a
        // time.
        servers.reset();
        host.Write("settings.json", settings);
        servers.emplace(LocalServers::ReadSettings(host.path));
        Publisher::ServeGuests(*servers->game);
    }
    bool Wait(const std::function<bool()>& test) {
        // Gives up after 2000 steps of 25 ms, or 50 seconds of the loop's time.
        for (int frame = 0; frame < 2000 && !test(); ++frame) loop.Step(RealMs(25));
        return test();
    }
    template <class T>
    T Finish(Task<T> task) {
        // The result needs a default value, which is returned along with a failed expectation if
        // the task doesn't end in time.
        T result{};
        auto done = Start([&]() -> Task<> { result = co_await task; });
        EXPECT_TRUE(Wait([&] { return done.Finished(); }));
        return result;
    }
    // Each folder name stands for a separate installation: a new one gets a new guest, and a known
    // one finds its old secret.
    void Join(const std::string& accounts) {
        Settings<ServerSettings>().address = servers->game->Url() + "/";
        UseRemoteServer(player.path / accounts);
    }
    std::string LogIn() { return Finish(Platform::Login(Vemmel::LoginType::Weak)).encryptCombUser; }
};

TEST_F(HostingTest, AGuestReachesTheLobbyAndPays) {
    // With port 0 the system chooses, so tests running side by side don't collide. Join asks the
    // server for the resulting address.
    Host(R"({"port": 0, "relayPort": 0})");
    Join("accounts");
    TurnOffTutorials();
    StartupScene::Boot();
    ASSERT_TRUE(Wait([] { return GameSceneManager::IsCurrentScene(GameSceneType::LobbyScene); }));

    constexpr int Diamonds = 6001, MoreDiamonds = 6002;
    auto pay = [&](int product) {
        auto order = Finish(Send(Shop_CreateOrder{.configId = product}));
        EXPECT_TRUE(order.Ok()) << order.error;
        // Only the order's id goes to the payment, as the server already knows the product from
        // the order.
        return Platform::Pay({order.data.orderInfo.AsDocument()->GetString("orderId")});
    };
    int losses = 2;
    ConnectionStep lostStep = ConnectionStep::Receive;
    // The plan refers to both variables, so changing them later changes the faults. The counter is
    // touched only if step and path match: starting at 2, it cuts two connections and lets the
    // third pass at 0.
    Service<Faults>().plan = [&](ConnectionStep step, std::string_view url) {
        return Fault{.cut = step == lostStep && url.ends_with(Publisher::GuestPayPath) && losses-- > 0};
    };
    auto payment = pay(Diamonds);
    ASSERT_TRUE(Wait([&] { return payment.Finished(); }));
    EXPECT_TRUE(payment.Succeeded()) << "the server was paid, although its first answers were lost";
    EXPECT_TRUE(Wait([] { return OutGameClient::Role().HasProduct(Diamonds); }));

    losses = 1;
    // This time the connection fails before the server hears of the payment at all, so the report
    // has to be sent again.
    lostStep = ConnectionStep::Connect;
    auto unconfirmed = pay(MoreDiamonds);
    // Waits until the fault has struck, so that the next payment starts while this one is still
    // unconfirmed.
    ASSERT_TRUE(Wait([&] { return losses <= 0; }));
    // An order that the server refuses must fail by itself without ending the pending report of
    // the other.
    payment = Platform::Pay({"an unknown order"});
    ASSERT_TRUE(Wait([&] { return payment.Finished(); }));
    EXPECT_FALSE(payment.Succeeded());
    EXPECT_TRUE(Wait([] { return OutGameClient::Role().HasProduct(MoreDiamonds); })) << "its report goes on";
}

TEST_F(HostingTest, OnlyTheSecretOpensAGuestAccount) {
    Host(R"({"port": 0, "relayPort": 0})");
    Join("first");
    std::string first = LogIn();
    Join("second");
    EXPECT_NE(LogIn(), first);
    Join("first");
    EXPECT_EQ(LogIn(), first);
    for (const auto& file : std::filesystem::directory_iterator(player.path / "first"))
        std::ofstream(file.path(), std::ios::app) << "\r\n";  // As an editor does, when the secret is copied as text.
    Join("first");
    EXPECT_EQ(LogIn(), first);

    // The account's name is no key to it: neither the whole name, nor its last 63 characters, nor
    // an empty body may pass as a secret.
    for (const std::string& guess : {first, first.substr(first.size() - 63), std::string()}) {
        EXPECT_EQ(Finish(Http::Post(servers->game->Url() + Publisher::GuestLoginPath, guess)).status, 400);
    }
    // Without its first six characters the name may be taken for a secret, but it must not lead to
    // the account it came from.
    auto hashAsSecret = Finish(Http::Post(servers->game->Url() + Publisher::GuestLoginPath, first.substr(6)));
    EXPECT_FALSE(hashAsSecret.body.contains(first));
}

TEST_F(HostingTest, TheHostCanLeaveOutTheGuests) {
    Host(R"({"port": 0, "relayPort": 0, "guests": false})");
    // A fresh secret is well formed, so 404 shows that the paths themselves are absent, not that
    // the body was refused.
    for (const char* path : {Publisher::GuestLoginPath, Publisher::GuestPayPath}) {
        EXPECT_EQ(Finish(Http::Post(servers->game->Url() + path, Publisher::NewSecret())).status, 404);
    }
}

TEST_F(HostingTest, AccountStaysTheSameHoweverTheServersNameIsWritten) {
    for (const char* address : {"https://Game.test", "https://game.test/", "https://GAME.test:443"}) {
        Settings<ServerSettings>().address = address;
        UseRemoteServer(player.path);
    }
    // Capitals, a final slash and the default port 443 don't make another server, so one entry is
    // left in the folder after three joins.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(player.path), {}), 1);
}

TEST_F(HostingTest, ClientsAreSentToThePublicRelay) {
    // Without a relay of its own, the public address serves for it, with 443 if no port is given.
    // A separate relay takes precedence over both host and port.
    const std::pair<std::string, std::string> cases[] = {
        {R"("publicUrl": "https://game.test/")", "game.test:443"},
        {R"("publicUrl": "https://game.test:8443")", "game.test:8443"},
        {R"("publicUrl": "https://game.test", "publicRelay": {"host": "relay.test", "port": 444})", "relay.test:444"},
    };
    for (const auto& [addresses, expected] : cases) {
        Host(R"({"port": 0, "relayPort": 0, )" + addresses + "}");
        GDRoomInfo info = servers->game->RoomInfoFor(servers->game->Enroll("test", "player"));
        EXPECT_EQ(fmt::format("{}:{}", info.nameServer, info.port), expected);
    }
}

TEST_F(HostingTest, AFolderHasOneServerAtATime) {
    Host(R"({"port": 0, "relayPort": 0})");
    EXPECT_THROW(LocalServers{host.path}, std::runtime_error);
    // Deleting the file doesn't give up the folder: the running servers still hold it, and a
    // second start is refused.
    std::filesystem::remove(host.path / "server.lock");
    EXPECT_THROW(LocalServers{host.path}, FolderInUse);
    servers.reset();
    EXPECT_NO_THROW(LocalServers{host.path});
}

TEST_F(HostingTest, BadSettingsAreReported) {
    // Kept until the end of the test, so that the first case finds its port in use.
    auto taken = Make<WebServer>();
    const std::pair<std::string, std::string> cases[] = {
        {fmt::format(R"("port": {})", taken->Port()),
         fmt::format("127.0.0.1:{}: Address already in use", taken->Port())},
        {R"("port": 70000)", "settings.json:1"},
        {R"("port": 7e4)", "out of range"},
        {R"("address": "0.0.0.0")", "has no 'address'"},
        {R"("publisherKey": "mine")", ".key files"},
        {R"("codes": {"GIFT": "[102,100]"})", "[102,100] needs 3 fields: type, least, greatest"},
        {R"("publicURL": "https://game.test")", "publicURL"},
        {R"("publicUrl": "http://game.test")", "publicUrl must be"},
        {R"("publicUrl": "https://game.test/path")", "publicUrl must be"},
        {R"("publicUrl": "https://game.test:1@other.test")", "publicUrl must be"},
    };
    // Each row spoils one setting, and the message must contain the given text, so that the host
    // learns which one to correct.
    for (const auto& [setting, expected] : cases) {
        try {
            Host(R"({"relayPort": 0, )" + setting + "}");
            ADD_FAILURE() << "accepted " << setting;
        } catch (const std::exception& error) {
            EXPECT_TRUE(std::string(error.what()).contains(expected)) << error.what();
        }
    }
}

}  // namespace
