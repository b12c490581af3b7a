// What players get for what they have beaten.
#pragma once

#include "Engine/Geometry.h"

class NetPlayer;
namespace Table { struct ChallengeMonster; }

class ChallengeReawrdController {
  public:
    static void GiveReward(NetPlayer& player, const Table::ChallengeMonster& row, Vec2 position);  // for a challenge boss
};
