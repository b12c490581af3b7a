/*
 * Runs the client and server ends of WebSockets on one asio context, whose handlers run when
 * Sockets polls it. Channel keeps the state, deadlines and send queue, while ChannelOver performs
 * the socket operations and reports each result back to Channel. A client passes through URL
 * parsing, look-up, competing connection attempts, TLS if encrypted, and the handshake; a server
 * starts at the handshake. After that, reading and writing each keep one operation going.
 * Sockets::Tick polls first and then ticks the channels, which covers whatever depends on time.
 * End is the one way to a final event.
 */
#include "Engine/Web/WebSocket.h"

#include <curl/urlapi.h>

#include <boost/asio/post.hpp>
#include <boost/asio/ssl.hpp>
#include <boost/beast/core/flat_buffer.hpp>
#include <boost/beast/websocket.hpp>
#include <boost/beast/websocket/ssl.hpp>
#include <cmath>
#include <deque>
#include <future>
#include <map>
#include <optional>
#include <thread>

#include "Engine/Log.h"
#include "Engine/Web/Faults.h"
#include "Engine/Web/Sockets.h"

using Endpoints = std::vector<web::tcp::endpoint>;

// Finds a host's addresses. If a name server is down, this takes five seconds or more, and an attempt to connect may
// end before. So each attempt begins another look-up, but also takes the answers to those that nobody has used.
struct LookUp {
    // Shared, because attempts that begin before the answer arrives hold the same look-up and each
    // read it.
    std::shared_future<Endpoints> answer;
    // Set when an attempt takes this answer or a faster one. AddressesOf then drops the look-up,
    // so that later attempts don't get an old answer.
    bool isUsed = false;
};
using LookUps = std::vector<std::shared_ptr<LookUp>>;

// A WebSocket's state machine, independent of its stream type.
class web::Channel : public Connection {
  public:
    // The order matters, since Send and Close compare states. A state only moves forward.
    enum class State { Opening, Open, Closing, Ended };

    struct Outgoing {
        std::string data;
        bool text;
        RealSeconds due;
    };

    // An empty url marks the server end. The deadline starts here, so look-up, connecting, TLS and
    // handshake share one timeout.
    Channel(std::string url, WebSocketLimits limits)
        : url(std::move(url)), limits(limits), deadline(Now() + limits.handshake) {}

    // The closing Tick takes an answer that is already there, as for an IP address, without
    // waiting for the next frame, unless a fault delays it.
    void Begin(LookUps ofHost, bool isEncrypted) {
        lookUps = std::move(ofHost);
        encrypted = isEncrypted;
        Fault fault = Ask(ConnectionStep::Connect);
        dialDue = Now() + fault.delay;
        if (fault.cut)
            Fail("connection refused");
        else
            Tick(Now());
    }

    void Send(std::string data, bool text) {
        if (state > State::Open) return;
        Fault fault = Ask(ConnectionStep::Send);
        if (fault.cut) return Fail("the connection was cut");
        // The fixed part makes empty messages count too, so that they can't grow the queue without
        // limit. HasWritten must subtract the same sum.
        queued += data.size() + sizeof(Outgoing);
        queue.push_back({std::move(data), text, Now() + fault.delay});
        if (queued > limits.queue)
            Fail("the peer reads its messages too slowly");
        else
            WriteNext();
    }

    void Close(std::string why) {
        if (state >= State::Closing) return;
        reason = std::move(why);
        // A client abandons its attempt. A server first completes the handshake, so that its messages and the reason
        // arrive.
        if (state == State::Opening && !url.empty()) return End(&WebSocket::closed, reason);
        // Queued messages still go out: WriteNext sends the close only when the queue is empty.
        // The new deadline limits how long that and the peer's reply may take.
        state = State::Closing;
        deadline = Now() + limits.handshake;
        WriteNext();
    }

    void Tick(RealSeconds now) override {
        readsInFrame = 0;
        if (std::exchange(isPaused, false)) ReadNext();
        // Repeats on each tick until a look-up has answered. Once lookUps is empty, as it is from
        // the start on a server, the call does nothing.
        if (state == State::Opening && now >= dialDue) TakeAddresses();
        // With three slow addresses, attempts start at about 0, 0.25 and 0.5 seconds, and the
        // earlier ones keep running.
        if (state == State::Opening && now >= nextAddressDue) {
            nextAddressDue = now + AddressHeadStart;
            TryNextAddress();
        }
        // The peer has begun to close while this end still counts as open. Checking for Never sets
        // the deadline once instead of postponing it on each tick.
        if (state == State::Open && deadline == Never && !StreamOpen()) deadline = now + limits.handshake;
        // An ended channel can get here as well; End ignores it. If our own close gets no reply,
        // that still counts as closed, not failed.
        if (now >= deadline) {
            if (state == State::Closing)
                End(&WebSocket::closed, reason);
            else
                Fail(state == State::Opening ? "no answer in time" : "the other end did not close in time");
        }
        // Messages held back by a fault's delay have no handler to wake them, so each tick checks
        // whether they are due.
        Deliver();
        WriteNext();
    }

    void Fail(const std::string& why) { End(&WebSocket::failed, why); }

    Ref<WebSocket> owner;
    std::shared_ptr<void> slot;  // counts towards the server's connection limit
    State state = State::Opening;

  protected:
    virtual void TryNextAddress() = 0;  // Beside those that were tried before; does nothing after the last one.
    virtual void Read() = 0;
    virtual void Write(const Outgoing& message) = 0;
    virtual void SendClose(const std::string& reason) = 0;
    virtual std::string CloseReason() const = 0;
    virtual bool StreamOpen() const = 0;  // false once either end has begun to close
    virtual void Cut() = 0;

    // Makes a completion handler from a method. The handler keeps the channel alive during the
    // operation and drops results that arrive after the end, such as the errors that Cut causes.
    // Further arguments, such as a byte count, are ignored.
    template <class L>
    auto Then(void (L::*next)(error_code)) {
        return [self = std::static_pointer_cast<L>(shared_from_this()), next](error_code error, auto&&...) {
            if (self->state != State::Ended) (self.get()->*next)(error);
        };
    }

    void Opened(error_code error) {
        if (error) return Fail("handshake: " + error.message());
        writing = false;
        // A server may already be Closing here. It then skips the event but still flushes its
        // queue and sends the close.
        if (state == State::Opening) {
            state = State::Open;
            deadline = Never;
            Raise(&WebSocket::opened);
        }
        // A listener of `opened` may have cut the connection.
        if (state == State::Ended) return;
        ReadNext();
        WriteNext();
    }

    void HasRead(error_code error) {
        // After our own Close, a read error is the expected end, so it is reported with our
        // reason. This test must come before the others.
        if (state == State::Closing && error) return End(&WebSocket::closed, reason);
        if (error == beast::websocket::error::closed) return End(&WebSocket::closed, CloseReason());
        if (error) return Fail(error.message());
        Fault fault = Ask(ConnectionStep::Receive);
        if (fault.cut) return Fail("the connection was cut");
        // No further read starts until Deliver has passed this message on, so `incoming` holds one
        // message at a time and a delay can't change their order.
        holdsMessage = true;
        messageDue = Now() + fault.delay;
        Deliver();
    }

    void HasWritten(error_code error) {
        if (error) return Fail(error.message());
        writing = false;
        // The front is still the message just written, because Send only appends.
        queued -= queue.front().data.size() + sizeof(Outgoing);
        queue.pop_front();
        WriteNext();
    }

    // The error doesn't matter, as the connection is over either way.
    void HasClosed(error_code) { End(&WebSocket::closed, reason); }

    beast::flat_buffer incoming;
    Endpoints addresses;  // Of the server; known after the look-up.

  private:
    // No time reaches infinity, so comparisons with a deadline need no separate flag.
    static constexpr RealSeconds Never{INFINITY};
    static constexpr RealSeconds AddressHeadStart{0.25};
    static RealSeconds Now() { return Loop().RealTime(); }
    // Faults apply to the client end only, so that a message isn't hit twice when both ends are in this process.
    Fault Ask(ConnectionStep step) const { return url.empty() ? Fault{} : Service<Faults>().Ask(step, url); }

    // Takes the first look-up that has finished, without blocking. A failed one is discarded and
    // the rest get their chance; only the failure of the last ends the attempt.
    void TakeAddresses() {
        auto ready = std::ranges::find_if(lookUps, [](const auto& one) {
            return one->answer.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
        });
        if (ready == lookUps.end()) return;
        std::shared_ptr<LookUp> first = *ready;
        lookUps.erase(ready);
        first->isUsed = true;
        try {
            Endpoints found = first->answer.get();
            // Emptying the list also means that an exception from Dial finds no look-ups left and
            // fails the channel below.
            for (const auto& slower : std::exchange(lookUps, {})) slower->isUsed = true;
            Dial(std::move(found));
        } catch (const std::exception& error) {
            if (lookUps.empty()) Fail(error.what());
        }
    }

    void Dial(Endpoints found) {
        if (!encrypted) std::erase_if(found, [](const auto& endpoint) { return !endpoint.address().is_loopback(); });
        if (found.empty()) throw std::runtime_error("only this machine may be reached without encryption");
        addresses = std::move(found);
        nextAddressDue = Now();
    }

    void Deliver() {
        if (!holdsMessage || Now() < messageDue || state == State::Ended) return;
        holdsMessage = false;
        auto bytes = incoming.cdata();
        // While Closing, messages are discarded but reading goes on, so that the peer's close is
        // noticed.
        if (state == State::Open)
            Raise(&WebSocket::received, std::string_view(static_cast<const char*>(bytes.data()), bytes.size()));
        // Invalidates the view that listeners received, so they must copy what they want to keep.
        incoming.clear();
        ReadNext();
    }

    // A server reads only a few messages of each client per frame, so that one who floods it doesn't hold up the
    // others.
    void ReadNext() {
        if (state == State::Ended) return;
        // With a limit of 10, the eleventh call in a frame pauses. The next Tick resets the count
        // and calls again, which starts the first read of the new frame. Clients never pause.
        isPaused = url.empty() && ++readsInFrame > limits.reads;
        if (!isPaused) Read();
    }

    // Allows one write at a time, in the order of sending: a delayed message at the front also
    // holds back those behind it. After SendClose, `writing` stays true, so nothing can follow the
    // close.
    void WriteNext() {
        if (writing || state == State::Ended) return;
        if (!queue.empty()) {
            if (Now() < queue.front().due) return;
            writing = true;
            Write(queue.front());
        } else if (state == State::Closing) {
            writing = true;
            SendClose(reason);
        }
    }

    // Only the first call counts, so a channel reports one final event. It is posted, not raised
    // here, because the caller may be inside Send or Connect and may not have its listeners yet.
    // The handler bypasses Then, which would drop it in the Ended state.
    void End(Event<const std::string&> WebSocket::* event, std::string why) {
        if (state == State::Ended) return;
        state = State::Ended;
        Cut();
        slot.reset();  // a dead connection must not count towards the limit
        asio::post(Service<Sockets>().context, [self = std::static_pointer_cast<Channel>(shared_from_this()), event,
                                                why = std::move(why)] { self->Raise(event, why); });
    }

    template <class... A>
    void Raise(Event<A...> WebSocket::* event, std::type_identity_t<A>... values) {
        // The socket may be gone while its channel still flushes messages; events are then
        // skipped.
        if (WebSocket* socket = owner.Get())
            Log::Guard("a listener of a WebSocket", [&] { (socket->*event)(values...); });
    }

    std::string url;
    WebSocketLimits limits;
    // Applies to opening and to closing; Never while the connection is simply open.
    RealSeconds deadline;
    LookUps lookUps;  // Empty once the addresses are known.
    bool encrypted = false;
    RealSeconds dialDue, nextAddressDue = Never, messageDue;
    bool holdsMessage = false, isPaused = false;
    int readsInFrame = 0;
    // Starts as true, so messages sent early stay in the queue until Opened clears it.
    bool writing = true;  // A message, or at first the handshake.
    // A deque, because a pending write refers to the front message's bytes while Send appends
    // others.
    std::deque<Outgoing> queue;
    size_t queued = 0;
    std::string reason;  // our close reason
};

namespace {

namespace asio = web::asio;
namespace websocket = web::beast::websocket;
using web::error_code;
using web::tcp;

// Resolves a name on a detached thread, so that neither a frame nor the program's exit waits for it.
std::future<Endpoints> Resolve(std::string host, uint16_t port) {
    std::promise<Endpoints> found;
    auto answer = found.get_future();
    error_code isName;
    // An error means that the host is a name and not an IP address. Addresses and localhost are
    // answered at once, without a thread.
    auto literal = asio::ip::make_address(host, isName);
    if (!isName) {
        found.set_value({{literal, port}});
    } else if (host == "localhost") {
        found.set_value({{asio::ip::address_v4::loopback(), port}, {asio::ip::address_v6::loopback(), port}});
    } else {
        // The thread owns all that it uses, including its own io_context, so it may outlive the
        // attempt. Unlike a future from std::async, this one doesn't block when destroyed.
        std::thread([found = std::move(found), host = std::move(host), port]() mutable {
            try {
                asio::io_context context;
                Endpoints endpoints;
                for (const auto& entry : tcp::resolver(context).resolve(host, std::to_string(port)))
                    endpoints.push_back(entry);
                found.set_value(std::move(endpoints));
            } catch (...) {
                // Carries the error to TakeAddresses, where get() rethrows it. Leaving the thread,
                // it would terminate the program.
                found.set_exception(std::current_exception());
            }
        }).detach();
    }
    return answer;
}

// Returns a copy, oldest first, from which the channel can erase freely. If a first attempt times
// out during its look-up, the second gets that look-up and a new one, and uses whichever answers
// first.
LookUps AddressesOf(const std::string& host, uint16_t port) {
    struct Unused {
        std::map<std::pair<std::string, uint16_t>, LookUps> byHost;
    };
    LookUps& all = Service<Unused>().byHost[{host, port}];
    std::erase_if(all, [](const auto& one) { return one->isUsed; });
    all.push_back(std::make_shared<LookUp>(Resolve(host, port).share()));
    return all;
}

// Performs Channel's operations on a plain or a TLS socket. The constructor passes its last
// arguments on to the stream: an accepted socket, or the contexts to create one.
template <class Socket>
class ChannelOver final : public web::Channel {
  public:
    static constexpr bool Encrypted = !std::is_same_v<Socket, tcp::socket>;

    template <class... A>
    ChannelOver(std::string url, WebSocketLimits limits, A&&... socket)
        : Channel(std::move(url), limits), stream(std::in_place, std::forward<A>(socket)...) {
        // A larger message makes the read fail, which ends the connection.
        stream->read_message_max(limits.message);
        stream->auto_fragment(false);
    }

    void Accept(const web::http::request<web::http::string_body>& request) {
        Tcp().set_option(tcp::no_delay(true), ignored);
        stream->async_accept(request, Then(&ChannelOver::Opened));
    }

    void Open(const std::string& name, const std::string& port, std::string path) {
        host = port.empty() ? name : name + ":" + port;
        target = std::move(path);
        // The Host header keeps the brackets of an IPv6 address, but look-up and certificate check
        // need it bare: [::1] becomes ::1.
        std::string bare = name.starts_with('[') ? name.substr(1, name.size() - 2) : name;
        if constexpr (Encrypted) {
            auto& layer = stream->next_layer();
            // Tells the server which certificate to present, so it must be set before the TLS
            // handshake. The callback then checks that the certificate is for this name.
            SSL_set_tlsext_host_name(layer.native_handle(), bare.c_str());
            layer.set_verify_callback(asio::ssl::host_name_verification(bare));
        }
        Begin(AddressesOf(bare, port.empty() ? (Encrypted ? 443 : 80) : static_cast<uint16_t>(std::stoi(port))),
              Encrypted);
    }

  private:
    auto& Tcp() { return web::beast::get_lowest_layer(*stream); }

    // An address that doesn't answer, as a broken IPv6 route, mustn't keep the others waiting: the first to answer
    // wins.
    void TryNextAddress() override {
        // Each tried address has one entry in `attempts`, so its size is the index of the next
        // address.
        size_t index = attempts.size();
        if (index == addresses.size()) return;
        auto self = std::static_pointer_cast<ChannelOver>(shared_from_this());
        attempts.emplace_back(Tcp().get_executor()).async_connect(addresses[index], [self, index](error_code error) {
            // Another attempt may have won while the state is still Opening. The empty list then
            // tells this late result to stop.
            if (self->state == State::Opening && !self->attempts.empty()) self->HasAnswered(index, error);
        });
    }
    void HasAnswered(size_t index, error_code error) {
        if (error) {
            // With two addresses, a first refusal starts the second attempt at once, without
            // waiting for the head start; a second refusal makes failures 2 and reports the error.
            if (++failures == addresses.size()) return Connected(error);
            return TryNextAddress();
        }
        Tcp() = std::move(attempts[index]);
        attempts.clear();
        // Both lists must be empty. Otherwise the next tick would find index 0 untried and connect
        // again during the handshake.
        addresses.clear();
        Connected({});
    }
    void Connected(error_code error) {
        if (error) return Fail(error.message());
        Tcp().set_option(tcp::no_delay(true), ignored);
        if constexpr (Encrypted)
            stream->next_layer().async_handshake(asio::ssl::stream_base::client, Then(&ChannelOver::Secured));
        else
            Secured({});
    }
    void Secured(error_code error) {
        if (error) return Fail(error.message());
        stream->async_handshake(host, target, Then(&ChannelOver::Opened));
    }

    void Read() override { stream->async_read(incoming, Then(&ChannelOver::HasRead)); }
    void Write(const Outgoing& message) override {
        // Applies to the next message written, so it is set before each write.
        stream->text(message.text);
        stream->async_write(asio::buffer(message.data), Then(&ChannelOver::HasWritten));
    }
    void SendClose(const std::string& reason) override {
        // A control frame carries 125 bytes, two of them the close code. If a two-byte character
        // starts at byte 122, byte 123 is its second half, so the size drops to 122.
        size_t size = std::min<size_t>(reason.size(), 123);  // a close frame's limit; never split a character
        while (size < reason.size() && size > 0 && (reason[size] & 0xC0) == 0x80) --size;
        stream->async_close({websocket::close_code::normal, reason.substr(0, size)}, Then(&ChannelOver::HasClosed));
    }
    std::string CloseReason() const override { return stream->reason().reason.c_str(); }
    bool StreamOpen() const override { return stream->is_open(); }
    void Cut() override {
        attempts.clear();
        // Sends no close frame. Pending operations finish with errors, and the stream object
        // remains until their handlers have run.
        if (stream) Tcp().close(ignored);
    }
    // For shutdown: destroys the stream while its context still exists and raises no event. In the
    // Ended state, later calls from a WebSocket have no effect.
    void Drop() override {
        state = State::Ended;
        attempts.clear();
        stream.reset();
    }

    std::optional<websocket::stream<Socket, false>> stream;
    std::deque<tcp::socket> attempts;  // One for each address that was tried, until one answers.
    size_t failures = 0;
    std::string host, target;  // client end only
    error_code ignored;
};

using PlainChannel = ChannelOver<tcp::socket>;
using EncryptedChannel = ChannelOver<asio::ssl::stream<tcp::socket>>;

// Holds the system's root certificates for the encrypted channels to share.
struct Trust {
    asio::ssl::context context{asio::ssl::context::tls_client};
    Trust() {
        context.set_default_verify_paths();
        context.set_verify_mode(asio::ssl::verify_peer);
    }
};

struct Address {
    std::string scheme, host, port, target;

    explicit Address(const std::string& url) {
        std::unique_ptr<CURLU, decltype(&curl_url_cleanup)> parts(curl_url(), curl_url_cleanup);
        // The flag accepts schemes that curl itself may not support; the check at the end then
        // admits just the two wanted.
        if (curl_url_set(parts.get(), CURLUPART_URL, url.c_str(), CURLU_NON_SUPPORT_SCHEME))
            throw std::runtime_error("malformed URL");
        auto part = [&](CURLUPart which) {
            char* text = nullptr;
            curl_url_get(parts.get(), which, &text, 0);
            // A part that the URL lacks, such as the port, leaves the pointer null and becomes an
            // empty string.
            std::string copy = text ? text : "";
            curl_free(text);
            return copy;
        };
        scheme = part(CURLUPART_SCHEME);
        host = part(CURLUPART_HOST);
        port = part(CURLUPART_PORT);
        target = part(CURLUPART_PATH);
        if (auto query = part(CURLUPART_QUERY); !query.empty()) target += "?" + query;
        if (scheme != "ws" && scheme != "wss") throw std::runtime_error("an address must begin with ws:// or wss://");
    }
};

}  // namespace

web::Connection::Connection() { Service<Sockets>().connections.Append(*this); }

web::Sockets::~Sockets() {
    // Starts again from the head each time, since dropping one connection may remove others. The
    // shared pointer keeps the connection alive through its own Drop.
    while (connections.Linked()) {
        auto connection = static_cast<Connection*>(connections.next)->shared_from_this();
        connection->Unlink();
        connection->Drop();
    }
}

void web::Sockets::Poll() {
    constexpr int Most = 2000;  // handlers per poll, so that a flood can't stall the frame
    context.restart();          // it stops whenever it runs out of work
    // poll_one doesn't wait and returns 0 when no handler is ready. Handlers beyond the limit stay
    // for the next poll.
    for (int steps = 0; steps < Most && context.poll_one(); ++steps) {
    }
}

void web::Sockets::Tick() {
    // Comes before the ticks, so that an answer which has already arrived is handled before its
    // deadline is checked.
    Poll();
    std::vector<std::shared_ptr<Connection>> all;  // a copy, because the list changes meanwhile
    // The list is a ring, and `connections` itself marks its end.
    for (task::Link* link = connections.next; link != &connections; link = link->next) {
        all.push_back(static_cast<Connection*>(link)->shared_from_this());
    }
    for (const auto& connection : all) connection->Tick(Loop().RealTime());
}

Own<WebSocket> web::Accept(tcp::socket socket, const http::request<http::string_body>& request, WebSocketLimits limits,
                           std::shared_ptr<void> slot) {
    auto channel = std::make_shared<PlainChannel>("", limits, std::move(socket));
    channel->slot = std::move(slot);
    channel->Accept(request);
    // The owner is set only now, after the handshake began, which works because handlers run only
    // in a later poll.
    return Make<WebSocket>(channel);
}

WebSocket::WebSocket(std::shared_ptr<web::Channel> channel) : channel(std::move(channel)) {
    this->channel->owner = this;
}

// Errors in the URL or while starting don't reach the caller as exceptions. They give a socket
// that raises `failed` later, so callers handle all failures in one place.
Own<WebSocket> WebSocket::Connect(std::string url, WebSocketLimits limits) {
    auto& context = Service<web::Sockets>().context;
    try {
        Address address(url);
        auto open = [&](auto channel) {
            channel->Open(address.host, address.port, address.target);
            return Make<WebSocket>(channel);
        };
        if (address.scheme == "ws") return open(std::make_shared<PlainChannel>(url, limits, context));
        return open(std::make_shared<EncryptedChannel>(url, limits, context, Service<Trust>().context));
    } catch (const std::exception& error) {
        auto channel = std::make_shared<PlainChannel>(url, limits, context);
        channel->Fail(error.what());
        return Make<WebSocket>(channel);
    }
}

void WebSocket::Send(std::string bytes) { channel->Send(std::move(bytes), false); }
void WebSocket::SendText(std::string text) { channel->Send(std::move(text), true); }
void WebSocket::Close(std::string reason) { channel->Close(std::move(reason)); }
void WebSocket::Cut() { channel->Fail("the connection was cut"); }
bool WebSocket::IsOpen() const { return channel->state == web::Channel::State::Open; }
// The channel outlives the socket through its pending handlers until an open connection has
// flushed its queue and closed, or the deadline passes.
void WebSocket::OnEnd() { channel->Close({}); }
