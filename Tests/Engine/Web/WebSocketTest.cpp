/*
 * Tests WebSockets from both ends, mostly with client and server on the same loop. The fixture
 * keeps the sockets alive and writes their opened, failed and closed events to a trace, and the
 * tests step the loop until an expected line appears in it. Raw peers, a proxy, a port that never
 * answers, a replaced name look-up and injected faults stand for bad networks. The tests at the
 * end do without the fixture, since they are about the loop's own beginning and end.
 */
#include <dlfcn.h>
#include <fmt/format.h>
#include <netdb.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <cstdlib>
#include <semaphore>

#include "Engine/Web/Faults.h"
#include "Engine/Web/Peers.h"
#include "Engine/Web/WebSocket.h"

// Replaces the system's look-up of names. "slow.test" is this machine, but each of its look-ups waits for the test.
static std::atomic<size_t> slowLookUps = 0;
// One for each look-up, in the order of their start, so a test can answer a later one before an
// earlier one. There is room for four in the whole process.
static std::binary_semaphore slowAnswers[] = {std::binary_semaphore(0), std::binary_semaphore(0),
                                              std::binary_semaphore(0), std::binary_semaphore(0)};
// A definition in the program takes precedence over the one in the C library, so the web layer's
// look-ups come here. RTLD_NEXT finds the library's function, which does the real work.
extern "C" int getaddrinfo(const char* name, const char* service, const addrinfo* wanted, addrinfo** found) {
    static auto* original = reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
    if (name && name == std::string_view("slow.test")) {
        // Blocks the calling thread until the test releases this number. The loop goes on only if
        // look-ups run on another thread.
        slowAnswers[slowLookUps++].acquire();
        name = "127.0.0.1";
    }
    return original(name, service, wanted, found);
}

namespace {

struct WebSocketTest : WebTest {
    std::vector<Own<WebSocket>> serverEnds;  // the server's ends
    std::vector<std::string> trace;

    WebSocketTest() {
        server->OnSocket("/echo", [this](Own<WebSocket> guest, HttpRequest) {
            // Points to the socket itself and not to the Own, which is moved away in the next
            // line.
            guest->received.Add([socket = guest.Get()](std::string_view bytes) { socket->Send(std::string(bytes)); });
            Keep(std::move(guest), "guest ");
        });
    }
    // Takes over either end of a connection and traces its events under the given name. Listeners
    // added right after Connect miss nothing, as no event is raised inside a call. The name is
    // copied into them because they outlive this call.
    WebSocket* Keep(Own<WebSocket> socket, std::string name) {
        socket->opened.Add([=, this] { trace.push_back(name + "opened"); });
        socket->failed.Add([=, this](const std::string& why) { trace.push_back(name + "failed: " + why); });
        socket->closed.Add([=, this](const std::string& why) { trace.push_back(name + "closed: " + why); });
        serverEnds.push_back(std::move(socket));
        return serverEnds.back().Get();
    }
    std::string WaitForEvent(const std::string& what) {  // waits for the first event that contains it
        auto line = trace.end();
        StepUntil([&] {
            // Searches from the start at each step, since a new event may move the trace's lines
            // in memory and make earlier iterators invalid.
            return (line = std::ranges::find_if(trace, [&](const auto& l) { return l.contains(what); })) != trace.end();
        });
        return line == trace.end() ? "" : *line;
    }
    bool Received(const std::string& what) { return !WaitForEvent(what).empty(); }
};

TEST_F(WebSocketTest, CarriesMessagesInOrder) {
    WebSocket* socket = Keep(WebSocket::Connect(Ws("/echo")), "");
    std::vector<std::string> sent, came;
    socket->received.Add([&](std::string_view bytes) { came.emplace_back(bytes); });
    for (size_t i = 0; i < 300; ++i) {
        sent.push_back(std::string(i * i, static_cast<char>(i)));
        // Odd messages are binary and grow to 299 * 299 = 89,401 bytes; even ones are text that
        // ends in a character of three bytes. The two kinds must stay in order among each other.
        if (i % 2)
            socket->Send(sent.back());
        else
            socket->SendText(sent.back() = std::string(i, 'x') + "塔");
    }
    EXPECT_TRUE(trace.empty()) << "no event is raised inside a call";
    EXPECT_TRUE(StepUntil([&] { return came.size() == sent.size(); }));
    EXPECT_EQ(came, sent);
    // A close frame has room for 123 bytes of reason, and this one has 203. It has to be
    // shortened, and its beginning must still reach the other end.
    socket->Close("塔" + std::string(200, 'x'));
    EXPECT_TRUE(Received("guest closed: 塔xx"));
    EXPECT_TRUE(Received("\x63losed: 塔xx"));
    EXPECT_FALSE(socket->IsOpen());
    socket->Send("too late");
}

TEST_F(WebSocketTest, AnswersWithinAFrame) {
    WebSocket* socket = Keep(WebSocket::Connect(Ws("/echo")), "");
    EXPECT_TRUE(Received("guest opened"));
    std::string phases;
    socket->received.Add([&](std::string_view bytes) { phases += bytes; });
    auto early = loop.On(Phase::Early, [&] {
        phases += "early ";
        socket->Send("answer ");
    });
    auto fixed = loop.On(Phase::Fixed, [&] { phases += "fixed "; });
    // A step of this length runs the fixed phase once. The message goes to the server and back
    // between the early and the fixed phase of the same step.
    loop.Step(RealSeconds(MainLoop::FixedStep));
    EXPECT_EQ(phases, "early answer fixed ");
}

TEST_F(WebSocketTest, AFloodDoesntHoldUpTheOthers) {
    size_t flood = 0;
    server->OnSocket("/flood", [&](Own<WebSocket> guest, HttpRequest) {
        guest->received.Add([&](std::string_view) { ++flood; });
        Keep(std::move(guest), "flooded ");
    });
    WebSocket *many = Keep(WebSocket::Connect(Ws("/flood")), ""), *one = Keep(WebSocket::Connect(Ws("/echo")), "");
    EXPECT_TRUE(Received("flooded opened") && Received("guest opened"));
    constexpr size_t Messages = 5000;
    // All are queued before the loop runs again, so the server has a long backlog from one client
    // when the other one sends its message.
    for (size_t i = 0; i < Messages; ++i) many->Send("again");
    bool isAnswered = false;
    one->received.Add([&](std::string_view) { isAnswered = true; });
    EXPECT_TRUE(StepUntil([&] { return flood > 0; }));
    size_t before = flood;
    loop.Step(RealSeconds(1));
    EXPECT_LE(flood - before, 20u) << "a slow frame reads no more, or each would take longer than the last";
    one->Send("and I?");
    EXPECT_TRUE(StepUntil([&] { return isAnswered; }));
    // The answer to the other client must come while most of the flood is still waiting, which
    // shows that the connections take turns.
    EXPECT_LT(flood, Messages / 2);
    EXPECT_TRUE(StepUntil([&] { return flood == Messages; })) << "nothing is lost";
}

TEST_F(WebSocketTest, DestroyingTheSocketFlushesQueuedMessages) {
    server->OnSocket("/refuse", [](Own<WebSocket> guest, HttpRequest) {
        Ref<WebSocket> socket = *guest;
        // The listener shares ownership of the socket it is attached to, which keeps the socket
        // alive until it opens. Reset then destroys the socket inside its own event, right after
        // the Send, and the message must still arrive before the close.
        auto held = std::make_shared<Own<WebSocket>>(std::move(guest));
        socket->opened.Add([held, socket] {
            socket->Send("kick");
            held->Reset();
        });
    });
    WebSocket* socket = Keep(WebSocket::Connect(Ws("/refuse")), "");
    std::string last;
    socket->received.Add([&](std::string_view bytes) { last = bytes; });
    EXPECT_TRUE(Received("closed: "));
    EXPECT_EQ(last, "kick");
}

TEST_F(WebSocketTest, ServerCanRefuseAClientWithAReason) {  // Before the handshake has ended.
    for (const std::string message : {"", "kick"}) {
        trace.clear();
        // Replaces the handler of the round before, which refers to that round's message.
        server->OnSocket("/full", [&](Own<WebSocket> guest, HttpRequest) {
            if (!message.empty()) guest->Send(message);
            // Closing inside the handler comes before the handshake has ended, so the guest never
            // reports that it opened. A message sent before the close is still delivered.
            guest->Close("full");
            Keep(std::move(guest), "guest ");
        });
        WebSocket* socket = Keep(WebSocket::Connect(Ws("/full")), "mine ");
        std::string received;
        socket->received.Add([&](std::string_view bytes) { received += bytes; });
        socket->Send("hello");
        EXPECT_TRUE(Received("mine closed") && Received("guest closed"));
        // Which end reports first isn't fixed, so the lines are sorted before they are compared.
        std::ranges::sort(trace);
        EXPECT_EQ(trace, (std::vector<std::string>{"guest closed: full", "mine closed: full", "mine opened"}));
        EXPECT_EQ(received, message);
    }
}

TEST_F(WebSocketTest, FailsABadConnectionWithAClearError) {
    server->OnSocket("/large", [this](Own<WebSocket> guest, HttpRequest) {
        guest->Send(std::string(2000, 'x'));
        Keep(std::move(guest), "guest ");
    });
    // The proxy cuts after 1500 bytes from the server, which is in the middle of the message of
    // 2000.
    Peer nonsense(Responds("good morning\r\n\r\n")), silent(SilentUntilLeft),
        breaking(Front{.port = server->Port(), .cutAfter = 1500});
    // The errors are parts of the messages. Some lack their first letter and so match it in either
    // case.
    struct Case {
        std::string url, error;
    } cases[] = {
        {"", "malformed URL"},
        {"http://127.0.0.1", "ws://"},
        {"ws://192.0.2.1/", "without encryption"},
        {"ws://127.0.0.1:1/", "refused"},
        {"wss://no.such.host.invalid/", "ost"},
        {Ws("/nowhere"), "declined"},
        {"ws://" + nonsense.Address(), "handshake"},
        {"ws://" + silent.Address(), "no answer in time"},
        {"ws://" + breaking.Address() + "/large", "nd of file"},
        {Ws("/large"), "limit"},
    };
    for (const Case& c : cases) {
        trace.clear();
        // The message has 2000 bytes: a limit of 2000 lets it pass, and 1999 is one too few.
        WebSocketLimits limits{.message = c.error == "limit" ? 1999u : 2000u};
        Keep(WebSocket::Connect(c.url, limits), "mine ");
        // Moves the loop's clock on by 11 s in two steps, so the handshake's time limit passes
        // without a real wait.
        if (c.error == "no answer in time") loop.Step(RealSeconds(1)), loop.Step(RealSeconds(10));
        std::string line = WaitForEvent("mine failed: ");
        EXPECT_TRUE(line.contains(c.error)) << c.url << " " << line;
    }
}

// A port of 127.0.0.1 that ignores all connections, because its queue is full.
struct DeadPort {
    std::vector<int> sockets;

    explicit DeadPort(uint16_t port) {
        sockaddr_in address{.sin_family = AF_INET, .sin_port = htons(port), .sin_addr = {htonl(INADDR_LOOPBACK)}};
        // bind and connect take the same arguments, so either can be used on a new socket. Nothing
        // ever accepts here, and the sockets don't block, so a connect that can't complete returns
        // at once.
        auto open = [&](auto use) {
            sockets.push_back(socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK, 0));
            return use(sockets.back(), reinterpret_cast<sockaddr*>(&address), sizeof address);
        };
        if (open(bind) != 0 || listen(sockets[0], 0) != 0) throw std::runtime_error("can't listen");
        // These fill the queue of the listening socket. Linux then drops further attempts without
        // a word, so a client gets neither a connection nor a refusal.
        for (int i = 0; i < 3; ++i) open(connect);
    }
    ~DeadPort() {
        for (int socket : sockets) close(socket);
    }
};

// The name localhost can stand for an IPv6 and an IPv4 address. The server answers on the first
// and the second stays silent, and the connection has to open through the one that answers.
TEST_F(WebSocketTest, AddressThatDoesNotAnswerDoesNotDelayTheOthers) {
    // On both addresses. The system never picks such a port for a connection, which could block one of them.
    const uint16_t port = static_cast<uint16_t>(20000 + getpid() % 10000);
    Own<WebServer> other;
    try {
        other = Make<WebServer>(port, "::1");
    } catch (const std::system_error&) {
        GTEST_SKIP() << "this machine has no IPv6";
    }
    DeadPort dead(port);
    other->OnSocket("/", [this](Own<WebSocket> guest, HttpRequest) { Keep(std::move(guest), "guest "); });
    Keep(WebSocket::Connect(fmt::format("ws://localhost:{}/", port)), "mine ");
    EXPECT_TRUE(Received("mine opened"));

    other.Reset();
    // There are four sockets, one that listens and three that connect, so this is port 4. With no
    // listener there, the attempt must end with a failure.
    Keep(WebSocket::Connect(fmt::format("ws://localhost:{}/", dead.sockets.size())), "refused ");
    EXPECT_TRUE(Received("refused failed: "));
}

TEST_F(WebSocketTest, LookUpMayOutlastAnAttempt) {  // As with a name server that is down.
    std::string url = fmt::format("ws://slow.test:{}/echo", server->Port());
    for (size_t answered : {0, 3}) {  // That of the first attempt, and then that of the second.
        Keep(WebSocket::Connect(url, {.handshake = RealMs(50)}), "first ");
        EXPECT_TRUE(Received("first failed: no answer in time"));
        // Read after the first attempt has failed, so the wait below is for the second attempt's
        // own look-up.
        size_t before = slowLookUps;
        Keep(WebSocket::Connect(url), "second ");
        EXPECT_TRUE(StepUntil([&] { return slowLookUps > before; }));
        // The first round makes look-ups 0 and 1, the second 2 and 3. Releasing 0 shows that a
        // late answer to the failed attempt's look-up serves the next attempt. Releasing 3 shows
        // that the next attempt can also succeed by its own look-up while the older one still
        // hangs.
        slowAnswers[answered].release();
        EXPECT_TRUE(Received("second opened"));
        trace.clear();
    }
}

TEST_F(WebSocketTest, GivesUpOnAPeerThatDoesNotRead) {
    Peer front(Front{.port = server->Port()});
    WebSocket* socket = Keep(WebSocket::Connect(Ws("/echo"), {.queue = 10'000}), "mine ");
    // The loop isn't stepped in between, so nothing leaves the queue, and 100 messages of 100
    // bytes bring it to its limit of 10,000.
    for (int i = 0; i < 100; ++i) socket->Send(std::string(100, 'x'));
    EXPECT_TRUE(Received("mine failed: the peer reads"));
}

// The name in the certificate that the proxy presents, the name in the one that the client trusts,
// and whether a connection should come about.
struct CertificateCase {
    const char *shown, *trusted;
    bool accepted;
};
struct CertificateTest : WebSocketTest, testing::WithParamInterface<CertificateCase> {};

TEST_P(CertificateTest, TrustsOnlyKnownCertificatesOfTheRightHost) {
    auto [shown, trusted, accepted] = GetParam();
    Certificate certificate(shown), another(trusted);
    // Compares the pointers, which works because the table uses the same two constants throughout.
    // If they are equal, the client trusts the very certificate it is shown, and otherwise one
    // with another key. OpenSSL takes the file from this variable, so it is set before connecting.
    setenv("SSL_CERT_FILE", (shown == trusted ? certificate : another).file.c_str(), 1);
    Peer front(Front{.port = server->Port(), .tls = certificate.tls});
    Keep(WebSocket::Connect("wss://" + front.Address() + "/echo"), "mine ");
    EXPECT_TRUE(Received(accepted ? "mine opened" : "mine failed: certificate verify failed"))
        << testing::PrintToString(trace);
    // The proxy serves one connection at a time. The WebSocket must be gone before the HTTPS
    // request below can get its turn.
    serverEnds.clear();

    server->On("/", [](HttpRequest) -> Task<HttpReply> { co_return HttpReply{.body = "hello"}; });
    HttpReply reply = Wait(Http::Get("https://" + front.Address()));
    EXPECT_EQ(reply.Ok(), accepted) << reply.error;
    EXPECT_EQ(reply.body, accepted ? "hello" : "");
    // The variable belongs to the whole process and would change what later tests trust.
    unsetenv("SSL_CERT_FILE");
}

constexpr const char *Right = "IP:127.0.0.1", *Other = "DNS:other.example";
// In turn: the right host with an unknown certificate, a known certificate for another host, and a
// known one for the right host. Only the last may connect.
constexpr CertificateCase Certificates[] = {{Right, Other, false}, {Other, Other, false}, {Right, Right, true}};
INSTANTIATE_TEST_SUITE_P(, CertificateTest, testing::ValuesIn(Certificates));

TEST_F(WebSocketTest, FaultsCutAfterEachMessageAndKeepTheOrder) {
    for (int cut = 0; cut < 6; ++cut) {
        int step = 0;
        // Counts the steps of the connection and cuts the one whose number is being tested.
        Service<Faults>().plan = [&](ConnectionStep, std::string_view) { return Fault{.cut = step++ == cut}; };
        trace.clear();
        WebSocket* socket = Keep(WebSocket::Connect(Ws("/echo")), "mine ");
        int came = 0;
        socket->received.Add([&](std::string_view) {
            if (++came < 3) socket->Send("again");
        });
        socket->opened.Add([&] { socket->Send("first"); });
        EXPECT_TRUE(Received("mine failed"));
        // Step 0 connects, then sends and receives alternate: 1 sends, 2 receives, 3 sends, 4
        // receives, 5 sends. A cut at 4 loses the second answer, so one has come: (4 - 1) / 2 = 1.
        // A cut at 5 comes after two.
        EXPECT_EQ(came, std::max(0, (cut - 1) / 2)) << cut;
    }
    Service<Faults>().plan = SeededFaults(3, {.delayed = 0.5, .longestDelay = RealMs(50)});
    WebSocket* socket = Keep(WebSocket::Connect(Ws("/echo")), "");
    std::string came;
    socket->received.Add([&](std::string_view bytes) { came += bytes; });
    for (char c = 'a'; c <= 'z'; ++c) socket->Send(std::string(1, c));
    EXPECT_TRUE(StepUntil([&] { return came.size() == 26; }));
    EXPECT_EQ(came, "abcdefghijklmnopqrstuvwxyz");
    // The frames last 1 ms, so without delays the letters would be back long before this. The time
    // shows that delays took place, and the comparison above that they didn't change the order.
    EXPECT_GT(loop.RealTime().value, 0.2);
}

TEST(WebSocketAloneTest, ConnectsAgainAfterTheLastConnectionClosed) {
    MainLoop loop;
    int failed = 0;
    // Each round's socket is destroyed before the next one connects, and without a server in this
    // loop there is no other connection. The web layer has to start anew each time, and report the
    // refusal within ten frames.
    for (int i = 0; i < 3; ++i) {
        auto socket = WebSocket::Connect("ws://127.0.0.1:1");
        socket->failed.Add([&](const std::string&) { ++failed; });
        for (int frame = 0; frame < 10; ++frame) loop.Step(RealMs(1));
    }
    EXPECT_EQ(failed, 3);
}

TEST(WebSocketAloneTest, TheLoopMayEndWithOpenConnections) {
    struct Holder {
        Own<WebSocket> socket, guest;
    };
    MainLoop loop;
    Service<Holder>();  // created before the sockets, so destroyed after them
    // Declared after the loop and so destroyed before it, while both ends of the WebSocket are
    // still held by the loop's service.
    auto server = Make<WebServer>();
    server->OnSocket("/", [](Own<WebSocket> guest, HttpRequest) { Service<Holder>().guest = std::move(guest); });
    Service<Holder>().socket = WebSocket::Connect("ws://127.0.0.1:" + std::to_string(server->Port()));
    // Left to itself, so that the loop may also end with a plain request under way.
    Http::Get("http://127.0.0.1:" + std::to_string(server->Port())).Detach();
    for (int i = 0; i < 10 && !(Service<Holder>().guest && Service<Holder>().guest->IsOpen()); ++i)
        loop.Step(RealMs(1));
    EXPECT_TRUE(Service<Holder>().guest->IsOpen());
}

}  // namespace
