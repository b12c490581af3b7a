// Skills that any unit may have, with strength, duration and range taken from their table row. This includes passives
// that last as long as their unit: team-wide bonuses and auras.
#include "Battle/Skills/Skill.h"

namespace {

// ---- damage, buffs and debuffs --------------------------------------------------------------------------------------

struct Skill_Default final : WideSkill<1> {
    float mult = Mul(0);
    void OnAction(const Cast& c) override { c.HitAll(c.Targets(range), c.SkillHit(mult)); }
};
REGISTER_SKILL(Skill_Default);

struct Skill_AttackSpeed final : WideSkill<2> {  // Not cast again while its buff is active.
    float speed = Mul(0), duration = Val(1);
    bool Condition(const Cast& c) const override {
        // Looks at the caster's own buffs under the row's SkillSpecificName. The check therefore
        // relies on the caster being among the units that OnAction buffs, and on the buff being
        // stored under that name.
        return SkillSequence::Condition(c) && !c.Source->Buff().HasBuff(Row.SkillSpecificName);
    }
    void OnAction(const Cast& c) override {
        for (UnitBase* unit : c.Targets(range)) c.Buff<Buff_AttackSpeed>(unit, duration, {speed});
    }
};
REGISTER_SKILL(Skill_AttackSpeed);
using Skill_3005_1 = Skill_AttackSpeed;  // Buffs of different skill names stack.
REGISTER_SKILL(Skill_3005_1);
using Skill_4004_1 = Skill_AttackSpeed;
REGISTER_SKILL(Skill_4004_1);

struct Skill_CriticalUp final : SkillSequence {
    float chance = Val(0);
    void OnAction(const Cast& c) override {
        // Neither zero comes from the row: the first is passed as the radius around the caster,
        // the second as the duration of the buff.
        for (UnitBase* unit : c.Targets(c.SourcePosition, 0)) c.AddBuff<Buff_CriticalChance>(unit, 0, {chance});
    }
};
REGISTER_SKILL(Skill_CriticalUp);

struct Skill_Defense final : WideSkill<2> {
    float defense = Val(0), duration = Val(1);
    void OnAction(const Cast& c) override {
        // Defense takes the strength before the duration, while AddBuff takes the duration first.
        // All are floats, so a swap would compile without a word.
        for (UnitBase* unit : c.Targets(range)) c.Defense(unit, defense, duration);
    }
};
REGISTER_SKILL(Skill_Defense);

struct Skill_DefenseDamage final : WideSkill<3> {
    float mult = Mul(0), defense = Val(1), duration = Val(2);
    void OnAction(const Cast& c) override {
        HitEach(c, mult, [&](UnitBase* unit) { c.Defense(unit, defense, duration); });
    }
};
REGISTER_SKILL(Skill_DefenseDamage);
using Skill_5008_1 = Skill_DefenseDamage;
REGISTER_SKILL(Skill_5008_1);

struct Skill_SlowDamage final : WideSkill<3> {
    float mult = Mul(0), slow = Val(1), duration = Val(2);
    void OnAction(const Cast& c) override {
        // The lambda adds just the debuff. The damage comes from HitEach, which gets the
        // multiplier, so a hit in here would count twice.
        HitEach(c, mult, [&](UnitBase* unit) { c.AddBuff<Debuff_Slow>(unit, duration, {slow}); });
    }
};
REGISTER_SKILL(Skill_SlowDamage);

struct Skill_StunDamage final : WideSkill<2> {
    float mult = Mul(0), duration = Val(1);
    void OnAction(const Cast& c) override {
        HitEach(c, mult, [&](UnitBase* unit) { c.AddBuff<Debuff_Stun>(unit, duration); });
    }
};
REGISTER_SKILL(Skill_StunDamage);

struct Skill_MultipleAttack final : SkillSequence {  // Hits every monster in attack range.
    float mult = Mul(0);
    bool Condition(const Cast& c) const override { return SkillSequence::Condition(c) && c.Aimed(); }
    void OnAction(const Cast& c) override {
        // The radius is the unit's current attack range, not a value of the row, so whatever
        // changes that range also changes this skill and its effect.
        float range = c.Source->Status_AttackRange;
        // The damage type is fixed as physical here, which is why the context is built by hand and
        // not through SkillHit.
        c.HitAll(c.Targets(range), c.Source->MakeSkillDamageContext(c.Damage(mult), Physical).ToWrapper(c.Seed));
        c.ShowForward("fx_splash_attack", c.SourcePosition, range);
    }
};
REGISTER_SKILL(Skill_MultipleAttack);

// These three always deal magical damage, whatever their rows say.

struct Skill_Unit_Chance_2003 final : SkillSequence {  // A piercing projectile.
    float mult = Mul(0), distance = Val(1), width = Val(2);
    void OnAction(const Cast& c) override {
        auto hit = c.Source->MakeSkillDamageContext(c.Damage(mult), Magical).ToWrapper(c.Seed);
        c.Pierce("projectile_2003", distance, [hit](UnitBase& unit) { unit.TakeDamage(hit); }, width);
    }
};
REGISTER_SKILL(Skill_Unit_Chance_2003);

struct Skill_Unit_Chance_3002 final : SkillSequence {
    float mult = Mul(0), frozen = Val(1);  // `frozen` is the ice effect's lifetime in seconds.
    void OnAction(const Cast& c) override {
        // The monsters are struck once and get no debuff; what lasts for `frozen` seconds is the
        // picture alone.
        c.HitAll(c.Targets(0), c.Source->MakeSkillDamageContext(c.Damage(mult), Magical).ToWrapper(c.Seed));
        EffectManager::Spawn("fx_icehit02", c.TargetCenterPosition, {.lifeTime = frozen});
    }
};
REGISTER_SKILL(Skill_Unit_Chance_3002);

struct Skill_Unit_Chance_3003 final : SkillSequence {
    float mult = Mul(0), range = Val(1), interval = Val(2);
    int cycle = Int(3);
    bool Condition(const Cast& c) const override { return SkillSequence::Condition(c) && c.Aimed(); }
    void OnAction(const Cast& c) override {
        auto hit = c.Source->MakeSkillDamageContext(c.Damage(mult), Magical).ToWrapper(c.Seed);
        AreaParam smoke{.range = range, .cycle = cycle, .interval = interval};
        // One hit is made at the cast and used again in each cycle, so later changes to the unit
        // do not alter the smoke's damage. Hurting is passed over because the type has to be
        // magical.
        smoke.onCycle = [hit](const Cast::Units& inside) { Cast::HitAll(inside, hit); };
        c.Area("aoe_chance_3003", c.TargetPosition, std::move(smoke));
    }
};
REGISTER_SKILL(Skill_Unit_Chance_3003);

// ---- passives -------------------------------------------------------------------------------------------------------

// Adds the unit's share to a team-wide total on its player. Only the player's owner changes the total, which is
// replicated.
template <Net<float> NetPlayer::* Sum, Net<float> PlayerUnit::* Factor, bool IsPart>
struct GlobalSkill final : SkillSequence {
    // IsPart selects how column 0 is read, as a multiplier or as a plain value. It must fit both
    // the total that is changed and the way the rows are written.
    float value = IsPart ? Mul(0) : Val(0);
    // OnAction and OnRelease have to cancel out. A value of 0.1 on a unit with a factor of 1.5
    // adds 0.15 and later takes 0.15 away, which needs the same factor at both calls.
    void OnAction(const Cast& c) override { Add(*c.Source, value); }
    void OnRelease(const Cast& c) override { Add(*c.Source, -value); }
    static void Add(const PlayerUnit& unit, float value) {
        NetPlayer& player = *unit.Player.Get();
        // Sum and Factor are member pointers, so one body serves all five totals. Without the
        // IsMine check, every client that runs the skill would add the share again.
        if (player.IsMine()) NetPlayer::AddShare(player.*Sum, value * unit.*Factor);
    }
};
using Skill_GlobalAttackDamage = GlobalSkill<&NetPlayer::GlobalAttackDamage, &PlayerUnit::BuffPercentage, true>;
using Skill_GlobalAttackSpeed = GlobalSkill<&NetPlayer::GlobalAttackSpeed, &PlayerUnit::BuffPercentage, true>;
using Skill_GlobalRegenSp = GlobalSkill<&NetPlayer::GlobalRegenSp, &PlayerUnit::RegenSpPercentage, true>;
using Skill_GlobalDefense = GlobalSkill<&NetPlayer::GlobalDefense, &PlayerUnit::DefensePercentage, false>;
using Skill_GlobalSlow = GlobalSkill<&NetPlayer::GlobalSlow, &PlayerUnit::SlowPercentage, false>;
REGISTER_SKILL(Skill_GlobalAttackDamage);
REGISTER_SKILL(Skill_GlobalAttackSpeed);
REGISTER_SKILL(Skill_GlobalRegenSp);
REGISTER_SKILL(Skill_GlobalDefense);
REGISTER_SKILL(Skill_GlobalSlow);

// Side decides whom the aura reaches: the player's units for bonuses, the enemies for debuffs.
// TBuff has to suit that side, as nothing here checks the pair.
template <class TBuff, CastFilterType Side, bool IsPart>  // Applies the buff to every unit in range.
struct AuraSkill final : SkillSequence {
    float value = IsPart ? Mul(0) : Val(0), range = Val(1);
    void OnAction(const Cast& c) override {
        // Attached to the source, so the area belongs to the unit and not to a spot on the field.
        // The designated initializers must keep the order in which AreaParam declares its members;
        // those left out keep their defaults.
        c.Area("aoe_default", c.SourcePosition,
               {.range = range, .filter = Side, .attach = c.Source.Get(), .buff = c.Inside<TBuff>({value})});
    }
};
using Skill_PassiveAttackDamage = AuraSkill<Buff_AttackDamage, CastFilterType::Player, true>;
using Skill_PassiveAttackSpeed = AuraSkill<Buff_AttackSpeed, CastFilterType::Player, true>;
using Skill_PassiveSpRegen = AuraSkill<Buff_SpRegen, CastFilterType::Player, true>;
using Skill_PassiveDefense = AuraSkill<Debuff_Defense, CastFilterType::Enemy, false>;
using Skill_PassiveSlow = AuraSkill<Debuff_Slow, CastFilterType::Enemy, true>;
REGISTER_SKILL(Skill_PassiveAttackDamage);
REGISTER_SKILL(Skill_PassiveAttackSpeed);
REGISTER_SKILL(Skill_PassiveSpRegen);
// The one aura here that reads its strength as a plain value instead of a multiplier, just as
// Skill_GlobalDefense does.
REGISTER_SKILL(Skill_PassiveDefense);
// Reads column 0 with Mul, whereas Skill_GlobalSlow reads it with Val, so numbers cannot be copied
// from one row to the other unchanged.
REGISTER_SKILL(Skill_PassiveSlow);

}  // namespace
