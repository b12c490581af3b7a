// Server actions on the player's relics.
#pragma once

#include "Engine/Task.h"

namespace Controller {

class Relic {
  public:
    static Task<bool> UpgradeRelic(int tableDataId);
};

}  // namespace Controller
