// Logging. Lines go to stderr and to any sink that a test or tool adds.
//     Log::Error("no picture at {}", address);
// Never log a token, a signature or login data.
#pragma once

#include <fmt/format.h>

#include <string>
#include <string_view>

#include "Engine/Action.h"

enum class LogLevel { Info, Warning, Error };

namespace Log {

void Write(LogLevel level, std::string_view text);
void Once(LogLevel level, std::string text);  // drops repeats of the same line
void SetConsole(LogLevel least);              // the lowest level written to stderr; sinks get everything
Subscription Listen(Action<LogLevel, const std::string&> sink);

template <class... A>
void Info(fmt::format_string<A...> format, A&&... args) {
    Write(LogLevel::Info, fmt::format(format, std::forward<A>(args)...));
}
template <class... A>
void Warning(fmt::format_string<A...> format, A&&... args) {
    Write(LogLevel::Warning, fmt::format(format, std::forward<A>(args)...));
}
template <class... A>
void Error(fmt::format_string<A...> format, A&&... args) {
    Write(LogLevel::Error, fmt::format(format, std::forward<A>(args)...));
}

// Runs a call that must not throw into its caller: an exception is logged with `where` and swallowed.
template <class F>
void Guard(std::string_view where, F&& call) {
    try {
        call();
    } catch (const std::exception& error) {
        Write(LogLevel::Error, fmt::format("{}: {}", where, error.what()));
    }
}

}  // namespace Log
