// The one log. Lines go to the standard error stream and to any sink that a test or tool adds.
//     Log::Error("no picture at {}", address);
// Never pass a token, a signature or a login text.
#pragma once

#include <fmt/format.h>

#include <string>
#include <string_view>

#include "Engine/Action.h"

enum class LogLevel { Info, Warning, Error };

namespace Log {

void Write(LogLevel level, std::string_view text);
void Once(LogLevel level, std::string text);  // says the same line only the first time
void SetConsole(LogLevel least);              // what the standard error stream shows; sinks get everything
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

// Runs something that must not stop its caller: an error is logged with its place and swallowed.
template <class F>
void Guard(std::string_view where, F&& call) {
    try {
        call();
    } catch (const std::exception& error) {
        Write(LogLevel::Error, fmt::format("{}: {}", where, error.what()));
    }
}

}  // namespace Log
