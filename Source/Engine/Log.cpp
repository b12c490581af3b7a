/*
 * Sends a line to stderr if its level reaches the console threshold, and to the subscribed sinks
 * whatever its level.
 */
#include "Engine/Log.h"

#include <cstdio>
#include <unordered_set>

#include "Engine/MainLoop.h"

namespace {
LogLevel console = LogLevel::Info;
Event<LogLevel, const std::string&>& Sinks() {
    static Event<LogLevel, const std::string&> sinks;
    return sinks;
}
}  // namespace

void Log::Write(LogLevel level, std::string_view text) {
    if (level >= console) {
        constexpr const char* marks[] = {"", "warning: ", "error: "};
        fmt::print(stderr, "{}{}\n", marks[static_cast<int>(level)], text);
    }
    if (!Sinks().Empty()) Sinks()(level, std::string(text));
}

void Log::Once(LogLevel level, std::string text) {
    // The set of seen lines is a service of the loop, so without a loop repeats get through, and a
    // new loop starts with none seen.
    if (!HasLoop() || Service<std::unordered_set<std::string>>().insert(text).second) Write(level, text);
}

void Log::SetConsole(LogLevel least) { console = least; }
Subscription Log::Listen(Action<LogLevel, const std::string&> sink) { return Sinks().Subscribe(std::move(sink)); }
