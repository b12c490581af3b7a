// The road of every hit: a request with the source's strength, the same hit on every peer once a seed has rolled it,
// and then the target's UnitBase::TakeDamage.
//     target.TakeDamage(unit.MakeDamageContext(type).ToWrapper(seed));
#pragma once

#include <cstdint>

// Flags: what kind of hit it is.
enum EDamageType { DamageNormal = 2, DamageSkill = 4, DamageCritical = 8, DamageConstant = 16 };
enum EDamageAttackType { Physical = 2, Magical = 4, Melee = 8, Ranged = 16 };  // flags: how it is dealt

struct DamageExtra {                            // for the target to apply
    float BossDamagePercentage = 1;             // a factor for bosses
    float StuningAddionalDamagePercentage = 1;  // a factor for the stunned
    bool Throwing = false;                      // doesn't kill: whoever throws it does
    bool operator==(const DamageExtra&) const = default;
};

struct UnitDamageWrapper {  // a hit
    int64_t Damage = 0;
    int DamageType = DamageNormal;
    int SourceActorId = 0;
    DamageExtra Extra;
    int AttackType = 0;

    bool Contains(int attackType) const { return (AttackType & attackType) == attackType; }
    bool Is(EDamageType type) const { return DamageType & type; }
    bool operator==(const UnitDamageWrapper&) const = default;
};

struct UnitDamageContext {  // a request
    int DamageAttackType = 0;
    int64_t Damage = 0;
    float CriticalDamage = 0;  // a critical hit deals this part more
    float CriticalChance = 0;  // 0 to 100
    DamageExtra Extra;
    int DamageType = DamageNormal;
    int SourceActorId = 0;

    UnitDamageWrapper ToWrapper(int32_t seed) const;
};

struct DamageDealt {  // as far as this peer knows
    int64_t damage = 0;
    bool killed = false;
};
