/*
 * Carries messages over two transports behind one interface: a pair of in-memory queues within a
 * process, and a WebSocket. In both, arriving messages are queued, and Receive takes them from the
 * front or returns false at once. Closing only clears a flag, so messages already queued can still
 * be read.
 */
#include "Simulation/Connection.h"

#include <fmt/format.h>

#include <deque>

namespace {

struct Pipe {
    std::deque<std::string> messages;
    bool open = true;
};

class MemoryEnd final : public Connection {
  public:
    MemoryEnd(std::shared_ptr<Pipe> in, std::shared_ptr<Pipe> out) : in(std::move(in)), out(std::move(out)) {}
    // Either end going away closes both directions. The other end shares the pipes, so it sees
    // Open() turn false yet can still drain its queue.
    ~MemoryEnd() override { in->open = out->open = false; }
    void Send(std::string_view message) override {
        if (out->open) out->messages.emplace_back(message);
    }
    bool Receive(std::string& message) override {
        if (in->messages.empty()) return false;
        message = std::move(in->messages.front());
        in->messages.pop_front();
        return true;
    }
    bool Open() const override { return in->open; }

  private:
    std::shared_ptr<Pipe> in, out;
};

class SocketConnection final : public Connection {
  public:
    explicit SocketConnection(Own<WebSocket> made) : socket(std::move(made)) {
        received = socket->received.Subscribe([this](std::string_view message) { messages.emplace_back(message); });
        failed = socket->failed.Subscribe([this](const std::string&) { open = false; });
        closed = socket->closed.Subscribe([this](const std::string&) { open = false; });
    }
    void Send(std::string_view message) override { socket->Send(std::string(message)); }
    bool Receive(std::string& message) override {
        if (messages.empty()) return false;
        message = std::move(messages.front());
        messages.pop_front();
        return true;
    }
    bool Open() const override { return open; }

  private:
    std::deque<std::string> messages;
    bool open = true;
    // Members are destroyed in reverse order: the subscriptions, then the socket, and last the
    // flag and the queue that the handlers write to. Keep them declared in this order.
    Own<WebSocket> socket;
    Subscription received, failed, closed;
};

}  // namespace

std::unique_ptr<Connection> OverSocket(Own<WebSocket> socket) {
    return std::make_unique<SocketConnection>(std::move(socket));
}

std::unique_ptr<Connection> OpenSocket(const Endpoint& endpoint) {
    bool here = endpoint.host == "localhost" || endpoint.host == "127.0.0.1";
    return OverSocket(
        WebSocket::Connect(fmt::format("{}://{}:{}/simulation", here ? "ws" : "wss", endpoint.host, endpoint.port)));
}

std::pair<std::unique_ptr<Connection>, std::unique_ptr<Connection>> MemoryConnection() {
    auto up = std::make_shared<Pipe>(), down = std::make_shared<Pipe>();
    // The pipes are crossed: the first end sends into `up`, which the second end reads, and `down`
    // carries the replies.
    return {std::make_unique<MemoryEnd>(down, up), std::make_unique<MemoryEnd>(up, down)};
}
