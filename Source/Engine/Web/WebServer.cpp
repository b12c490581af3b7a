/*
 * Accepts connections and serves their requests through handlers chosen by path prefix. The
 * Listener creates a Session for each connection it admits; the Session reads a request, asks the
 * server for a route, and either hands its socket to a WebSocket handler or starts Answer(), which
 * ends in Session::Write(). A connection that is kept then reads its next request from Tick().
 * Pending operations hold a shared pointer to their session, which keeps it alive. A session may
 * outlive the server, so it tests `server` before using it.
 */
#include "Engine/Web/WebServer.h"

#include <boost/beast/core/flat_buffer.hpp>
#include <boost/beast/http/parser.hpp>
#include <boost/beast/http/read.hpp>
#include <boost/beast/http/write.hpp>
#include <boost/beast/websocket/rfc6455.hpp>
#include <cmath>
#include <optional>

#include "Engine/Encoding.h"
#include "Engine/Log.h"
#include "Engine/Web/Sockets.h"

using namespace web;

// A proxy's rules apply to the path that remains after "%2e" is decoded and "/../" resolved, but it forwards the path
// as it was sent. Only where both are the same do its rules hold for our routes.
static bool IsPlain(std::string_view path) {
    // Refuses "/a/../b" and "/a/%2e%2e/b", but a dot within a name passes, as in "/image.png".
    return !path.contains('%') && !path.contains("//") && !path.contains("/.");
}

// One client's connection; its requests are served in sequence.
class WebServer::Session final : public Connection {
  public:
    // Copying `slots` counts this connection until the copy is gone.
    Session(Ref<WebServer> server, tcp::socket from) : server(server), slot(server->slots), socket(std::move(from)) {
        error_code ignored;
        socket.set_option(tcp::no_delay(true), ignored);
    }

    void Read() {
        // A parser handles one message only. The buffer is kept, as it may already hold the start
        // of the next request.
        parser.emplace();
        parser->header_limit(static_cast<uint32_t>(server->limits.header));
        parser->body_limit(server->limits.body);
        // Covers the whole request, however slowly it trickles in, and also the idle time of a
        // kept connection before its next request.
        deadline = Loop().RealTime() + server->limits.time;
        http::async_read(socket, buffer, *parser, [self = Self()](error_code error, size_t) { self->HasRead(error); });
    }

    void Write(HttpReply reply) {
        if (!server) return Drop();
        // The response is a member because it must outlive the asynchronous write. Resetting it
        // keeps headers of the previous reply out of this one.
        response = {};
        response.result(static_cast<unsigned>(reply.status));
        for (const auto& [name, value] : reply.headers) response.set(name, value);
        response.body() = std::move(reply.body);
        response.keep_alive(keepAlive);
        // Derives Content-Length from the body, so it must follow the body's assignment.
        response.prepare_payload();
        deadline = Loop().RealTime() + server->limits.time;
        http::async_write(socket, response, [self = Self()](error_code error, size_t) {
            if (error || !self->keepAlive || !self->server)
                self->Drop();
            else
                self->next = self;
        });
    }

    void Tick(RealSeconds now) override {
        if (now >= deadline || !server) return Drop();
        // Takes the session out of `next`, which ends the cycle of the session owning itself, but
        // holds it until Read() has passed a reference to its handler.
        if (auto self = std::exchange(next, nullptr)) Read();
    }
    // Closing cancels pending operations, whose handlers then run with an error and release the
    // session. Resetting `next` releases the session's reference to itself.
    void Drop() override {
        error_code ignored;
        socket.close(ignored);
        next.reset();
    }

  private:
    std::shared_ptr<Session> Self() { return std::static_pointer_cast<Session>(shared_from_this()); }

    // Ends the connection after the reply, because the rest of a refused request may be unread and
    // would be taken for the next one.
    void Refuse(int status) {
        keepAlive = false;
        Write({.status = status});
    }

    void HasRead(error_code error) {
        if (!server) return Drop();
        if (error == http::error::body_limit) return Refuse(413);
        if (error == http::error::header_limit) return Refuse(431);
        if (error == http::error::end_of_stream) return Drop();
        // The parser's errors share one category, so the limits and the end of the stream must be
        // tested before this line. What remains of the category is a malformed request; errors
        // from other categories are failures of the connection.
        if (error.category() == http::make_error_code(http::error::bad_version).category()) return Refuse(400);
        if (error) return Drop();

        auto message = parser->release();
        keepAlive = message.keep_alive();
        std::string_view target(message.target().data(), message.target().size());
        // "/login/?a=1" gives the path "/login/" and the query "a=1". Without a question mark,
        // both minimums yield the size, and the query is empty.
        size_t mark = std::min(target.find('?'), target.size());
        HttpRequest request{
            .method = std::string(message.method_string()),
            .path = std::string(target.substr(0, mark)),
            .query = std::string(target.substr(std::min(mark + 1, target.size()))),
            .headers = {},
            .body = {},
        };
        for (const auto& field : message) request.headers.emplace_back(field.name_string(), field.value());

        if (message.count(http::field::origin)) return Refuse(403);  // sent by a web page
        if (!IsPlain(request.path)) return Refuse(400);
        bool wantsSocket = beast::websocket::is_upgrade(message);
        auto route = server->Find(request.path, wantsSocket);
        if (!route) return Refuse(404);
        if (wantsSocket) {
            deadline = RealSeconds(INFINITY);
            // The WebSocket takes over the socket and a copy of the slot, so it still counts as a
            // connection after this session is gone.
            auto guest = Accept(std::move(socket), message, server->limits.socket, slot);
            return Log::Guard("a WebSocket's handler", [&] { route->accept(std::move(guest), std::move(request)); });
        }
        if (message.method() != http::verb::get && message.method() != http::verb::post) return Refuse(405);
        request.body = std::move(message.body());
        // A handler may take as long as it needs; Write() sets a new deadline for the response.
        deadline = RealSeconds(INFINITY);
        server->Answer(Self(), route, std::move(request)).Detach();
    }

    Ref<WebServer> server;
    std::shared_ptr<void> slot;
    tcp::socket socket;
    beast::flat_buffer buffer;
    std::optional<http::request_parser<http::string_body>> parser;
    http::response<http::string_body> response;
    bool keepAlive = false;
    std::shared_ptr<Session> next;  // This session, while its next request waits for the next frame.
    RealSeconds deadline;
};

class WebServer::Listener final : public Connection {
  public:
    Listener(Ref<WebServer> server, const std::string& address, uint16_t port)
        : server(server), acceptor(Listen(address, port)) {}

    uint16_t Port() const { return acceptor.local_endpoint().port(); }

    void Tick(RealSeconds) override {  // also retries after a failure, such as too many open files
        acceptedInFrame = 0;
        AcceptNext();
    }
    void Drop() override {
        error_code ignored;
        acceptor.close(ignored);
    }

  private:
    // Only a few in each frame, so that a flood waits here and doesn't take all connections before any is served.
    void AcceptNext() {
        constexpr int MaxAccepts = 16;
        // At most one accept is pending at a time. Each completed one starts the next, until the
        // frame's share is used up.
        if (accepting || acceptedInFrame == MaxAccepts || !acceptor.is_open()) return;
        accepting = true;
        acceptor.async_accept(
            [self = std::static_pointer_cast<Listener>(shared_from_this())](error_code error, tcp::socket socket) {
                self->accepting = false;
                // After an error nothing is started here, so a lasting failure is retried once per
                // frame and not in a tight loop.
                if (error || !self->server) return;
                ++self->acceptedInFrame;
                // The server's own copy counts too, hence "<=": with a limit of 256, the 256th
                // connection finds a count of 256 and is admitted, the 257th finds 257. A socket
                // that isn't admitted closes when it goes out of scope.
                if (self->server->slots.use_count() <= self->server->limits.connections) {
                    std::make_shared<Session>(self->server, std::move(socket))->Read();
                }
                self->AcceptNext();
            });
    }

    static tcp::acceptor Listen(const std::string& address, uint16_t port) try {
        return {Service<Sockets>().context, tcp::endpoint(asio::ip::make_address(address), port)};
    } catch (const boost::system::system_error& error) {
        // Adds the address and port to the message. A malformed address ends up here as well,
        // since make_address() throws the same type.
        throw std::system_error(error.code().value(), std::generic_category(),
                                fmt::format("can't listen on {}:{}", address, port));
    }

    Ref<WebServer> server;
    tcp::acceptor acceptor;
    bool accepting = false;
    int acceptedInFrame = 0;
};

// The first entry of that name wins, and one without "=" has an empty value. Entries are split
// before unescaping, so an escaped "&" or "=" stays part of its name or value.
std::string HttpRequest::Query(std::string_view name) const {
    for (std::string_view rest = query; !rest.empty();) {
        std::string_view entry = rest.substr(0, rest.find('&'));
        rest.remove_prefix(std::min(entry.size() + 1, rest.size()));
        size_t equals = std::min(entry.find('='), entry.size());
        if (UnescapeUrl(entry.substr(0, equals)) == name)
            return UnescapeUrl(entry.substr(std::min(equals + 1, entry.size())));
    }
    return {};
}

// The port is read back from the socket, which turns a wanted 0 into the port that was picked.
// This needs `port` to be declared after `listener`.
WebServer::WebServer(uint16_t wanted, const std::string& address, WebServerLimits limits)
    : limits(limits), listener(std::make_shared<Listener>(this, address, wanted)), port(listener->Port()) {
    // Starts accepting without waiting for the next frame. The Listener's constructor can't do it,
    // because shared_from_this() works only once make_shared() has finished.
    listener->Tick({});
}

void WebServer::OnEnd() { listener->Drop(); }

// A second handler for the same prefix replaces the first, but answers already running keep the
// old route.
void WebServer::On(std::string prefix, std::function<Task<HttpReply>(HttpRequest)> handler) {
    pages[std::move(prefix)] = std::make_shared<Route>(std::move(handler), nullptr);
}
void WebServer::OnSocket(std::string prefix, std::function<void(Own<WebSocket>, HttpRequest)> handler) {
    sockets[std::move(prefix)] = std::make_shared<Route>(nullptr, std::move(handler));
}

// The first match is the longest, because the descending order puts "/login/new" before "/login/".
// Null becomes a 404 in HasRead().
std::shared_ptr<WebServer::Route> WebServer::Find(std::string_view path, bool socket) const {
    for (const auto& [prefix, route] : socket ? sockets : pages) {
        if (path.starts_with(prefix)) return route;
    }
    return nullptr;
}

// Holds the route, so that a handler's captures live as long as it runs.
Task<> WebServer::Answer(std::shared_ptr<Session> session, std::shared_ptr<Route> route, HttpRequest request) {
    // Copied for the log, since the request is moved into the handler.
    std::string path = request.path;
    HttpReply reply;
    try {
        reply = co_await route->answer(std::move(request));
    } catch (const std::exception& error) {
        Log::Error("{}: {}", path, error.what());
        reply = {.status = 500};
    }
    session->Write(std::move(reply));
}
