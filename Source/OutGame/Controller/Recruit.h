// Server actions that recruit units for scrolls. `count` recruits at once multiply the cost and the rewards.
#pragma once

#include <optional>

#include "Data/RecruitRoll.h"
#include "Engine/Task.h"

namespace Controller {

class Recruit {
  public:
    // Returns the days for the recruit show, or nothing if refused. It first notes the myth units that the player owns
    // in DataHelper::OwnMythRole, so that the show can tell which are new.
    static Task<std::optional<RecruitDays>> RecruitNew(int count);

    // These go through the recruit contract, and block input while they wait for it.
    static Task<std::optional<RecruitDays>> BuyRecruitNew(int count);  // Rolls the days from the server's seed.
    static Task<bool> BuyRecruit(int count);  // Opens a box without a show, and returns while its rewards are showing.
};

}  // namespace Controller
