// A connection between a runner and the relay: whole messages, in order, none lost while it is open.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <utility>

struct Link {
    virtual ~Link() = default;
    virtual void Send(std::string_view message) = 0;
    virtual bool Receive(std::string& message) = 0;  // false: nothing has arrived
    virtual bool Open() const = 0;                   // false once either side has closed it; what had arrived can be read
};

// Both ends of a connection inside this process.
std::pair<std::unique_ptr<Link>, std::unique_ptr<Link>> MemoryLink();
