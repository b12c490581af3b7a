/*
 * Runs an operation up to a given number of times with a pause after each failure, including the
 * last one.
 */
#include "Framework/TryHelper.h"

#include "Engine/Log.h"

Task<bool> TryHelper::TryDo(int maxTimes, int waitSec, Operation operation, std::function<void(int)> failed) {
    for (int i = 0; i < maxTimes; ++i) {
        try {
            if (co_await operation()) co_return true;
        } catch (const std::exception& error) {
            Log::Warning("attempt {} failed: {}", i, error.what());
        }
        if (failed) failed(i);
        // Outside the handler, because a coroutine can't await inside a catch block.
        co_await Delay(RealSeconds(waitSec));
    }
    co_return false;
}

Task<int> TryHelper::TryCatchDo(std::vector<std::string> catchCodes, int maxTimes, int waitSec, Operation operation,
                                std::function<void()> failed) {
    std::string reason;
    for (int i = 0; i < maxTimes; ++i) {
        try {
            if (co_await operation()) co_return i;
            reason = "连接失败";
        } catch (const std::exception& error) {
            reason = error.what();
            // An empty list of codes rethrows the first exception. An operation that returns false
            // is retried whatever the codes are.
            if (std::ranges::none_of(catchCodes, [&](const std::string& code) { return reason.contains(code); })) throw;
        }
        if (failed) failed();
        co_await Delay(RealSeconds(waitSec));
    }
    throw std::runtime_error(reason);
}
