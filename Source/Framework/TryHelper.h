// Repeats what may fail: the manifest, the platform's start, the login, the connection.
//     bool ready = co_await TryHelper::TryDo(30, 1, [] { return Platform().Initialize(); });
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "Engine/Task.h"

namespace TryHelper {

using Operation = std::function<Task<bool>()>;  // false and exceptions are failures

// Up to so many tries, with a pause after each that failed. The callback learns its number, from 0.
Task<bool> TryDo(int maxTimes, int waitSec, Operation operation, std::function<void(int)> failed = {});

// Goes on only while the error's message holds one of the codes, and throws what is left at the end: the last reason.
// Returns the number of the try that succeeded.
Task<int> TryCatchDo(std::vector<std::string> catchCodes, int maxTimes, int waitSec, Operation operation,
                     std::function<void()> failed = {});

}  // namespace TryHelper
