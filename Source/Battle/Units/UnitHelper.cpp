/*
 * Turns a share of a monster's hit points into damage, and a grade into its colour. Both damage
 * functions go through PartOf, which applies the resistance and then the damage limit.
 */
#include "Battle/Units/UnitHelper.h"

#include "Battle/Field/DamageLimit.h"
#include "Battle/Units/Monster.h"
#include "Data/Tables/Battle.h"
#include "Data/Tables/Monsters.h"
#include "Data/Tables/Waves.h"
#include "Engine/Numbers.h"

static int64_t PartOf(int64_t hp, float part, const Monster& monster) {
    if (!IsValid(&monster)) return 0;
    // The two resistances are percentages and add up: 20 and 30 halve the damage, and from 100 on
    // nothing is left.
    float resistance = monster.WaveGroup().PercentDamageResistance + monster.TableData().PercentDamageResistance;
    return LimitDamage(ToWhole<int64_t>(static_cast<float>(hp) * part * std::max(resistance * -0.01f + 1, 0.0f)));
}

Color UnitHelper::GetColor(EUnitGradeType grade) {
    Color color{0, 0, 0, 0};
    color.Parse("#" + Table::GameConfig::Get().GradeColors.at(static_cast<size_t>(grade)) + "FF");
    return color;
}

int64_t UnitHelper::GetCurrentHpDamage(const Monster& monster, float part) {
    return PartOf(monster.CurrentHp, part, monster);
}

int64_t UnitHelper::GetMaxHpDamage(const Monster& monster, float part) { return PartOf(monster.MaxHp, part, monster); }
