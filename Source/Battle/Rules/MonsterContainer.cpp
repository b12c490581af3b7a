#include "Battle/Rules/MonsterContainer.h"

#include "Battle/Rules/WaveController.h"
#include "Battle/Units/Monster.h"
#include "Data/Tables/Monsters.h"

void MonsterContainer::Add(Monster& monster) { (monster.TableData().IsBoss ? bosses : waveMonsters).push_back(&monster); }

void MonsterContainer::Remove(Monster& monster) {
    std::erase(waveMonsters, &monster);
    std::erase(bosses, &monster);
    const WaveController* waves = WaveController::Instance();
    int wave = monster.Wave;
    bool left = std::ranges::any_of(waveMonsters, [&](const Monster* other) { return other->Wave == wave; });
    if (!waves || left || (wave == waves->Wave && waves->GetRemainingWaveCount() > 0)) return;
    OnKillWave(wave);
}
