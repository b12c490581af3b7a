/*
 * Builds monster icon paths and groups challenge bosses and hunts by wave group, which the lookups
 * by group depend on.
 */
#include "Data/Tables/Monsters.h"

#include "Data/TableInfo.h"

namespace Table {

REGISTER_TABLE(Monster);
REGISTER_TABLE(ChallengeMonster);
REGISTER_TABLE(HuntMonster);
REGISTER_TABLE(BonusMonster);
REGISTER_TABLE(RewardMonsterConfig);

std::string Monster::IconPath() const { return fmt::format("Icon/Monster/icon_uiprofile_{}", Id); }
std::string Monster::IconProfilePath() const { return fmt::format("Icon/MonsterProfile/icon_boss_profile_{}", Id); }

void ChallengeMonster::LinkAll() { MakeGroups(&ChallengeMonster::WaveGroup); }
void HuntMonster::LinkAll() { MakeGroups(&HuntMonster::WaveGroup); }

const ChallengeMonster* ChallengeMonster::GetByGroupAndId(int waveGroup, int id) {
    // Searches by id, whereas Get(waveGroup, step) uses the position in the group. All returns a
    // reference, so both calls give iterators of the same list.
    auto it = std::ranges::find(All(waveGroup), id, &ChallengeMonster::Id);
    return it == All(waveGroup).end() ? nullptr : *it;
}

}  // namespace Table
