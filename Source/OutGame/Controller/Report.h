// The players that were reported from this device: nobody reports the same one twice.
#pragma once

#include <string_view>

namespace Controller {

class Report {
  public:
    static bool IsAlreadyReport(std::string_view userId);
};

}  // namespace Controller
