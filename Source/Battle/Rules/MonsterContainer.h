// The living monsters on this peer. Their number decides whether the match is lost.
#pragma once

#include <map>
#include <vector>

#include "Battle/World.h"

class Monster;

class MonsterContainer final : public Controllers::Controller {
  public:
    void Add(Monster& monster);
    void Remove(Monster& monster);  // Called when it dies.
    void Forget(Monster& monster);  // Called when it leaves the field, dead or alive.
    void AllDestroy();

    int GetWaveCount() const { return static_cast<int>(waveMonsters.size()); }  // Excludes bosses.
    int GetBossCount() const { return static_cast<int>(bosses.size()); }
    int Count() const { return GetWaveCount() + GetBossCount(); }
    std::vector<Monster*> All() const;
    const std::vector<Monster*>& AllMonster() const { return waveMonsters; }
    const std::vector<Monster*>& AllBoss() const { return bosses; }

    Event<int> OnKillWave;  // Raised with a wave's number when its last monster dies.

  private:
    std::vector<Monster*> waveMonsters, bosses;
    std::map<int, int> living;  // Monsters by wave, without bosses, for every wave that has spawned any.
};
