// The reward for killing a challenge boss.
#pragma once

#include "Engine/Geometry.h"

class NetPlayer;
namespace Table {
struct ChallengeMonster;
}

class ChallengeReawrdController {
  public:
    static void GiveReward(NetPlayer& player, const Table::ChallengeMonster& row, Vec2 position);
};
