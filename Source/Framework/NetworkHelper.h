// Retries a request after connection errors, but not after game errors. The server grants a repeated claim only once.
//     auto reply = co_await NetworkHelper::RequestWithRetry([=] { return Send(ClaimBonus{}); });
#pragma once

#include <fmt/format.h>

#include <functional>
#include <string>

#include "Engine/Log.h"
#include "Engine/MainLoop.h"

struct NetworkHelperRetryOption {
    int MaxRetryCount = 30;
    int RetryInterSec = 1;
    std::string EventName = "RequestWithRetryFail";  // The analytics event for each failure.
};

struct NetworkReports {  // The application root connects this to analytics.
    std::function<void(const std::string& eventName, const std::string& message)> error =
        [](const auto& name, const auto& message) { Log::Warning("{}: {}", name, message); };
};

struct NetworkSettings {
    std::string pingHost = "example.com";  // Must be reachable wherever the game is offered.
};

struct NetworkCheck {
    bool available = false;
    std::string networkType;  // "wifi", "ethernet", or empty
};

namespace NetworkHelper {

constexpr bool IsErrorCode(int code) { return code < 0; }  // It wasn't answered. Refusals have codes above 0.

template <class Request>
auto RequestWithRetry(Request request, NetworkHelperRetryOption options = {}) -> std::invoke_result_t<Request&> {
    for (int left = options.MaxRetryCount;; --left) {
        auto reply = co_await request();
        if (!IsErrorCode(reply.code) || left <= 0) co_return reply;
        Service<NetworkReports>().error(
            options.EventName, fmt::format("networkType: , errCode: {}, errMsg: {};", reply.code, reply.error));
        if (Loop().TimeScale() > 0)
            co_await Delay(GameSeconds(options.RetryInterSec));
        else
            co_await Delay(RealSeconds(options.RetryInterSec));  // Game time is paused after a match.
    }
}

Task<bool> CheckInternetConnectionAsync();    // True if the host answers a ping within 3 seconds.
Task<NetworkCheck> EditorRealNetworkCheck();  // Emulates a phone: Ethernet alone doesn't count.

}  // namespace NetworkHelper
