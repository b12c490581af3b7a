// Retries an operation that may fail, such as fetching the manifest, logging in or connecting. The pauses are real
// time.
//     bool ready = co_await TryHelper::TryDo(30, 1, [] { return Platform().Initialize(); });
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "Engine/Task.h"

namespace TryHelper {

using Operation = std::function<Task<bool>()>;  // Returning false or throwing is a failure.

// Makes up to `maxTimes` attempts and pauses after each failure. `failed` receives the zero-based attempt number.
Task<bool> TryDo(int maxTimes, int waitSec, Operation operation, std::function<void(int)> failed = {});

// Retries an exception only if its message contains one of the codes, and throws the last error when the attempts run
// out. Returns the number of the successful attempt.
Task<int> TryCatchDo(std::vector<std::string> catchCodes, int maxTimes, int waitSec, Operation operation,
                     std::function<void()> failed = {});

}  // namespace TryHelper
