/*
 * Tracks monsters through plain pointers it does not own, so each one added must be forgotten
 * before it is destroyed. A count per wave lets Remove tell when a wave is beaten.
 */
#include "Battle/Rules/MonsterContainer.h"

#include "Battle/Rules/WaveController.h"
#include "Battle/Units/Monster.h"
#include "Data/Tables/Monsters.h"

void MonsterContainer::Add(Monster& monster) {
    bool isBoss = monster.TableData().IsBoss;
    (isBoss ? bosses : waveMonsters).push_back(&monster);
    // Bosses are left out, so a living boss does not hold back OnKillWave.
    if (!isBoss) ++living[monster.Wave];
}

void MonsterContainer::Forget(Monster& monster) {
    std::erase(bosses, &monster);
    // The count drops only if the monster was still listed, so Forget may safely follow Remove.
    if (std::erase(waveMonsters, &monster)) --living[monster.Wave];
}

void MonsterContainer::Remove(Monster& monster) {
    Forget(monster);
    const WaveController* waves = WaveController::Instance();
    int wave = monster.Wave;
    auto left = living.find(wave);
    if (!waves || left == living.end() || left->second > 0) return;
    // The current wave may be empty between spawns, so it counts as beaten only once none remain
    // to come.
    if (wave != waves->Wave || waves->GetRemainingWaveCount() <= 0) OnKillWave(wave);
}

std::vector<Monster*> MonsterContainer::All() const {
    std::vector<Monster*> all = waveMonsters;
    all.insert(all.end(), bosses.begin(), bosses.end());
    return all;
}

void MonsterContainer::AllDestroy() {
    auto all = All();
    // Copied into references first, because despawning can change the lists during the loop.
    for (const Ref<Monster>& monster : std::vector<Ref<Monster>>(all.begin(), all.end())) {
        if (monster) monster->Root().Despawn();
    }
}
