/*
 * Runs the RPC client and server against each other in one process, over a local web server, while
 * the tests step the main loop and so decide how much time passes. Connection joins the default
 * Sender to an RpcServer and records which commands ran and how sessions ended. Scripted derives
 * from it and plays the server by hand, to send replies out of order, gaps and odd times. Both
 * sides number their messages and acknowledge the other's, and most tests check what follows from
 * that: resending, dropping repeats and resuming a session. The later tests inject delays, cuts
 * and mutated messages.
 */
#include <fmt/format.h>
#include <gtest/gtest.h>

#include "Engine/Encoding.h"
#include "Engine/Log.h"
#include "Engine/Numbers.h"
#include "Engine/Web/Faults.h"
#include "Loops.h"
#include "Mutator.h"
#include "Rpc/Encryptor.h"
#include "Rpc/RpcServer.h"
#include "Rpc/Sender.h"

struct TestReply {
    int done = 0;
};
struct Test_Add {
    using Reply = TestReply;
    int value = 0;
};
struct Test_Text {
    using Reply = TestReply;
    std::string text;
};
struct Test_Note {  // A one-way command.
    int value = 0;
};
// Http sends this command as a post, so it gets an answer without a session.
struct Login_Test {
    using Reply = TestReply;
    static constexpr bool Http = true;
    std::string info;
};
struct TestNotify {
    int value = 0;
};
// Stands for the player's data given to Sync. The field is named like the one in TestReply, so
// merging a reply with done = 3 leaves 3 here.
struct TestRoot {
    int done = 0;
};

namespace {

// The role of the token "ticket". Any other token gives 0, which the server refuses as not logged
// in.
constexpr int64_t Role = 77;

// The order of the members matters: the loop is built first and destroyed last, and the RPC server
// goes before the web server it was served on.
struct Connection : testing::Test {
    MainLoop loop;
    Own<WebServer> web = Make<WebServer>();
    Own<RpcServer> server = Make<RpcServer>(RpcRules{
        .open = [](const std::string& token) { return RpcLogin{token == "ticket" ? Role : 0}; },
        .answer = [this](const RpcCall& call) { return Answer(call); },
    });
    Sender& client = Sender::Default();
    // Values in the order the server ran them, noted before a command is refused or answered. A
    // resent command that ran twice would show up twice.
    std::vector<int> executed;
    std::vector<CloseReason> ends;

    Connection() {
        server->Serve(*web);
        client.options.url = "http://127.0.0.1:" + std::to_string(web->Port());
        client.OnClose.Add([this](const CloseReason& reason) { ends.push_back(reason); });
    }

    // Decides everything the server replies. A login gets the size of its body, and any other
    // command is decoded as Test_Add, even Test_Text. A note returns nullopt, so no reply is sent;
    // a negative value is returned as the error code.
    std::optional<RpcAnswer> Answer(const RpcCall& call) {
        if (call.cmd == "login_test")
            return RpcAnswer{.body = KivUtils::O2D(TestReply{static_cast<int>(call.body.size())})};
        int value = KivUtils::D2O<Test_Add>(call.body).value;
        executed.push_back(value);
        if (call.cmd == "test_note") return std::nullopt;
        if (value < 0) return RpcAnswer{.code = value, .error = "refused"};
        // The push is queued before the reply is returned, so it gets the lower sequence number:
        // for the value 3, the push may be message 2 and the reply message 3.
        if (value % 3 == 0) server->Push(call.role, TestNotify{value});
        return RpcAnswer{.body = KivUtils::O2D(TestReply{value})};
    }

    std::string Ws() const { return "ws" + client.options.url.substr(4); }
    bool Connect(std::string token = "ticket") {
        return Wait(client.Connect({.token = std::move(token), .lang = "zh-Hans"}));
    }
};

TEST_F(Connection, AnswersOverHttpAndSocket) {
    auto root = std::make_shared<TestRoot>();
    client.Sync(root);
    auto login = Wait(Send(Login_Test{.info = "who"}));
    EXPECT_TRUE(login.Ok()) << login.error;
    // The reply is the size of the encoded body, which holds the three letters of "who" and the
    // field around them.
    EXPECT_GT(login.data.done, 3);

    EXPECT_EQ(Wait(Send(Test_Add{1})).code, RpcCode::Canceled) << "there is no session yet";
    ASSERT_TRUE(Connect());
    std::vector<int> seen;
    auto listening =
        client.On<TestNotify>([&](const TestNotify& push) { seen.push_back(push.value * 100 + root->done); });
    Send(Test_Note{1});
    auto reply = Wait(Send(Test_Add{3}));
    EXPECT_EQ(reply.data.done, 3);
    EXPECT_EQ(root->done, 3) << "the reply is merged into the player's data";
    // The 1 comes from the note. The Test_Add{1} sent before the session was canceled without
    // reaching the server.
    EXPECT_EQ(executed, (std::vector{1, 3}));
    EXPECT_EQ(seen.size(), 1u);
    // Compares in units of ten seconds, as ServerTime counts milliseconds and the loop
    // microseconds: 50,000 and 50,000,000 both give 5.
    EXPECT_EQ(client.ServerTime() / 10'000, loop.UtcMicroseconds() / 10'000'000);
}

TEST_F(Connection, NegativeCodeEndsTheSession) {
    ASSERT_TRUE(Connect());
    auto refused = Send(Test_Add{.value = -3});
    // Sent before the refusal can arrive, so it is still waiting when the session ends and must be
    // completed rather than left hanging.
    auto late = Send(Test_Add{.value = 2});
    EXPECT_EQ(Wait(refused).error, "refused");
    EXPECT_EQ(Wait(late).code, RpcCode::Canceled) << "a code below 0 ends the session";
    ASSERT_EQ(ends.size(), 1u);
    EXPECT_EQ(ends[0].code, -3);
    EXPECT_EQ(Wait(Send(Test_Add{1})).error, "offline");
}

TEST_F(Connection, RefusesBadTokensAndEndsTheOlderLogin) {
    // Connecting succeeds even with a bad token. The refusal arrives over the open socket and is
    // reported through OnClose.
    ASSERT_TRUE(Connect("stolen"));
    ASSERT_TRUE(StepUntil([&] { return !ends.empty(); }));
    EXPECT_EQ(ends[0].error, "not logged in");

    ASSERT_TRUE(Connect());
    // The same ticket gives the same role, and a role has one live login: the newer client keeps
    // working and the older one is told why it ended.
    auto other = Make<Sender>();
    other->options = client.options;
    ASSERT_TRUE(Wait(other->Connect({.token = "ticket"})));
    ASSERT_TRUE(StepUntil([&] { return ends.size() > 1; }));
    EXPECT_EQ(ends[1].error, "other login");
    EXPECT_EQ(Wait(other->Send(Test_Add{5})).data.done, 5);
}

TEST_F(Connection, LateAttemptDoesntEndTheNextSession) {  // The network may deliver it after the client has given up.
    std::string abandoned;
    // Keeps only the URL of the first attempt, which is dialed again after the second session has
    // replaced the first.
    Subscription listening = client.OnPreconnect.Subscribe([&](const ConnectAttempt& attempt) {
        if (abandoned.empty()) abandoned = attempt.url;
    });
    ASSERT_TRUE(Connect());
    ASSERT_TRUE(Connect());
    // Only what the late attempt causes should count from here on.
    ends.clear();
    auto late = WebSocket::Connect(abandoned);
    bool isOver = false;
    for (auto* event : {&late->closed, &late->failed}) event->Add([&](const std::string&) { isOver = true; });
    ASSERT_TRUE(StepUntil([&] { return isOver; }));
    EXPECT_EQ(Wait(Send(Test_Add{5})).data.done, 5);
    EXPECT_TRUE(ends.empty());
}

TEST_F(Connection, RefusedConnectionsFreeTheirSlots) {
    std::vector<Own<WebSocket>> strangers;  // They don't leave by themselves.
    // Takes up as many connections as the server allows. If refused ones kept their slots, none
    // would be left for the real client below.
    for (int i = 0; i < WebServerLimits().connections; ++i) {
        bool refused = false;
        auto& anonymous = strangers.emplace_back(WebSocket::Connect(Ws() + "/agent"));
        anonymous->received.Add([&](std::string_view) { refused = true; });
        ASSERT_TRUE(StepUntil([&] { return refused; }, RealSeconds(0))) << i;
    }
    auto connected = client.Connect({.token = "ticket"});
    EXPECT_TRUE(StepUntil([&] { return connected.Finished(); }, RealSeconds(0))) << "without waiting for a timeout";
}

TEST_F(Connection, RefusesMessagesThatUnpackToMoreThanHonestOnes) {
    // A run of one letter packs into very few bytes, so the size on the wire stays small and only
    // a limit on the unpacked size can refuse it.
    std::string large(RpcServer::MaxMessageBytes, 'x');
    client.options.httpHeaders = {{"Rux-Encoding", "gx"}};
    EXPECT_TRUE(Wait(Send(Login_Test{large.substr(0, 1000)})).Ok());
    EXPECT_FALSE(Wait(Send(Login_Test{large.substr(0, RpcServer::MaxLoginBytes)})).Ok());

    // Posts take their encoding from the Rux-Encoding header, while a socket takes it from the
    // connect parameters.
    ASSERT_TRUE(Wait(client.Connect({.token = "ticket", .encoding = "gx"})));
    // The missing 1000 bytes leave room for what is wrapped around the text. The full length fails
    // below because the wrapping takes it over the limit.
    EXPECT_TRUE(Wait(Send(Test_Text{large.substr(1000)})).Ok());
    EXPECT_FALSE(Wait(Send(Test_Text{large})).Ok());
    EXPECT_EQ(executed.size(), 1u);
}

// Whichever message is lost with the connection, every command runs once, and every reply and push arrives once and in
// order.
TEST_F(Connection, ResumesAfterADisconnectAtAnyPoint) {
    // In each run, step counts the steps of the sockets, cutAt is the one to cut, and cuts tells
    // whether the run got that far. With cutAt = 4, steps 1 to 3 pass, 4 is cut, and the
    // reconnection continues uncut from 5.
    int step = 0, cutAt = 0, cuts = 0;
    Service<Faults>().plan = [&](ConnectionStep, std::string_view url) {
        bool cut = url.starts_with("ws") && ++step == cutAt;
        cuts += cut;
        return Fault{.cut = cut};
    };
    std::vector<int> replies, pushes;
    auto listening = client.On<TestNotify>([&](const TestNotify& push) { pushes.push_back(push.value); });
    // Mixes calls that are awaited one by one with a note and two calls in flight together, so a
    // cut can hit one pending message or several.
    auto play = [&]() -> Task<> {
        replies.push_back((co_await Send(Test_Add{1})).data.done);
        Send(Test_Note{2});
        auto third = Send(Test_Add{3}), fourth = Send(Test_Add{4});
        replies.push_back((co_await third).data.done);
        replies.push_back((co_await fourth).data.done);
        for (int i = 5; i < 8; ++i) replies.push_back((co_await Send(Test_Add{i})).data.done);
    };
    // Each run cuts one step later than the last. The loop ends with the first run that finishes
    // before reaching its cut, when every step has had its turn.
    do {
        ++cutAt;
        step = cuts = 0;
        for (auto* seen : {&executed, &replies, &pushes}) seen->clear();
        Task<bool> connected = client.Connect({.token = "ticket"});
        // Starts before the connection is open. Calls made while connecting are kept until then,
        // not canceled as they are without a session.
        Task<> played = play();
        ASSERT_TRUE(StepUntil([&] { return played.Finished(); })) << cutAt;
        EXPECT_EQ(executed, (std::vector{1, 2, 3, 4, 5, 6, 7})) << cutAt;
        EXPECT_EQ(replies, (std::vector{1, 3, 4, 5, 6, 7})) << cutAt;
        EXPECT_EQ(pushes, (std::vector{3, 6})) << cutAt;
    } while (cuts > 0);
    // Guards against a fault plan that no longer matches any socket, which would end the loop
    // after one run.
    EXPECT_GT(cutAt, 15);
}

TEST_F(Connection, ResendsUnacknowledgedRequests) {
    ASSERT_TRUE(Connect());
    // The replies still arrive, but the client can't tell that its requests were received for
    // good, so it must keep them for resending.
    server->withholdsAcks = true;
    for (int value : {1, 2}) Wait(Send(Test_Add{value}));
    int frames = 0;
    Service<Faults>().plan = [&](ConnectionStep step, std::string_view) {
        frames += step == ConnectionStep::Send;
        return Fault{};
    };
    // Starts the count again at each attempt, so the 3 below are the requests 1 and 2 sent again
    // and the new one with 4. The server recognizes the first two and doesn't run them again.
    client.OnPreconnect.Add([&](const ConnectAttempt&) { frames = 0; });
    server->Disconnect(Role);
    EXPECT_EQ(Wait(Send(Test_Add{4})).data.done, 4);
    EXPECT_EQ(frames, 3);
    EXPECT_EQ(executed, (std::vector{1, 2, 4}));
}

TEST_F(Connection, PostsWithOptionsAndUnpacksResponses) {
    std::vector<HttpRequest> posts;
    web->On("/test/", [&](HttpRequest request) -> Task<HttpReply> {
        posts.push_back(request);
        if (posts.size() > 1) co_return HttpReply{.status = 500};
        // One response can carry several messages. The first answers the call and the second is
        // delivered as a push.
        std::vector<ServerMsg> pack{{.cmd = "test_add", .body = BinaryOf(KivUtils::O2D(TestReply{8}))},
                                    {.cmd = "TestNotify", .body = BinaryOf(KivUtils::O2D(TestNotify{9}))}};
        ServerMsg whole{.cmd = "_resppak", .body = BinaryOf(KivUtils::O2D(pack))};
        co_return HttpReply{.body = Encryptor::Encrypt("x", KivUtils::O2D(whole))};
    });
    auto push = client.Once<TestNotify>();
    EXPECT_EQ(Wait(Send(Test_Add{1}, {.useHttp = true, .httpHeaders = {{"Rux-Version", "3"}}})).data.done, 8);
    EXPECT_EQ(Wait(push).data.value, 9);
    EXPECT_EQ(Wait(client.SendAsync({.cmd = "test_add", .hint = "a&b", .useHttp = true})).code, RpcCode::Unknown);
    ASSERT_EQ(posts.size(), 2u);
    // The command test_add becomes the path test/add, and posts are numbered from 1. The failed
    // second post still used up number 2.
    EXPECT_EQ(posts[0].path + "?" + posts[0].query, "/test/add?_seq=1");
    EXPECT_EQ(Http::Find(posts[0].headers, "Rux-Version"), "3");
    EXPECT_EQ(posts[1].query, "_seq=2&_hint=a%26b");

    // Only the encoding direction is registered, as the third post is answered with status 500.
    // Reversing the posted bytes once more gives back the document.
    Encryptor::Register("reversed", [](std::string_view bytes) { return std::string(bytes.rbegin(), bytes.rend()); },
                        {});
    client.options.httpHeaders.emplace_back("Rux-Encoding", "reversed");
    Wait(Send(Test_Add{1}, {.useHttp = true}));
    std::string body(posts[2].body.rbegin(), posts[2].body.rend());
    EXPECT_EQ(KivUtils::D2O<Test_Add>(body).value, 1);
}

// A fixture in which the test plays the server.
struct Scripted : Connection {
    // The server's end of the latest connection. Accepting another one replaces it and so drops
    // the older socket.
    Own<WebSocket> accepted;
    std::vector<HttpRequest> connections;
    std::vector<std::string> received;

    Scripted() {
        web->OnSocket("/script", [this](Own<WebSocket> socket, HttpRequest request) {
            connections.push_back(request);
            accepted = std::move(socket);
            accepted->received.Add([this](std::string_view bytes) {
                if (bytes.size() < 2) return received.push_back("beat");
                // The bytes are decoded without Encryptor, so a connection to this script must not
                // use an encoding. An absent ack is logged as 0.
                auto msg = KivUtils::D2O<ClientMsg>(bytes);
                received.push_back(fmt::format("{} {} ack {}", msg.cmd, msg.seq, msg.ack.value_or(0)));
            });
        });
    }
    bool Open(std::string connVer = "") {
        return Wait(client.Connect({.encoding = "", .url = Ws() + "/script", .connVer = std::move(connVer)}));
    }
    // Replaces any body in msg. With both field names in it, the same body can be read as
    // TestReply, TestNotify or Test_Add.
    void SendToClient(ServerMsg msg, int value = 0) {
        msg.body = BinaryOf(KivUtils::O2D(KivDocument{{"done", value}, {"value", value}}));
        accepted->Send(KivUtils::O2D(msg));
    }
    // Gives messages time to arrive while the clock moves by only 20 ms, too little to matter for
    // heartbeats and timeouts.
    void Settle() {
        for (int i = 0; i < 20; ++i) loop.Step(RealMs(1));
    }
};

TEST_F(Scripted, NotifiesListenersBeforeTheCaller) {
    auto root = std::make_shared<TestRoot>();
    client.Sync(root);
    ASSERT_TRUE(Open());
    std::vector<std::string> order;
    auto named = client.On<Test_Add>([&](const Test_Add&) {
        order.push_back(fmt::format("listener at {} sees {}", client.ServerTime(), root->done));
    });
    client.OnMsg.Add([&](const ServerMsg&) { order.push_back("all"); });
    auto call = [&](int value) -> Task<> {
        auto reply = co_await Send(Test_Add{value});
        order.push_back(fmt::format("call {}: {} {}", value, reply.code, reply.error));
    };
    auto first = call(1), second = call(2);
    // Answers the second request while the first never got a reply. The first can't be answered
    // any more, so it completes with "skip", and it does so before the second. Time and data are
    // updated before any listener runs.
    SendToClient({.seq = 1, .resp = 2, .cmd = "Test_Add", .time = 50'000}, 7);
    ASSERT_TRUE(StepUntil([&] { return second.Finished(); }));
    EXPECT_EQ(order, (std::vector<std::string>{"listener at 50000 sees 7", "all", "call 1: 6 skip", "call 2: 0 "}));

    SendToClient({.cmd = "late", .time = 49'500});
    Settle();
    EXPECT_GE(client.ServerTime(), 50'000) << "a slightly older time is only a delayed message";
    // This is about 1.5 seconds behind, too much for a delay, so the client's clock follows it:
    // 48,500 plus the 20 ms of Settle stays below 49,000.
    SendToClient({.cmd = "set back", .time = 48'500});
    Settle();
    EXPECT_LT(client.ServerTime(), 49'000);
}

TEST_F(Scripted, ListenersCanCancelAndRedirect) {
    std::string redirected = Ws() + "/script?try=1";
    // The test's server isn't at this address, so connecting works only if the listener's change
    // to the attempt is used.
    client.options.url = "http://127.0.0.1:1";
    client.OnPreconnect.Add([&](ConnectAttempt& attempt) { attempt.url = redirected; });
    auto root = std::make_shared<TestRoot>();
    client.Sync(root);
    client.syncAllCmd = false;
    ASSERT_TRUE(Wait(client.Connect({.encoding = ""})));
    EXPECT_EQ(connections[0].Query("try"), "1");

    std::string order;
    auto first = client.Listen("test_add", [&](ServerEvent& event) {
        order += fmt::format("first sees {}, ", root->done);
        // Stops the later listeners for this command, so "second" is missing from the result.
        // OnMsg and the waiting call still get the message.
        event.cancel = true;
    });
    auto second = client.Listen("test_add", [&](ServerEvent&) { order += "second "; });
    client.OnMsg.Add([&](const ServerMsg& msg) { order += msg.cmd + " "; });
    auto call = Send(Test_Add{1});
    // The clock moves on before the reply is sent, which gives rtt its lower bound.
    loop.Step(RealMs(200));
    SendToClient({.seq = 1, .resp = 1, .cmd = "Test_Add", .receiveTime = 70}, 5);
    SendToClient({.seq = 2, .cmd = "RespSync"}, 6);
    auto reply = Wait(call);
    EXPECT_GE(reply.rtt, 200);
    EXPECT_EQ(reply.receiveTime, 70);
    ASSERT_TRUE(StepUntil([&] { return root->done == 6; }));
    EXPECT_EQ(order, "first sees 0, test_add respsync ") << "only the commands of syncCmds are merged";
}

TEST_F(Scripted, ReconnectsAfterASequenceGap) {
    ASSERT_TRUE(Open("2"));
    std::vector<int> pushes;
    auto listening = client.On<TestNotify>([&](const TestNotify& push) { pushes.push_back(push.value); });
    // The first 1 is delivered and the second is dropped as a repeat. The 3 shows that 2 was lost,
    // so the client rejects it and reconnects, asking for everything after 1.
    for (int seq : {1, 1, 3}) SendToClient({.seq = seq, .cmd = "testnotify"}, seq);
    ASSERT_TRUE(StepUntil([&] { return connections.size() == 2; }));
    EXPECT_EQ(connections[1].Query("ack"), "1");
    Settle();
    // Long enough for the client to send its acknowledgement by itself. It must name 1 and not the
    // rejected 3.
    loop.Step(RealSeconds(5));
    Settle();
    EXPECT_EQ(received, (std::vector<std::string>{"beat", "beat", "_sys/ack 0 ack 1"}))
        << "a rejected message is never acknowledged";

    auto next = client.Once<TestNotify>();
    // This is the message that was missing. Its code reaches the one-time waiter, but the typed
    // listener isn't called, so pushes keeps only the 1.
    SendToClient({.seq = 2, .cmd = "testnotify", .code = 4000}, 2);
    EXPECT_EQ(Wait(next).code, 4000);
    EXPECT_EQ(pushes, std::vector{1});
}

TEST_F(Scripted, FollowsNetworkChangesAndThrottlesBursts) {
    int network = 0, pushes = 0;
    client.options.networkState = [&] { return network; };
    client.options.maxRecvOnce = 3;
    client.options.maxSendOnce = 0;
    EXPECT_FALSE(Open());
    EXPECT_TRUE(connections.empty());
    network = 1;
    ASSERT_TRUE(Open());
    Send(Test_Note{});
    Settle();
    // Going from one network to another, without being offline between, is enough for a
    // reconnection. The note wasn't acknowledged, so it is sent again.
    network = 2;
    ASSERT_TRUE(StepUntil([&] { return received.size() == 2; })) << "resent on a new connection";

    client.OnMsg.Add([&](const ServerMsg&) { ++pushes; });
    // Nine messages wait at once, but the limit of three applies to each round, so the rest arrive
    // in later ones.
    for (int i = 0; i < 9; ++i) SendToClient({.cmd = "testnotify"});
    ASSERT_TRUE(StepUntil([&] { return pushes > 0; }, RealMs(0)));
    EXPECT_LE(pushes, 3);
    EXPECT_TRUE(StepUntil([&] { return pushes == 9; }));
}

// A raw client sends duplicates, gaps and stale connection attempts.
TEST_F(Connection, ServerEnforcesTheSequence) {
    Own<WebSocket> socket;
    std::vector<std::string> messages;
    auto dial = [&](int64_t session, int connection, int restore, int ack = 0) {
        std::string param = KivUtils::O2J(ConnParam{"ticket", session, connection, restore});
        socket = WebSocket::Connect(fmt::format("{}/agent?p={}&ack={}", Ws(), EscapeUrl(param), ack));
        socket->received.Add([&](std::string_view bytes) {
            if (bytes.size() == 1) return messages.push_back("beat");
            auto msg = KivUtils::D2O<ServerMsg>(bytes);
            // The error follows the ack directly: "2a request is missing" is the ack 2 and the
            // text "a request is missing".
            messages.push_back(fmt::format("{} {}:{} {}{}", msg.cmd, msg.seq, msg.resp, msg.ack, msg.error));
        });
    };
    auto add = [&](int seq, int value) {
        socket->Send(
            KivUtils::O2D(ClientMsg{.seq = seq, .cmd = "test_add", .body = BinaryOf(KivUtils::O2D(Test_Add{value}))}));
    };
    // Steps on after the wanted number has arrived, so surplus messages are caught too. For an
    // empty list these steps are the whole check. The log is emptied for the next call.
    auto expect = [&](std::vector<std::string> wanted) {
        StepUntil([&] { return messages.size() >= wanted.size(); });
        for (int i = 0; i < 20; ++i) loop.Step(RealMs(1));
        EXPECT_EQ(std::exchange(messages, {}), wanted);
    };
    dial(5, 1, 0);
    // The repeated 1 is ignored. The value 3 gives a push and a reply, numbered 2 and 3. Request 4
    // skips 3, so it doesn't run, and the error's ack names 2 as the last request accepted.
    for (auto [seq, value] : {std::pair{1, 1}, {1, 1}, {2, 3}, {4, 4}}) add(seq, value);
    socket->Send(std::string(1, '\0'));
    expect({"test_add 1:1 1", "testnotify 2:0 2", "test_add 3:2 2", "_sys/error 0:0 2a request is missing", "beat"});
    EXPECT_EQ(executed, (std::vector{1, 3}));

    // Restores the session on a newer connection. The client says it has message 1, so the server
    // sends 2 and 3 again with their old numbers.
    dial(5, 2, 1, 1);
    expect({"testnotify 2:0 2", "test_add 3:2 2"});
    socket->Send(KivUtils::O2D(ClientMsg{.seq = 3, .ack = 3, .cmd = "test_note"}));
    for (int i = 0; i < 10; ++i) loop.Step(RealMs(1));
    // A note has no reply to carry the acknowledgement, so the server sends a separate one after a
    // while.
    loop.Step(RealSeconds(1));
    expect({"_sys/ack 0:0 3"});

    for (int restore : {1, 0}) {  // Abandoned attempts don't disturb the live connection.
        // Moved aside because dial overwrites socket, which would close the live connection.
        // Connection number 2 is already in use, so the new attempts get no answer at all.
        Own<WebSocket> live = std::move(socket);
        dial(5, 2, restore);
        expect({});
        socket = std::move(live);
    }
    // The server has no session 6 to restore, and says so instead of starting one.
    dial(6, 3, 1);
    expect({"_sys/fatal 0:0 0session expired"});
}

TEST_F(Connection, SilenceCausesRetriesAndThenATimeout) {
    ASSERT_TRUE(Connect());
    int tries = 0;
    client.OnPreconnect.Add([&](const ConnectAttempt&) { ++tries; });
    for (int round = 0; round < 10; ++round) {  // A reply, then silence; frames make every heartbeat a little late.
        Wait(Send(Test_Add{1}));
        // Each round lasts 900 × 17 ms = 15.3 seconds, longer than the 10 seconds of silence after
        // which the client reconnects. Without heartbeats, tries would rise.
        for (int i = 0; i < 900; ++i) loop.Step(RealMs(17));
    }
    EXPECT_EQ(tries, 0) << "heartbeats keep the connection";
    // From here on nothing gets through: new connections are cut, and other steps are delayed
    // beyond the end of the test.
    Service<Faults>().plan = [](ConnectionStep step, std::string_view) {
        return Fault{.cut = step == ConnectionStep::Connect, .delay = RealSeconds(100)};
    };
    auto call = Send(Test_Add{1});
    for (int i = 0; i < 109; ++i) loop.Step(RealMs(100));
    EXPECT_GT(tries, 0) << "after 10 seconds of silence";
    EXPECT_TRUE(ends.empty());
    // The first loop covered 10.9 seconds, and this one adds 10.1. The client notices the silence
    // in the first and gives up trying in the second.
    for (int i = 0; i < 101; ++i) loop.Step(RealMs(100));
    EXPECT_GE(tries, 10);
    ASSERT_EQ(ends.size(), 1u);
    EXPECT_EQ(ends[0].error, "connect timeout");
    EXPECT_EQ(Wait(call).code, RpcCode::Canceled);
}

// Opening an encrypted connection takes several round trips.
TEST_F(Connection, WaitsLongerForASlowNetworkThanAtFirst) {
    Service<Faults>().plan = [](ConnectionStep step, std::string_view) {
        return Fault{.delay = RealSeconds(step == ConnectionStep::Connect ? 5 : 0)};
    };
    EXPECT_TRUE(Connect());
}

const std::vector<std::string> Encodings = {"", "x", "gx"};

// Most messages stay intact, so that sessions live long. The others are mutated before or after encoding.
std::string EncodeMutated(Mutator& mutator, const std::string& encoding, const std::vector<std::string>& corpus) {
    // With chances of 1 in 5 and 1 in 20, about 76 of 100 messages are left alone (0.8 × 0.95).
    // Mutating before encoding gives a wrong document in a valid envelope, and mutating after it
    // damages the envelope.
    std::string bytes = corpus[mutator.Below(corpus.size())];
    if (mutator.Below(5) == 0) bytes = mutator.Mutate(bytes, corpus);
    bytes = Encryptor::Encrypt(encoding, bytes);
    return mutator.Below(20) == 0 ? mutator.Mutate(bytes, {bytes}) : bytes;
}

// Usually returns the number, and sometimes a neighbour or an extreme value.
int Perturb(Mutator& mutator, int number) {
    // For sequence numbers, one less looks like a repeat and one or two more like a gap.
    const int odd[] = {number - 1, number + 1, number + 2, 0, -1, INT32_MAX, INT32_MIN};
    return mutator.Below(10) == 0 ? odd[mutator.Below(std::size(odd))] : number;
}

// An authenticated client sends mutated messages. The server's answers stay well-formed, and later clients are
// unaffected.
TEST_F(Connection, ServerSurvivesMutatedMessages) {
    QuietConsole quiet;
    auto body = BinaryOf(KivUtils::O2D(Test_Add{3}));
    // Counts on across the seeds, because they share one server and each new session needs a
    // number it hasn't seen.
    int64_t session = 0;
    PlaySeeds([&](Mutator& mutator) {
        Own<WebSocket> socket;
        std::string encoding;
        // The first asks for a new connection, the second for a new session too. Both start as
        // true, so the first round opens a session.
        bool lost = true, ended = true;
        int seq = 0, received = 0, connections = 0, restored = 0;
        auto receive = [&](std::string_view bytes) {
            if (bytes.size() < 2) return;
            auto msg = KivUtils::D2O<ServerMsg>(Encryptor::Decrypt(encoding, bytes));
            if (msg.seq > 0) received = msg.seq;
            // The error names the last request the server accepted, so the next one continues from
            // there. Otherwise every later request would be a gap.
            if (msg.seq == 0 && msg.cmd == SysCmd::Error) seq = msg.ack;
            if (msg.seq == 0 && msg.cmd == SysCmd::Fatal) lost = ended = true;
        };
        executed.clear();
        for (int i = 0; i < 3000; ++i) {
            if (std::exchange(lost, false) || mutator.Below(30) == 0) {
                // A reconnection at random finds ended still false and restores the session. After
                // a failure or a fatal error, a new one is started with fresh numbers.
                bool restores = !std::exchange(ended, false);
                if (!restores) {
                    ++session;
                    seq = received = 0;
                    encoding = Encodings[mutator.Below(Encodings.size())];
                }
                restored += restores;
                std::string param =
                    KivUtils::O2J(ConnParam{"ticket", session, Perturb(mutator, ++connections), restores});
                if (mutator.Below(10) == 0) param = mutator.Mutate(param, {param});
                socket = WebSocket::Connect(fmt::format("{}/agent?p={}&e={}&ack={}", Ws(), EscapeUrl(param), encoding,
                                                        Perturb(mutator, received)));
                socket->received.Add([&](std::string_view bytes) { receive(bytes); });
                socket->failed.Add([&](const std::string&) { lost = ended = true; });
                socket->closed.Add([&](const std::string&) { lost = ended = true; });
            }
            ClientMsg request{
                .seq = Perturb(mutator, seq + 1), .ack = Perturb(mutator, received), .cmd = "test_add", .body = body};
            ClientMsg note = request, ack{.ack = request.ack, .cmd = SysCmd::Ack};
            note.cmd = "test_note";
            // Sends one of the two, which share a sequence number.
            socket->Send(EncodeMutated(mutator, encoding, {KivUtils::O2D(request), KivUtils::O2D(note)}));
            ++seq;
            const std::string heartbeat(1, '\0');
            if (mutator.Below(5) == 0) socket->Send(EncodeMutated(mutator, encoding, {KivUtils::O2D(ack), heartbeat}));

            HttpRequest post{.path = mutator.Mutate("/login/test", {"/"}),
                             .headers = {{"Rux-Encoding", encoding}},
                             .body = EncodeMutated(mutator, encoding, {KivUtils::O2D(Login_Test{"who"})})};
            // Calls the server directly, without the network. Whatever was posted, the answer must
            // be a message that decodes.
            ASSERT_NO_THROW(KivUtils::D2O<ServerMsg>(Encryptor::Decrypt(encoding, server->Answer(post).body)));
            loop.Step(mutator.Below(200) == 0 ? RealSeconds(static_cast<double>(mutator.Below(70))) : RealMs(1));
        }
        // Shows that the mutations left enough intact for sessions to be restored and commands to
        // run. A server that refused everything would fail here.
        EXPECT_GT(restored, 0);
        EXPECT_GT(std::ranges::count(executed, 3), 100);
    });
    ASSERT_TRUE(Connect());
    EXPECT_EQ(Wait(Send(Test_Add{5})).data.done, 5);
}

// The server sends mutated messages while listeners close the session during delivery. Every call must complete.
TEST_F(Connection, ClientSurvivesMutatedMessages) {
    QuietConsole quiet;
    Own<WebSocket> accepted;
    std::string encoding, page;
    int seq = 0, asked = 0;
    web->OnSocket("/evil", [&](Own<WebSocket> socket, HttpRequest request) {
        accepted = std::move(socket);
        // Continues numbering after the last message the client says it has, so that a restored
        // session sees no gap.
        seq = ParseNumber<int>(request.Query("ack")).value_or(0);
        accepted->received.Add([&](std::string_view bytes) {
            if (bytes.size() > 1) asked = KivUtils::D2O<ClientMsg>(Encryptor::Decrypt(encoding, bytes)).seq;
        });
    });
    web->On("/login/", [&](HttpRequest) -> Task<HttpReply> { co_return HttpReply{.body = page}; });
    client.Sync(std::make_shared<TestRoot>());
    client.options.debug = true;
    KivBinary reply = BinaryOf(KivUtils::O2D(TestReply{1})), push = BinaryOf(KivUtils::O2D(TestNotify{1}));
    std::string single = KivUtils::O2D(ServerMsg{.cmd = "login_test", .time = 1000, .body = reply});
    std::vector<ServerMsg> several{{.cmd = "login_test", .body = reply}, {.cmd = "testnotify", .body = push}};
    std::string pack = KivUtils::O2D(ServerMsg{.cmd = "_resppak", .body = BinaryOf(KivUtils::O2D(several))});

    PlaySeeds([&](Mutator& mutator) {
        int pushes = 0, answers = 0;
        std::vector<Task<ReceiveMsg<TestReply>>> calls;
        auto listening = client.On<TestNotify>([&](const TestNotify&) {
            ++pushes;
            if (mutator.Below(100) == 0)
                client.Close();
            else if (mutator.Below(100) == 0)
                client.Interrupt();
        });
        // A made-up end, so that the first round connects.
        ends.assign(1, {});
        for (int i = 0; i < 3000; ++i) {
            if (!ends.empty()) {
                // Drops the old socket, as the encoding changes now and nothing may be sent until
                // the new connection is accepted.
                accepted.Reset();
                encoding = Encodings[mutator.Below(Encodings.size())];
                client.Connect({.encoding = encoding, .url = Ws() + "/evil"}).Detach();
                ends.clear();
            }
            calls.push_back(Send(Test_Add{i}));
            if (mutator.Below(50) == 0) {
                page = EncodeMutated(mutator, "x", {mutator.Mutate(single, {pack}), mutator.Mutate(pack, {single})});
                calls.push_back(Send(Login_Test{}));
            }
            if (accepted) {
                // The answer and the notice share a number, and only one of them is sent.
                // Answering the latest request also completes the earlier ones as skipped.
                ServerMsg answer{.seq = Perturb(mutator, ++seq),
                                 .resp = Perturb(mutator, asked),
                                 .ack = Perturb(mutator, asked),
                                 .cmd = "test_add",
                                 .time = int64_t{Perturb(mutator, 1)} << 32,
                                 .body = reply};
                ServerMsg notice{.seq = answer.seq, .ack = answer.ack, .cmd = "TestNotify", .body = push};
                if (mutator.Below(100) == 0) notice.cmd = mutator.Below(3) ? SysCmd::Error : SysCmd::Fatal;
                accepted->Send(EncodeMutated(mutator, encoding, {KivUtils::O2D(answer), KivUtils::O2D(notice)}));
            }
            loop.Step(mutator.Below(500) == 0 ? RealSeconds(6) : RealMs(10));
        }
        // Cancels the calls still waiting, so that each Wait below returns.
        client.Close();
        for (const auto& call : calls) answers += Wait(call).Ok();
        EXPECT_GT(pushes, 100);
        EXPECT_GT(answers, 100);
    });
}

TEST(Encryptor, RoundTripsEveryEncoding) {
    MainLoop loop;
    for (size_t size : {0, 1, 99, 100, 101, 100'000}) {
        std::string text(size, 'x');
        // An unknown name such as "other" has to round-trip too. Autodetection gets only the
        // encoded bytes to go by.
        for (const char* encoding : {"x", "gx", "", "other"}) {
            std::string encoded = Encryptor::Encrypt(encoding, text);
            EXPECT_EQ(Encryptor::Decrypt(encoding, encoded), text) << encoding << size;
            if (size) EXPECT_EQ(Encryptor::Decrypt("autodetect", encoded), text) << encoding << size;
        }
    }
    // The last two bytes are combined with the key by XOR: 0x02 ^ 0x23 = 0x21 and 0x03 ^ 0x23 =
    // 0x20.
    EXPECT_EQ(Encryptor::Decrypt("x", std::string("px\x05\x04\x02\x03", 6)), std::string("\x21\x20", 2)) << "key 0x23";
    EXPECT_THROW(Encryptor::Decrypt("x", "px"), std::runtime_error);
    EXPECT_THROW(Encryptor::Decrypt("x", "pz..."), std::runtime_error);
    EXPECT_THROW(Encryptor::Decrypt("gx", "pk........"), std::runtime_error);
}

}  // namespace
