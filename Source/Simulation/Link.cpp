/*
 * Joins two ends within one process through a pair of shared queues, one for each direction:
 * sending appends to one, and receiving takes from the front of the other.
 */
#include "Simulation/Link.h"

#include <deque>

namespace {

struct Pipe {
    std::deque<std::string> messages;
    bool open = true;
};

class MemoryEnd final : public Link {
  public:
    MemoryEnd(std::shared_ptr<Pipe> in, std::shared_ptr<Pipe> out) : in(std::move(in)), out(std::move(out)) {}
    // Closes both directions, but the surviving end keeps the pipes alive and can read what was
    // queued.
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

}  // namespace

std::pair<std::unique_ptr<Link>, std::unique_ptr<Link>> MemoryLink() {
    auto up = std::make_shared<Pipe>(), down = std::make_shared<Pipe>();
    return {std::make_unique<MemoryEnd>(down, up), std::make_unique<MemoryEnd>(up, down)};
}
