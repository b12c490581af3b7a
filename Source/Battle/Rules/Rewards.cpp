#include "Battle/Rules/Rewards.h"

void ChallengeReawrdController::GiveReward(NetPlayer&, const Table::ChallengeMonster&, Vec2) {}
