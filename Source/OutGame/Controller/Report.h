// Reports another player, and remembers on this device who was reported.
#pragma once

#include <string>
#include <vector>

#include "Engine/Task.h"

enum class EMTipOff;

namespace Controller {

class Report {
  public:
    // Without a reason, or for an id that is no role id (the computer's), it sends nothing and returns false.
    static Task<bool> ReportUser(std::string userId, std::vector<EMTipOff> reasons, std::string message);
    static bool IsAlreadyReport(const std::string& userId);
};

}  // namespace Controller
