// The damage pipeline. A UnitDamageContext holds the attacker's stats; a seed rolls it into a UnitDamageWrapper that is
// the same on every peer; UnitBase::TakeDamage applies that to the target.
//     target.TakeDamage(unit.MakeDamageContext(type).ToWrapper(seed));
#pragma once

#include <cstdint>

// Both enums are bit flags.
enum EDamageType { DamageNormal = 2, DamageSkill = 4, DamageCritical = 8, DamageConstant = 16 };
enum EDamageAttackType { Physical = 2, Magical = 4, Melee = 8, Ranged = 16 };

struct DamageExtra {                            // Modifiers that the target applies.
    float BossDamagePercentage = 1;             // The multiplier against bosses.
    float StuningAddionalDamagePercentage = 1;  // The multiplier against stunned targets.
    bool operator==(const DamageExtra&) const = default;
};

struct UnitDamageWrapper {  // A rolled hit.
    int64_t Damage = 0;
    int DamageType = DamageNormal;
    int SourceActorId = 0;
    DamageExtra Extra;
    int AttackType = 0;

    bool Contains(int attackType) const { return (AttackType & attackType) == attackType; }
    bool Is(EDamageType type) const { return DamageType & type; }
    bool operator==(const UnitDamageWrapper&) const = default;
};

struct UnitDamageContext {  // A hit before the critical roll.
    int DamageAttackType = 0;
    int64_t Damage = 0;
    float CriticalDamage = 0;  // The extra damage of a critical hit, as a fraction.
    float CriticalChance = 0;  // 0 to 100
    DamageExtra Extra;
    int DamageType = DamageNormal;
    int SourceActorId = 0;

    UnitDamageWrapper ToWrapper(int32_t seed) const;
};

struct DamageDealt {  // The outcome as this peer predicts it.
    int64_t damage = 0;
    bool killed = false;
};
