// Server actions on the player's units and their skins.
#pragma once

#include <vector>

#include "Data/Reward.h"
#include "Engine/Task.h"

namespace Controller {

class Unit {
  public:
    static Task<bool> BuyUnit(int tableDataId);
    static Task<bool> UpgradeUnit(int tableDataId);
    static bool CanUpgrade(int tableDataId);             // The player has the gold, and the cards or myth points.
    static Task<bool> SetFavoriteUnit(int tableDataId);  // Toggles the mark.

    static Task<bool> BuySkin(int skinId);
    static Task<bool> SetUnitSkin(int unitId, int skinId);  // The unit's own id selects its base look.

    // Resets a myth unit to level 1, and returns while the refund is showing. Input is blocked until the reply.
    static Task<bool> ResetMythUnit(int tableDataId);
    static std::vector<FixedReward> GetMythResetRefund(int level);  // Gold, then myth points, even if they are 0.
};

}  // namespace Controller
