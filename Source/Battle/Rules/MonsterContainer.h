// The living monsters, as this peer sees them: how many there are decides the match.
#pragma once

#include <vector>

#include "Battle/World.h"

class Monster;

class MonsterContainer final : public Controllers::Controller {
  public:
    void Add(Monster& monster);
    void Remove(Monster& monster);  // it has died

    int GetWaveCount() const { return static_cast<int>(waveMonsters.size()); }  // all but bosses
    int GetBossCount() const { return static_cast<int>(bosses.size()); }
    const std::vector<Monster*>& AllMonster() const { return waveMonsters; }
    const std::vector<Monster*>& AllBoss() const { return bosses; }

    Event<int> OnKillWave;  // nothing is left of the wave of that number

  private:
    std::vector<Monster*> waveMonsters, bosses;
};
