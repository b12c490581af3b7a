// The living monsters, as this peer sees them: how many there are decides the match.
#pragma once

#include <map>
#include <vector>

#include "Battle/World.h"

class Monster;

class MonsterContainer final : public Controllers::Controller {
  public:
    void Add(Monster& monster);
    void Remove(Monster& monster);  // it has died
    void Forget(Monster& monster);  // it has left the field, dead or not
    void AllDestroy();

    int GetWaveCount() const { return static_cast<int>(waveMonsters.size()); }  // all but bosses
    int GetBossCount() const { return static_cast<int>(bosses.size()); }
    int Count() const { return GetWaveCount() + GetBossCount(); }
    std::vector<Monster*> All() const;
    const std::vector<Monster*>& AllMonster() const { return waveMonsters; }
    const std::vector<Monster*>& AllBoss() const { return bosses; }

    Event<int> OnKillWave;  // nothing is left of the wave of that number

  private:
    std::vector<Monster*> waveMonsters, bosses;
    std::map<int, int> living;  // without bosses, by wave; of all waves that have sent any
};
