// The reward for killing a challenge boss.
#pragma once

#include "Engine/Geometry.h"
#include "Engine/Task.h"

class NetPlayer;
namespace Table {
struct ChallengeMonster;
}

class ChallengeReawrdController {
  public:
    // Runs on every peer at the boss's death, and pays both players if the reward is special points.
    static void GiveReward(const Table::ChallengeMonster& row, Vec2 position);
    // Gives the local player the row's unit, drawn or chosen. The Ledger calls it.
    static Task<> GiveUnit(Ref<NetPlayer> player, const Table::ChallengeMonster& row);
};
