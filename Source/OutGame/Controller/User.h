// Server actions on the player's account and settings.
//     Controller::User::MarkSeen(&GDConfig::seenRelicList, relic.Id);
#pragma once

#include <functional>
#include <vector>

#include "Protocol/Collection.h"

namespace Controller {

class User {
  public:
    // Lets `change` edit the settings record, and saves it if `change` returns true. The reply is ignored.
    static void TrySaveConfig(const std::function<bool(GDConfig&)>& change);
    static void MarkSeen(std::vector<int> GDConfig::* list, int id);  // Saves only if the id is new.
};

}  // namespace Controller
