// The battle's ObjectProvider. It gives each replicated object its parts and its body, by address:
//     "Player/player_unit_5002"          class PlayerUnit_5002 and the layout of that name, or the general ones
//     "Player/player_unit_5013_energy"   the energy of a unit 5013, which has no body
//     "Monster/monster_1003"             the class follows from the tables
//     "AOE/aoe_default"                  a replicated area of effect
//     "NetController/InGameController"   all match controllers
//     "NetPlayer/NetPlayer"
#pragma once

#include <set>

#include "Simulation/Runner.h"

class BattleObjects final : public ObjectProvider {
  public:
    bool open = false;  // Objects are deferred until the battlefield is loaded.

    Answer Acquire(NetObject& object) override;
    bool MaySpawn(const Replica& replica, const Caller& sender) override;
    bool MayDespawn(const NetObject& object) override;

    // Every address that Acquire accepts. The HostilePeer tests forge an object at each of them.
    static std::set<std::string> Addresses();

  private:
    std::set<std::string> addresses;  // A cache of Addresses().
};
