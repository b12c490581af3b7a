// Where a test makes the world fail: every link of the client, HTTP and WebSocket alike, asks here before it connects
// and for each thing that it sends or receives, and so does ReplaceFile(). Nothing fails unless a test says so.
//     Service<Faults>().plan = SeededFaults(7, {.cut = 0.01, .delayed = 0.2});
#pragma once

#include <cstdint>
#include <functional>
#include <string_view>

#include "Engine/Time.h"

enum class ConnectionStep { Connect, Send, Receive };

struct Fault {
    bool cut = false;  // while connecting: refused. What was being sent or received is lost
    RealSeconds delay;
};

using FaultPlan = std::function<Fault(ConnectionStep step, std::string_view url)>;

struct Faults {
    FaultPlan plan;
    bool diskIsFull = false;  // a file gets half of its bytes
    Fault Ask(ConnectionStep step, std::string_view url) const { return plan ? plan(step, url) : Fault{}; }
};

struct FaultOdds {  // from 0 to 1, for each step of a link
    double refused = 0;
    double cut = 0;
    double delayed = 0;
    RealSeconds longestDelay{1};
};
FaultPlan SeededFaults(uint64_t seed, FaultOdds odds);  // the same seed gives the same faults again
