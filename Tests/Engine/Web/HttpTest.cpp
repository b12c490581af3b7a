/*
 * Runs the HTTP client against the real server for ordinary exchanges, and against raw loopback
 * sockets for answers that such a server wouldn't give. Client and server share the test's loop,
 * so neither moves on unless Wait or StepUntil steps it; only the raw peers have a thread of their
 * own. A failed request still yields a reply, whose error says what went wrong. The last test
 * injects faults into single steps of a connection.
 */
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>

#include "Engine/Encoding.h"
#include "Engine/Web/Faults.h"
#include "Engine/Web/Http.h"
#include "Engine/Web/Peers.h"

namespace {

using HttpTest = WebTest;

TEST_F(HttpTest, SendsRequestsAndReadsResponses) {
    // A handler for "/" also gets the paths below it, so this one serves both /login/user and
    // /next.
    server->On("/", [](HttpRequest request) -> Task<HttpReply> {
        std::string saw =
            request.method + " " + request.path + " " + std::string(Http::Find(request.headers, "x-token"));
        co_return HttpReply{
            .status = 201, .headers = {{"X-Saw", saw}}, .body = request.Query("p") + "|" + request.body};
    });
    // The value holds characters with a meaning in a URL, such as & and =, and must come back
    // whole. The body has a zero byte, so its length is given explicitly.
    std::string value = R"({"name":"塔 & co"}=1)";
    // Header names are compared without regard to case, so the second token replaces the first.
    HttpReply reply = Wait(Http::Post(Http("/login/user?_seq=5&p=" + EscapeUrl(value)), std::string("a\0b", 3),
                                      {.headers = {{"X-Token", "old"}, {"Other", ""}, {"x-token", "new"}}}));
    EXPECT_EQ(reply.error, "");
    EXPECT_EQ(reply.status, 201);
    EXPECT_EQ(Http::Find(reply.headers, "x-saw"), "POST /login/user new");
    EXPECT_EQ(reply.body, value + "|" + std::string("a\0b", 3));

    uint64_t before = loop.Frame();
    reply = Wait(Http::Get(Http("/next")));
    // Without a token the handler's text ends with a space, which HTTP doesn't count as part of a
    // header's value.
    EXPECT_EQ(Http::Find(reply.headers, "x-saw"), "GET /next");
    EXPECT_LE(loop.Frame() - before, 2u) << "an open connection answers at once";
}

TEST_F(HttpTest, FollowsRedirectsOnThisMachine) {
    server->On("/old", [](HttpRequest) -> Task<HttpReply> {
        co_return HttpReply{.status = 302, .headers = {{"Location", "/new"}}, .body = "moved"};
    });
    server->On("/new", [](HttpRequest) -> Task<HttpReply> { co_return HttpReply{.body = "here"}; });
    EXPECT_EQ(Wait(Http::Get(Http("/old"))).body, "here");
}

TEST_F(HttpTest, EndsEveryBadAnswerWithAClearError) {
    struct Case {
        const char* name;
        std::function<void(int)> peer;
        std::string error;
        // The loop time that passes with each step. At 100 ms the timeout of 5 s is over after
        // about 50 steps instead of 5000.
        RealSeconds frame = RealMs(1);
    };
    // With the limit of 100,000 bytes set below, the long text is too large by itself, while the
    // half fits once but not twice, as two headers.
    std::string endless(200'000, 'x'), half = endless.substr(0, 90'000);
    // The expected errors are parts of the messages. For example, 4 bytes of a promised 100 leave
    // 96 missing.
    Case cases[] = {
        {"hangs up", [](int) {}, ""},
        {"nonsense", Responds("good morning\r\n\r\n"), "HTTP/0.9"},
        {"breaks off", Responds("HTTP/1.1 200 OK\r\nContent-Length: 100\r\n\r\nhalf"), "96 bytes"},
        {"too large", Responds("HTTP/1.1 200 OK\r\n\r\n" + endless), "too large"},
        {"too many headers", Responds("HTTP/1.1 200 OK\r\nA: " + half + "\r\nB: " + half + "\r\n\r\n"), "too large"},
        {"never answers", SilentUntilLeft, "no answer in time", RealMs(100)},
        {"refuses", Responds("HTTP/1.1 503 Busy\r\nContent-Length: 4\r\n\r\nwait"), "HTTP status 503"},
        {"leads astray", Responds("HTTP/1.1 302 Found\r\nLocation: http://192.0.2.1/\r\n\r\n"), "without encryption"},
        {"leads to a file", Responds("HTTP/1.1 302 Found\r\nLocation: file:///etc/passwd\r\n\r\n"), "\"file\""},
        {"leads in circles",
         Responds("HTTP/1.1 302 Found\r\nLocation: /\r\nContent-Length: 0\r\nConnection: close\r\n\r\n"), "redirects"},
    };
    for (const Case& c : cases) {
        Peer peer(c.peer);
        HttpReply reply =
            Wait(Http::Get("http://" + peer.Address(), {.timeout = RealSeconds(5), .limit = 100'000}), c.frame);
        EXPECT_FALSE(reply.Ok()) << c.name;
        EXPECT_NE(reply.error.find(c.error), std::string::npos) << c.name << ": " << reply.error;
        // An error status keeps the body that came with it, but a body that broke off or grew too
        // large is not handed out.
        EXPECT_EQ(reply.body, reply.status == 503 ? "wait" : "") << c.name;
    }
    EXPECT_FALSE(Wait(Http::Get("http://127.0.0.1:1/")).Ok());
    EXPECT_FALSE(Wait(Http::Get("")).Ok());
    // Without encryption only this machine may be reached, whether by the first URL or by a
    // redirect.
    EXPECT_NE(Wait(Http::Get("http://192.0.2.1/")).error.find("without encryption"), std::string::npos);
    // A line break in a value would smuggle in a second header, so the request must fail.
    EXPECT_FALSE(Wait(Http::Get(Http("/"), {.headers = {{"A", "b\r\nC: d"}}})).Ok());
}

TEST_F(HttpTest, CancellingEndsTheTransfer) {
    // Atomic, because the peer's thread counts while the test's thread reads.
    std::atomic<int> here = 0, left = 0;
    Peer peer([&](int socket) {
        ++here;
        SilentUntilLeft(socket);
        // Reached only when the client's socket has closed, which proves that cancelling ends the
        // connection and not just the task.
        ++left;
    });
    Task<HttpReply> request = Http::Get("http://" + peer.Address());
    EXPECT_TRUE(StepUntil([&] { return here == 1; }));
    request.Cancel();
    EXPECT_TRUE(StepUntil([&] { return left == 1; }));
    EXPECT_TRUE(request.Finished());
    EXPECT_FALSE(request.Succeeded());
}

TEST_F(HttpTest, FaultsRefuseCutAndDelay) {
    int served = 0;
    server->On("/", [&](HttpRequest) -> Task<HttpReply> {
        ++served;
        co_return HttpReply{};
    });
    Fault connect, receive;
    // The plan reads both faults by reference at each step, so the assignments below take effect
    // with the next request.
    Service<Faults>().plan = [&](ConnectionStep step, std::string_view) {
        return step == ConnectionStep::Connect ? connect : receive;
    };
    connect.cut = true;
    EXPECT_FALSE(Wait(Http::Get(Http("/"))).Ok());
    EXPECT_EQ(served, 0);
    connect = {}, receive.cut = true;
    EXPECT_FALSE(Wait(Http::Get(Http("/"))).Ok());
    EXPECT_EQ(served, 1) << "done, but the answer is lost";
    // The delay passes in loop time: 2 s are 80 steps of 25 ms.
    receive = {.delay = RealSeconds(2)};
    RealSeconds before = loop.RealTime();
    EXPECT_TRUE(Wait(Http::Get(Http("/")), RealMs(25)).Ok());
    EXPECT_GE((loop.RealTime() - before).value, 2);
    EXPECT_FALSE(Wait(Http::Get(Http("/"), {.timeout = RealSeconds(1)}), RealMs(25)).Ok())
        << "a delay beyond the timeout fails";
}

}  // namespace
