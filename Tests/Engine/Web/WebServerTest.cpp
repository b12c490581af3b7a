/*
 * Checks that the web server answers each client properly whatever the others do: slow or failing
 * handlers, malformed requests, too many connections, and its own destruction while a handler
 * waits. Exchange sends raw bytes for requests that the HTTP client wouldn't produce, and the
 * client is used for the ordinary ones. Server and test share one thread, so a blocking call on a
 * socket could wait forever for a server that only runs when the loop is stepped.
 */
#include <sys/socket.h>
#include <unistd.h>

#include "Engine/Log.h"
#include "Engine/Web/Peers.h"
#include "Engine/Web/WebServer.h"

namespace {

struct WebServerTest : WebTest {
    WebServerTest() {
        server->On("/hello", [](HttpRequest) -> Task<HttpReply> { co_return HttpReply{.body = "hello"}; });
    }
    // Sends the text and returns all that the server sends until it closes the connection.
    std::string Exchange(const std::string& text, RealSeconds frame = RealMs(1)) {
        int socket = ConnectTo(server->Port());
        // Sends without blocking and steps the loop after each try, so the server can empty the
        // socket's buffer when the text is larger than that.
        for (size_t sent = 0; sent < text.size(); loop.Step(RealMs(1))) {
            ssize_t size = send(socket, text.data() + sent, text.size() - sent, MSG_NOSIGNAL | MSG_DONTWAIT);
            // The server may answer and close before it has read everything, as with headers that
            // are too large. What it answered is still read below.
            if (size < 0 && errno != EAGAIN) break;
            sent += static_cast<size_t>(std::max<ssize_t>(size, 0));
        }
        std::string answer;
        EXPECT_TRUE(StepUntil(
            [&] {
                char bytes[4096];
                ssize_t size = recv(socket, bytes, sizeof bytes, MSG_DONTWAIT);
                if (size > 0) answer.append(bytes, static_cast<size_t>(size));
                // Zero means that the server has closed the connection, and EAGAIN only that
                // nothing has come yet.
                return size == 0 || (size < 0 && errno != EAGAIN);
            },
            frame))
            << text.substr(0, 80);
        close(socket);
        return answer;
    }
};

TEST_F(WebServerTest, AHandlerMayAnswerLaterOrFail) {
    server->On("/slow", [](HttpRequest request) -> Task<HttpReply> {
        co_await Delay(RealMs(500));
        co_return HttpReply{.body = request.path};
    });
    // This path also lies below "/slow"; the longer of the two decides, or the request would get
    // the slow answer.
    server->On("/slow/fails", [](HttpRequest) -> Task<HttpReply> {
        throw std::runtime_error("on purpose");
        // Never reached, but the co_return makes the lambda a coroutine, so the exception ends up
        // in its task and not in the code that calls the handler.
        co_return HttpReply{};
    });
    std::vector<std::string> order;
    auto ask = [&](std::string path) -> Task<> {
        HttpReply reply = co_await Http::Get(Http(path));
        order.push_back(reply.Ok() ? reply.body : reply.error);
    };
    for (const char* path : {"/slow/1", "/hello", "/slow/fails"}) ask(path).Detach();
    EXPECT_TRUE(StepUntil([&] { return order.size() == 3; }, RealMs(10)));
    // The slow request was started first and ends last: its 500 ms take about 50 steps of 10 ms,
    // and the others don't wait for it.
    EXPECT_EQ(order.back(), "/slow/1");
    EXPECT_NE(std::ranges::find(order, "HTTP status 500"), order.end());
}

TEST_F(WebServerTest, ABadClientLosesOnlyItsOwnConnection) {
    struct Case {
        std::string text, answer;
        RealSeconds frame = RealMs(1);
    };
    // Lacks the empty line that ends the headers, so a case can add a header of its own.
    const std::string upgrade =
        "GET /socket HTTP/1.1\r\nHost: a\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n"
        "Sec-WebSocket-Version: 13\r\nSec-WebSocket-Key: dGhlIHNhbXBsZSBub25jZQ==\r\n";
    // The handler is given ownership, so the sockets have to be kept here to stay open.
    std::vector<Own<WebSocket>> sockets;
    std::string failure;
    server->OnSocket("/socket", [&](Own<WebSocket> socket, HttpRequest) {
        socket->failed.Add([&](const std::string& why) { failure = why; });
        sockets.push_back(std::move(socket));
    });
    // Too much input is refused early: the header never ends, and the body of 99,999,999,999 bytes
    // is only announced. The request with 4 of 10 bytes waits until the server's patience ends,
    // which frames of 200 ms bring about sooner. Paths with dots are refused rather than resolved,
    // also when the dots are escaped.
    Case cases[] = {
        {"good morning\r\n\r\n", "HTTP/1.1 400"},
        {std::string("\0\xff\x16\x03", 4) + std::string(100, '\n'), "HTTP/1.1 400"},
        {"GET / HTTP/1.1\r\nA: " + std::string(20'000, 'x'), "HTTP/1.1 431"},
        {"POST /hello HTTP/1.1\r\nContent-Length: 99999999999\r\n\r\n", "HTTP/1.1 413"},
        {"POST /hello HTTP/1.1\r\nContent-Length: 10\r\n\r\nhalf", "", RealMs(200)},
        {"GET /hello HTTP/1.1\r\nOrigin: http://web.page\r\n\r\n", "HTTP/1.1 403"},
        {"GET /nowhere HTTP/1.1\r\n\r\n", "HTTP/1.1 404"},
        {"DELETE /hello HTTP/1.1\r\n\r\n", "HTTP/1.1 405"},
        {"GET /hello/../open HTTP/1.1\r\n\r\n", "HTTP/1.1 400"},
        {"GET /hello/%2e%2e/open HTTP/1.1\r\n\r\n", "HTTP/1.1 400"},
        {"GET //hello HTTP/1.1\r\n\r\n", "HTTP/1.1 400"},
        {upgrade + "Origin: http://web.page\r\n\r\n", "HTTP/1.1 403"},
    };
    for (const Case& c : cases) {
        EXPECT_TRUE(Exchange(c.text, c.frame).starts_with(c.answer)) << c.text.substr(0, 80);
        EXPECT_EQ(Wait(Http::Get(Http("/hello"))).body, "hello");
    }

    int socket = ConnectTo(server->Port());
    send(socket, (upgrade + "\r\n").data(), upgrade.size() + 2, 0);
    EXPECT_TRUE(StepUntil([&] { return !sockets.empty() && sockets[0]->IsOpen(); }));
    // No valid frame starts with 0xff: it sets all three reserved bits and an undefined opcode.
    send(socket, "\xff\xff\xff\xff\xff\xff\xff\xff\xff\xff\xff\xff\xff\xff\xff\xff", 16, 0);
    EXPECT_TRUE(StepUntil([&] { return !failure.empty(); }, RealMs(100)));
    close(socket);
    EXPECT_EQ(Wait(Http::Get(Http("/hello"))).body, "hello");
}

TEST_F(WebServerTest, LimitsTheNumberOfConnections) {
    server = Make<WebServer>(0, "127.0.0.1", WebServerLimits{.connections = 2});
    server->On("/", [](HttpRequest) -> Task<HttpReply> { co_return HttpReply{.body = "hello"}; });
    // Two connections that send nothing take both places. The steps below let the server accept
    // them before the request comes.
    int first = ConnectTo(server->Port()), second = ConnectTo(server->Port());
    for (int i = 0; i < 5; ++i) loop.Step(RealMs(1));
    EXPECT_FALSE(Wait(Http::Get(Http("/"))).Ok());
    close(first);
    // The place is free only when the server has noticed the closing, so the request is repeated
    // until it succeeds.
    EXPECT_TRUE(StepUntil([&] { return Wait(Http::Get(Http("/"))).Ok(); }));
    close(second);
}

TEST_F(WebServerTest, MayBeDestroyedWhileAHandlerRuns) {
    bool went = false;
    // The waiting coroutine reaches the captures through the handler, which goes with the server.
    // It must therefore not be resumed after the server's end.
    server->On("/slow", [&went, kept = std::string(100, 'x')](HttpRequest) -> Task<HttpReply> {
        co_await Delay(RealMs(10));
        went = true;
        co_return HttpReply{.body = kept};
    });
    auto request = Http::Get(Http("/slow"));
    // Five steps of 1 ms bring the request to the handler but don't complete its delay of 10 ms.
    for (int i = 0; i < 5; ++i) loop.Step(RealMs(1));
    server.Reset();
    EXPECT_FALSE(Wait(request).Ok());
    EXPECT_FALSE(went);
    // The address doesn't belong to this machine, so the server can't listen there and its
    // constructor throws.
    EXPECT_THROW(Make<WebServer>(0, "192.0.2.1"), std::exception);
}

}  // namespace
