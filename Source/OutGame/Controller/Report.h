// The players that were reported from this device, so that none is reported twice.
#pragma once

#include <string_view>

namespace Controller {

class Report {
  public:
    static bool IsAlreadyReport(std::string_view userId);
};

}  // namespace Controller
