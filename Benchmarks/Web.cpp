#include <boost/asio/io_context.hpp>
#include <boost/asio/ip/tcp.hpp>
#include <boost/beast/core/flat_buffer.hpp>
#include <boost/beast/websocket.hpp>

#include "Benchmark.h"
#include "Engine/MainLoop.h"
#include "Engine/Web/WebServer.h"

namespace {

namespace asio = boost::asio;
namespace websocket = boost::beast::websocket;
using asio::ip::tcp;
using boost::system::error_code;

constexpr int Messages = 10'000;
const std::string Text(40, 'x');

struct Ours {
    Own<WebServer> server = Make<WebServer>();
    Own<WebSocket> guest, socket;
    int came = 0, wanted = 0;

    Ours() {
        server->OnSocket("/", [this](Own<WebSocket> made, HttpRequest) {
            guest = std::move(made);
            guest->received.Add([this](std::string_view bytes) { guest->Send(std::string(bytes)); });
        });
        socket = WebSocket::Connect("ws://127.0.0.1:" + std::to_string(server->Port()));
        socket->received.Add([this](std::string_view) {
            if (++came < wanted) socket->Send(Text);
        });
        while (!socket->IsOpen()) Loop().Step(RealMs(25));
    }
    void Run(int atOnce) {
        came = 0;
        wanted = Messages - atOnce + 1;
        for (int i = 0; i < atOnce; ++i) socket->Send(Text);
        while (came < Messages) Loop().Step(RealMs(25));
    }
};

// The same with Beast alone: one thread, one context, each end with one message under way.
struct Theirs {
    using Stream = websocket::stream<tcp::socket, false>;
    asio::io_context context{1};
    Stream server{context}, client{context};
    boost::beast::flat_buffer atServer, atClient;
    int sent = 0, came = 0;

    Theirs() {
        tcp::acceptor acceptor(context, {asio::ip::address_v4::loopback(), 0});
        client.next_layer().connect(acceptor.local_endpoint());
        acceptor.accept(server.next_layer());
        for (Stream* end : {&server, &client}) {
            end->next_layer().set_option(tcp::no_delay(true));
            end->binary(true);
        }
        server.async_accept([this](error_code) { Echo(); });
        client.async_handshake("localhost", "/", [this](error_code) { context.stop(); });
        context.run();
    }
    void Echo() {
        server.async_read(atServer, [this](error_code error, size_t) {
            if (error) return;
            server.async_write(atServer.cdata(), [this](error_code, size_t) {
                atServer.clear();
                Echo();
            });
        });
    }
    void Send() {
        ++sent;
        client.async_write(asio::buffer(Text), [this](error_code, size_t) { if (atOnce && sent < Messages) Send(); });
    }
    void Receive() {
        client.async_read(atClient, [this](error_code, size_t) {
            atClient.clear();
            if (++came == Messages) return context.stop();
            if (!atOnce) Send();
            Receive();
        });
    }
    bool atOnce = false;
    void Run(bool all) {
        sent = came = 0;
        atOnce = all;
        context.restart();
        Send();
        Receive();
        context.run();
    }
};

Contest Race(bool atOnce) {
    auto ours = std::make_shared<Ours>();
    auto theirs = std::make_shared<Theirs>();
    return {[=] { ours->Run(atOnce ? Messages : 1); }, [=] { theirs->Run(atOnce); }};
}

}  // namespace

BENCHMARK_RATIO("10,000 WebSocket messages echoed one by one", 1.5) { return Race(false); }
BENCHMARK_RATIO("10,000 WebSocket messages echoed all at once", 1.5) { return Race(true); }
