// The baseline of the network benchmarks: a WebSocket echo in plain Beast, on one thread and one context, with one
// write in flight at each end.
#pragma once

#include <boost/asio/io_context.hpp>
#include <boost/asio/ip/tcp.hpp>
#include <boost/beast/core/flat_buffer.hpp>
#include <boost/beast/websocket.hpp>

class BeastEcho {
    using tcp = boost::asio::ip::tcp;
    using Stream = boost::beast::websocket::stream<tcp::socket, false>;
    using error_code = boost::system::error_code;

  public:
    static constexpr int Messages = 10'000;

    // Sets up both ends on the calling thread. Port 0 lets the system choose a free port, and the
    // blocking connect returns before accept because the listening socket queues the connection.
    explicit BeastEcho(std::string text) : text(std::move(text)) {
        tcp::acceptor acceptor(context, {boost::asio::ip::address_v4::loopback(), 0});
        client.next_layer().connect(acceptor.local_endpoint());
        acceptor.accept(server.next_layer());
        for (Stream* end : {&server, &client}) {
            end->next_layer().set_option(tcp::no_delay(true));
            end->binary(true);
        }
        server.async_accept([this](error_code) { Echo(); });
        // The echo leaves a read pending, so the context wouldn't run out of work by itself; the
        // end of the handshake stops it.
        client.async_handshake("localhost", "/", [this](error_code) { context.stop(); });
        context.run();
    }

    void Run(bool all) {
        sent = received = 0;
        atOnce = all;
        // A stopped context returns from run() at once until it is restarted. Handlers and reads
        // left from the last run carry on.
        context.restart();
        Send();
        Receive();
        context.run();
    }

  private:
    void Echo() {
        server.async_read(atServer, [this](error_code error, size_t) {
            if (error) return;
            server.async_write(atServer.cdata(), [this](error_code, size_t) {
                // The write reads from this buffer, so it is cleared, and the next read started,
                // only once the write is done.
                atServer.clear();
                Echo();
            });
        });
    }
    void Send() {
        ++sent;
        client.async_write(boost::asio::buffer(text), [this](error_code, size_t) {
            // Beast allows one async_write at a time on a stream, so even with atOnce each write
            // starts the next from its handler.
            if (atOnce && sent < Messages) Send();
        });
    }
    void Receive() {
        client.async_read(atClient, [this](error_code, size_t) {
            atClient.clear();
            // Returns before Receive(), so no read is left pending that would overlap with the
            // first one of the next Run().
            if (++received == Messages) return context.stop();
            if (!atOnce) Send();
            Receive();
        });
    }

    std::string text;
    boost::asio::io_context context{1};
    Stream server{context}, client{context};
    boost::beast::flat_buffer atServer, atClient;
    int sent = 0, received = 0;
    bool atOnce = false;
};
