// Fault injection for tests. Every HTTP and WebSocket connection of the client consults it before connecting, sending
// or receiving, and so does ReplaceFile(). By default nothing fails.
//     Service<Faults>().plan = SeededFaults(7, {.cut = 0.01, .delayed = 0.2});
#pragma once

#include <cstdint>
#include <functional>
#include <string_view>

#include "Engine/Time.h"

enum class ConnectionStep { Connect, Send, Receive };

struct Fault {
    bool cut = false;  // refuses a connect, or drops the connection and the data in transit
    RealSeconds delay;
};

using FaultPlan = std::function<Fault(ConnectionStep step, std::string_view url)>;

struct Faults {
    FaultPlan plan;
    bool diskIsFull = false;  // writes fail halfway
    Fault Ask(ConnectionStep step, std::string_view url) const { return plan ? plan(step, url) : Fault{}; }
};

struct FaultOdds {  // probabilities per step of a connection
    double refused = 0;
    double cut = 0;
    double delayed = 0;
    RealSeconds longestDelay{1};
};
FaultPlan SeededFaults(uint64_t seed, FaultOdds odds);  // deterministic for a given seed
