/*
 * Turns an attacker's stats into one hit with a single critical roll drawn from the seed, so equal
 * seeds give equal hits: Damage 100 with CriticalDamage 0.5 crits for 150.
 */
#include "Battle/Field/Damage.h"

#include "Data/Well512.h"
#include "Engine/Numbers.h"

UnitDamageWrapper UnitDamageContext::ToWrapper(int32_t seed) const {
    float roll = Well512(seed).NextPercentage();
    UnitDamageWrapper hit{Damage, DamageType, SourceActorId, Extra, DamageAttackType};
    if (roll <= CriticalChance) {
        auto damage = static_cast<float>(Damage);
        float more = CriticalDamage * damage;
        hit.Damage = ToWhole<int64_t>(more + damage);
        hit.DamageType |= DamageCritical;
    }
    hit.Damage = ToWhole<int32_t>(RoundHalfEven(static_cast<float>(hit.Damage)));
    return hit;
}
