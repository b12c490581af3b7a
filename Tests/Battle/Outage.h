// A connection that dies without closing, as it usually does on a phone, and the player's return. The other peer only
// notices at the relay's timeout or at the rejoin; until then nobody drives the silent peer's objects.
//     CoOp battle;
//     battle.second.Summon(5004);
//     ...                                              start what the disconnect is to interrupt
//     Outage(battle.second, RealSeconds(20)).PlayThrough(battle);
//     ExpectFreshStats(battle.second);
// The rejoined client has new objects: look its player and units up again.
#pragma once

#include "Match.h"

class Outage {
  public:
    // Begins at once. Messages to the client keep arriving for `incomingSteps`.
    Outage(match::Client& client, RealSeconds length, int incomingSteps = 0);

    bool Update();                   // Call it after each step. True once the player is back and owns their units.
    void PlayThrough(CoOp& battle);  // Steps the match until then.

  private:
    match::Client& client;
    RealSeconds begun, length;
    bool gaveUp = false, rejoined = false;
};

// Checks that each of the client's units, apart from the buffs that it holds, has the stats of a newly summoned one,
// and that the player's global bonuses are the sum of those units'. It summons one more unit at a time to compare.
void ExpectFreshStats(match::Client& client);
