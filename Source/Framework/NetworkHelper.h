// Requests that must get through: sent again as long as the link, not the game, is what fails. The server answers a
// repeated claim once.
//     auto reply = co_await NetworkHelper::RequestWithRetry([=] { return Send(ClaimBonus{}); }, {.EventName =
//     "ClaimBonusRewardErr"});
#pragma once

#include <fmt/format.h>

#include <functional>
#include <string>

#include "Engine/Log.h"
#include "Engine/MainLoop.h"

struct NetworkHelperRetryOption {
    int MaxRetryCount = 30;
    int RetryInterSec = 1;
    std::string EventName = "RequestWithRetryFail";  // under which each failure is reported
};

struct NetworkReports {  // set by the application root, to tell the analytics
    std::function<void(const std::string& eventName, const std::string& message)> error =
        [](const auto& name, const auto& message) { Log::Warning("{}: {}", name, message); };
};

struct NetworkSettings {
    std::string pingHost = "example.com";  // one that answers where the game is offered
};

struct NetworkCheck {
    bool available = false;
    std::string networkType;  // "wifi", "ethernet", or empty
};

namespace NetworkHelper {

constexpr bool IsErrorCode(int code) { return code == -1 || code == -2; }  // failed, timed out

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
            co_await Delay(RealSeconds(options.RetryInterSec));  // game time stands still after a match
    }
}

Task<bool> CheckInternetConnectionAsync();    // the host answers a ping within 3 seconds
Task<NetworkCheck> EditorRealNetworkCheck();  // as a phone would see it: a cable alone doesn't count

}  // namespace NetworkHelper
