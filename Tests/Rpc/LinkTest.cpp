#include <fmt/format.h>
#include <gtest/gtest.h>

#include "Engine/Encoding.h"
#include "Engine/Log.h"
#include "Engine/MainLoop.h"
#include "Engine/Numbers.h"
#include "Engine/Web/Faults.h"
#include "Mutator.h"
#include "Rpc/Encryptor.h"
#include "Rpc/RpcServer.h"
#include "Rpc/Sender.h"

struct TestReply { int done = 0; };
struct Test_Add {
    using Reply = TestReply;
    int value = 0;
};
struct Test_Note {  // expects nothing
    int value = 0;
};
struct Login_Test {
    using Reply = TestReply;
    static constexpr bool Http = true;
    std::string info;
};
struct TestNotify { int value = 0; };
struct TestRoot { int done = 0; };

namespace {

constexpr int64_t Role = 77;

struct Link : testing::Test {
    MainLoop loop;
    Own<WebServer> web = Make<WebServer>();
    Own<RpcServer> server = Make<RpcServer>(RpcRules{
        .roleOf = [](const std::string& token) { return token == "ticket" ? Role : 0; },
        .answer = [this](const RpcCall& call) { return Answer(call); },
    });
    Sender& client = Sender::Default();
    std::vector<int> executed;
    std::vector<CloseReason> ends;

    Link() {
        server->Serve(*web);
        client.options.url = "http://127.0.0.1:" + std::to_string(web->Port());
        client.OnClose.Add([this](const CloseReason& reason) { ends.push_back(reason); });
    }

    std::optional<RpcAnswer> Answer(const RpcCall& call) {
        if (call.cmd == "login_test") return RpcAnswer{.body = KivUtils::O2D(TestReply{static_cast<int>(call.body.size())})};
        int value = KivUtils::D2O<Test_Add>(call.body).value;
        executed.push_back(value);
        if (call.cmd == "test_note") return std::nullopt;
        if (value < 0) return RpcAnswer{.code = value, .error = "refused"};
        if (value % 3 == 0) server->Push(call.role, TestNotify{value});
        return RpcAnswer{.body = KivUtils::O2D(TestReply{value})};
    }

    bool StepUntil(const std::function<bool()>& test, RealSeconds frame = RealMs(1)) {
        for (int i = 0; i < 20'000 && !test(); ++i) loop.Step(frame);
        return test();
    }
    template <class T>
    T Wait(Task<T> task) {
        EXPECT_TRUE(StepUntil([&] { return task.Finished(); }));
        T result{};
        Start([&]() -> Task<> { result = co_await std::move(task); }).Detach();
        return result;
    }
    std::string Ws() const { return "ws" + client.options.url.substr(4); }
    bool Connect(std::string token = "ticket") { return Wait(client.Connect({.token = std::move(token), .lang = "zh-Hans"})); }
};

TEST_F(Link, AnswersOverHttpAndSocket) {
    auto root = std::make_shared<TestRoot>();
    client.Sync(root);
    auto login = Wait(Send(Login_Test{.info = "who"}));
    EXPECT_TRUE(login.Ok()) << login.error;
    EXPECT_GT(login.data.done, 3);

    EXPECT_EQ(Wait(Send(Test_Add{1})).code, RpcCode::Canceled) << "nobody has connected";
    ASSERT_TRUE(Connect());
    std::vector<int> seen;
    auto listening = client.On<TestNotify>([&](const TestNotify& push) { seen.push_back(push.value * 100 + root->done); });
    Send(Test_Note{1});
    auto reply = Wait(Send(Test_Add{3}));
    EXPECT_EQ(reply.data.done, 3);
    EXPECT_EQ(root->done, 3) << "what arrives is in the player's data";
    EXPECT_EQ(executed, (std::vector{1, 3}));
    EXPECT_EQ(seen.size(), 1u);
    EXPECT_EQ(client.ServerTime() / 10'000, loop.UtcMicroseconds() / 10'000'000);
}

TEST_F(Link, SkipsAndEnds) {
    ASSERT_TRUE(Connect());
    auto never = Send(Test_Add{.value = 1});
    auto refused = Send(Test_Add{.value = -3});
    auto late = Send(Test_Add{.value = 2});
    EXPECT_EQ(Wait(refused).error, "refused");
    EXPECT_EQ(Wait(late).code, RpcCode::Canceled) << "a code below 0 ends the session";
    ASSERT_EQ(ends.size(), 1u);
    EXPECT_EQ(ends[0].code, -3);
    EXPECT_EQ(Wait(Send(Test_Add{1})).error, "offline");
}

TEST_F(Link, RefusesStrangersAndSecondLogins) {
    ASSERT_TRUE(Connect("stolen"));
    ASSERT_TRUE(StepUntil([&] { return !ends.empty(); }));
    EXPECT_EQ(ends[0].error, "not logged in");

    ASSERT_TRUE(Connect());
    auto other = Make<Sender>();
    other->options = client.options;
    ASSERT_TRUE(Wait(other->Connect({.token = "ticket"})));
    ASSERT_TRUE(StepUntil([&] { return ends.size() > 1; }));
    EXPECT_EQ(ends[1].error, "other login");
    EXPECT_EQ(Wait(other->Send(Test_Add{5})).data.done, 5);
}

// Whatever message gets lost with its link: every command is executed once, every reply and push is seen once, in order.
TEST_F(Link, GoesOnWhereItWasCut) {
    int step = 0, cutAt = 0, cuts = 0;
    Service<Faults>().plan = [&](LinkStep, std::string_view url) {
        bool cut = url.starts_with("ws") && ++step == cutAt;
        cuts += cut;
        return Fault{.cut = cut};
    };
    std::vector<int> replies, pushes;
    auto listening = client.On<TestNotify>([&](const TestNotify& push) { pushes.push_back(push.value); });
    auto play = [&]() -> Task<> {
        replies.push_back((co_await Send(Test_Add{1})).data.done);
        Send(Test_Note{2});
        auto third = Send(Test_Add{3}), fourth = Send(Test_Add{4});
        replies.push_back((co_await third).data.done);
        replies.push_back((co_await fourth).data.done);
        for (int i = 5; i < 8; ++i) replies.push_back((co_await Send(Test_Add{i})).data.done);
    };
    do {
        ++cutAt;
        step = cuts = 0;
        executed.clear(), replies.clear(), pushes.clear();
        Task<bool> connected = client.Connect({.token = "ticket"});
        Task<> played = play();
        ASSERT_TRUE(StepUntil([&] { return played.Finished(); })) << cutAt;
        EXPECT_EQ(executed, (std::vector{1, 2, 3, 4, 5, 6, 7})) << cutAt;
        EXPECT_EQ(replies, (std::vector{1, 3, 4, 5, 6, 7})) << cutAt;
        EXPECT_EQ(pushes, (std::vector{3, 6})) << cutAt;
    } while (cuts > 0);
    EXPECT_GT(cutAt, 15);
}

// What a client without manners meets.
TEST_F(Link, KeepsTheOrderOfASession) {
    Own<WebSocket> socket;
    std::vector<std::string> said;
    auto dial = [&](int64_t session, int connection, int restore, int ack = 0) {
        std::string param = KivUtils::O2J(ConnParam{"ticket", session, connection, restore});
        socket = WebSocket::Connect(fmt::format("{}/agent?p={}&ack={}", Ws(), EscapeUrl(param), ack));
        socket->received.Add([&](std::string_view bytes) {
            if (bytes.size() == 1) return said.push_back("beat");
            auto msg = KivUtils::D2O<ServerMsg>(bytes);
            said.push_back(fmt::format("{} {}:{} {}{}", msg.cmd, msg.seq, msg.resp, msg.ack, msg.error));
        });
    };
    auto add = [&](int seq, int value) {
        socket->Send(KivUtils::O2D(ClientMsg{.seq = seq, .cmd = "test_add", .body = BinaryOf(KivUtils::O2D(Test_Add{value}))}));
    };
    auto expect = [&](std::vector<std::string> wanted) {
        StepUntil([&] { return said.size() >= wanted.size(); });
        for (int i = 0; i < 20; ++i) loop.Step(RealMs(1));
        EXPECT_EQ(std::exchange(said, {}), wanted);
    };
    dial(5, 1, 0);
    add(1, 1), add(1, 1), add(2, 3), add(4, 4);
    socket->Send(std::string(1, '\0'));
    expect({"test_add 1:1 1", "testnotify 2:0 2", "test_add 3:2 2", "_sys/error 0:0 2a request is missing", "beat"});
    EXPECT_EQ(executed, (std::vector{1, 3}));

    dial(5, 2, 1, 1);
    expect({"testnotify 2:0 2", "test_add 3:2 2"});
    socket->Send(KivUtils::O2D(ClientMsg{.seq = 3, .ack = 3, .cmd = "test_note"}));
    for (int i = 0; i < 10; ++i) loop.Step(RealMs(1));
    loop.Step(RealSeconds(1));
    expect({"_sys/ack 0:0 3"});

    dial(5, 2, 1);
    expect({});
    dial(6, 3, 1);
    expect({"_sys/fatal 0:0 0session expired"});
}

TEST_F(Link, NoticesSilenceAndGivesUp) {
    ASSERT_TRUE(Connect());
    int tries = 0;
    client.OnPreconnect.Add([&](int) { ++tries; });
    for (int i = 0; i < 600; ++i) loop.Step(RealMs(100));
    EXPECT_EQ(tries, 0) << "heartbeats keep the link";
    Service<Faults>().plan = [](LinkStep step, std::string_view) {
        return Fault{.cut = step == LinkStep::Connect, .delay = RealSeconds(100)};
    };
    auto call = Send(Test_Add{1});
    for (int i = 0; i < 109; ++i) loop.Step(RealMs(100));
    EXPECT_GT(tries, 0) << "10 seconds without a word";
    EXPECT_TRUE(ends.empty());
    for (int i = 0; i < 101; ++i) loop.Step(RealMs(100));
    EXPECT_GE(tries, 10);
    ASSERT_EQ(ends.size(), 1u);
    EXPECT_EQ(ends[0].error, "connect timeout");
    EXPECT_EQ(Wait(call).code, RpcCode::Canceled);
}

// Somebody who has a ticket sends what he likes; others don't notice.
TEST_F(Link, WithstandsClients) {
    Log::SetConsole(LogLevel::Error);
    auto body = BinaryOf(KivUtils::O2D(Test_Add{3}));
    PlaySeeds([&](Mutator& mutator) {
        Own<WebSocket> socket;
        bool ended = true;
        int seq = 0, links = 0;
        for (int i = 0; i < 3000; ++i) {
            if (std::exchange(ended, false)) {
                ++links;
                std::string param = KivUtils::O2J(ConnParam{"ticket", 5, links, links % 2});
                if (mutator.Below(5) == 0) param = mutator.Mutate(param, {param});
                socket = WebSocket::Connect(Ws() + "/agent?p=" + EscapeUrl(param));
                socket->received.Add([&](std::string_view bytes) {
                    ended |= KivUtils::D2O<ServerMsg>(bytes).cmd == SysCmd::Fatal;
                });
                socket->failed.Add([&](const std::string&) { ended = true; });
                seq = 0;
            }
            const std::vector<std::string> corpus = {
                KivUtils::O2D(ClientMsg{.seq = ++seq, .ack = seq, .cmd = "test_add", .body = body}),
                KivUtils::O2D(ClientMsg{.ack = seq, .cmd = SysCmd::Ack}),
            };
            socket->Send(mutator.Mutate(corpus[mutator.Below(2)], corpus));
            server->Answer({.path = "/test/add", .body = mutator.Mutate(corpus[0], corpus)});
            loop.Step(RealMs(1));
        }
        EXPECT_GT(links, 10);
        EXPECT_GT(executed.size(), 50u);
    });
    ASSERT_TRUE(Connect());
    EXPECT_EQ(Wait(Send(Test_Add{5})).data.done, 5);
}

// A server that says what it likes.
TEST_F(Link, WithstandsServers) {
    Log::SetConsole(LogLevel::Error);
    Own<WebSocket> guest;
    int seq = 0;
    web->OnSocket("/evil", [&](Own<WebSocket> socket, HttpRequest request) {
        guest = std::move(socket);
        seq = ParseNumber<int>(request.Query("ack")).value_or(0);
    });
    auto root = std::make_shared<TestRoot>();
    client.Sync(root);
    auto listening = client.On<TestNotify>([](const TestNotify&) {});
    KivBinary reply = BinaryOf(KivUtils::O2D(TestReply{1})), push = BinaryOf(KivUtils::O2D(TestNotify{1}));
    PlaySeeds([&](Mutator& mutator) {
        int pushes = 0;
        ends.assign(1, {});
        auto counting = client.OnMsg.Subscribe([&](const ServerMsg& msg) { pushes += msg.cmd == "testnotify"; });
        for (int i = 0; i < 3000; ++i) {
            if (!ends.empty()) {
                client.Connect({.encoding = "", .url = Ws() + "/evil"}).Detach();
                ends.clear();
            }
            Send(Test_Add{i}).Detach();
            if (guest) {
                const std::vector<std::string> corpus = {
                    KivUtils::O2D(ServerMsg{.seq = ++seq, .resp = seq, .ack = seq, .cmd = "test_add", .body = reply}),
                    KivUtils::O2D(ServerMsg{.seq = seq, .ack = seq, .cmd = "TestNotify", .body = push}),
                };
                guest->Send(mutator.Mutate(corpus[mutator.Below(2)], corpus));
            }
            loop.Step(RealMs(1));
        }
        EXPECT_GT(pushes, 50);
    });
}

TEST(Encryptor, GivesBackWhatItMixed) {
    MainLoop loop;
    for (size_t size : {0, 1, 99, 100, 101, 100'000}) {
        std::string text(size, 'x');
        for (const char* encoding : {"x", "gx", "", "other"}) {
            std::string mixed = Encryptor::Encrypt(encoding, text);
            EXPECT_EQ(Encryptor::Decrypt(encoding, mixed), text) << encoding << size;
            if (size) EXPECT_EQ(Encryptor::Decrypt("told by its first bytes", mixed), text) << encoding << size;
        }
    }
    EXPECT_EQ(Encryptor::Decrypt("x", std::string("px\x05\x04\x02\x03", 6)), std::string("\x21\x20", 2)) << "key 0x23";
    EXPECT_THROW(Encryptor::Decrypt("x", "px"), std::runtime_error);
    EXPECT_THROW(Encryptor::Decrypt("x", "pz..."), std::runtime_error);
    EXPECT_THROW(Encryptor::Decrypt("gx", "pk........"), std::runtime_error);
}

}  // namespace
