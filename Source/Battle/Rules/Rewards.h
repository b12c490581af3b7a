// What players get for what they have beaten.
#pragma once

#include "Engine/Geometry.h"

class NetPlayer;
namespace Table {
struct ChallengeMonster;
}

class ChallengeReawrdController {
  public:
    // for a challenge boss
    static void GiveReward(NetPlayer& player, const Table::ChallengeMonster& row, Vec2 position);
};
