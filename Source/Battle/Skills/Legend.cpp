// The skills of legendary units, ordered by unit id.
#include "Battle/Field/Body.h"
#include "Battle/Field/Map.h"
#include "Battle/Rules/NetPlayer.h"
#include "Battle/Skills/Skill.h"

namespace {

// Damage over time on all monsters in range; with the ability, it also lowers their defence.
struct Skill_4001_1 final : SkillSequence {
    float mult = Mul(0), range = Val(1), interval = Val(2);
    int cycle = Int(3);
    void OnAction(const Cast& c) override {
        float defense = c.Ab(0);
        // The damage is worked out once, at the cast, and travels with the debuff together with
        // the number and spacing of its hits.
        HitsParam hits{c.Damage(mult), cycle, interval};
        for (UnitBase* unit : c.Targets(range)) {
            // Lasts as long as the hits do: 4 cycles of 0.5 seconds lower the defence for 2
            // seconds.
            if (defense > 0) c.Defense(unit, defense, interval * static_cast<float>(cycle));
            // Added under a fixed name, so a new cast replaces the debuff on a monster instead of
            // stacking a second one.
            unit->Buff().AddReplace<Debuff_Skill_4001>("Debuff_Skill_4001", 0, c.SourceId, hits);
        }
    }
};
REGISTER_SKILL(Skill_4001_1);

struct Skill_4002_Attack final : SkillSequence {  // Fires one projectile at every monster in range.
    float mult = Mul(0);
    void OnAction(const Cast& c) override {
        auto hit = c.BasicHit(mult);
        for (UnitBase* unit : c.Targets(c.Source->Status_AttackRange)) {
            // The callback keeps the finished hit and no copy of the cast, so a projectile in
            // flight does not depend on its shooter. It strikes the unit that was reached.
            c.Shoot(c.Projectile(), unit, [hit](Vec2, UnitBase* reached) { Cast::Hit(reached, hit); });
        }
    }
};
REGISTER_SKILL(Skill_4002_Attack);

struct Skill_4002_1 final : WideSkill<2> {  // A damaging swamp that stuns the monsters inside when it ends.
    float mult = Mul(0), stun = Val(1), interval = Val(3);
    int cycle = Int(4);
    void OnAction(const Cast& c) override {
        AreaParam swamp = c.Hurting(mult, range, cycle, interval);
        // Hurting has already set up the damage per cycle, and this adds the ending. The list
        // holds the monsters inside at that moment, so one that has left the swamp by then is not
        // stunned.
        swamp.onCycleEnd = [=, this](const Cast::Units& inside) {
            for (UnitBase* unit : inside) c.Stun(unit, stun);
        };
        c.Area("aoe_4002_1", c.Position(), std::move(swamp));
    }
};
REGISTER_SKILL(Skill_4002_1);

struct Skill_4002_2 final : SkillSequence {
    float mult = Mul(0), range = Val(1);
    void OnAction(const Cast& c) override {
        c.ShootAt(c.TargetPosition, "projectile_empty", [=, this, hit = c.SkillHit(mult)](Vec2 at) {
            c.ShowEffect("Fx_4002_Skill_02", at, range);
            int killed = 0;
            // `killed` counts as 0 or 1, so the sum is the number of deaths: three monsters hit
            // and two killed give 2.
            for (UnitBase* unit : c.Targets(at, range)) killed += c.Hit(unit, hit).killed;
            // The damage is dealt even when the unit has gone during the flight; just the profile
            // entry needs it, and is dropped in that case.
            if (killed > 0 && c.Source) c.Source->Player->AddProfileValue(c.Source->UnitId, killed);
        });
    }
};
REGISTER_SKILL(Skill_4002_2);

struct Skill_4003_1 final : SkillSequence {
    float mult = Mul(0), range = Val(1), interval = Val(2);
    int cycle = Int(3);
    void OnAction(const Cast& c) override {
        // Reach turns the row's range into the radius that is really used, measured from the
        // caster's position.
        AreaParam whirl = c.Hurting(mult, c.Reach(c.SourcePosition, range), cycle, interval);
        whirl.lookPosition = c.TargetPosition;
        c.Area("aoe_4003_1", c.SourcePosition, std::move(whirl));
    }
};
REGISTER_SKILL(Skill_4003_1);

struct Skill_4004_Passive final : SkillSequence {  // A permanent bonus to its own attack damage.
    float percentage = Mul(0);
    // Added once here and taken back in OnRelease. Both use the same `percentage`, so +0.3 and
    // -0.3 leave the multiplier as it was.
    void OnAction(const Cast& c) override { AddBonus(*c.Source, percentage); }
    void OnRelease(const Cast& c) override { AddBonus(*c.Source, -percentage); }
    static void AddBonus(PlayerUnit& unit, float part) {
        unit.Status_AttackDamage.Edit([&](UnitStatusData& value) { value.AddMultiply(part); });
    }
};
REGISTER_SKILL(Skill_4004_Passive);

struct Skill_4004_Attack final : SkillSequence {  // Attacks with the first animation are always critical.
    bool Condition(const Cast& c) const override { return SkillSequence::Condition(c) && c.Aimed(); }
    void OnAction(const Cast& c) override {
        // Depends on the animation chosen for this attack, so changing how animations are picked
        // also changes how often the unit lands a critical hit.
        bool critical = c.Source->AttackAnimation == EUnitAnimation::Attack_1;
        c.Hit(c.Target.Get(), c.BasicHit(1, critical));
    }
};
REGISTER_SKILL(Skill_4004_Attack);

// Area damage that lowers defence. The target is hit a second time; with the ability, so are its neighbours.
struct Skill_4004_2 final : WideSkill<3> {
    float mult = Mul(0), defense = Val(1), duration = Val(2);
    void OnAction(const Cast& c) override {
        // The local variables are captured by reference, which is fine because `strike` is called
        // right here and not kept. The hit is made once, so first and second strikes deal from the
        // same wrapper.
        auto strike = [&, hit = c.SkillHit(mult)](UnitBase* unit) {
            c.Defense(unit, defense, duration);
            c.Hit(unit, hit);
        };
        float splash = c.Ab(0);
        for (UnitBase* unit : c.Targets(range)) strike(unit);
        // This is the second round. Without the ability it goes to the target alone; with a splash
        // of 1.5, everything found within 1.5 is struck again and gets the defence debuff anew.
        if (splash <= 0)
            strike(c.Target.Get());
        else
            for (UnitBase* unit : c.Targets(splash)) strike(unit);
        c.ShowEffect("Fx_4004_Skill_02", c.TargetCenterPosition, splash > 0 ? splash : 1);
    }
};
REGISTER_SKILL(Skill_4004_2);

struct Skill_4005_1 final : SkillSequence {  // Drops meteors along the path that damage and slow.
    float mult = Mul(0), slow = Val(1), duration = Val(2), range = Val(4), pathRange = Val(5);
    int count = Int(3);
    void OnAction(const Cast& c) override {
        auto request = c.Request(DamageSkill, mult);
        for (int i = 0; i < count; ++i) {
            // Spreads the meteors evenly from the target's place onwards: a pathRange of 0.3 and a
            // count of 3 give 0, 0.1 and 0.2. The far end itself is not used.
            float further = pathRange / static_cast<float>(count) * static_cast<float>(i);
            // Settled for all meteors at the cast, while the source and its path are at hand, and
            // not at the impact.
            Vec2 at = c.Source->GetPath()->GetPosition(c.PathAmount + further) + c.Scatter();
            // Every meteor takes its own seed, so their hits are made separately, and falls 0.2
            // seconds after the one before. Monsters are searched at the impact.
            c.After(0.2f * static_cast<float>(i), [=, this, hit = request.ToWrapper(c.Seed + i)] {
                c.ShowEffect("Fx_4005_Skill_02", at, range);
                for (UnitBase* unit : c.Targets(at, range)) {
                    c.Slow(unit, slow, duration);
                    c.Hit(unit, hit);
                }
            });
        }
    }
};
REGISTER_SKILL(Skill_4005_1);

struct Skill_4006_1 final : SkillSequence {  // Area damage that also restores the unit's own skill points.
    float mult = Mul(0), value = Val(1), range = Val(2);
    void OnAction(const Cast& c) override {
        c.ShowEffect(c.SkinEffect(1, "Fx_4006_Skill_01"), c.Position(), 1);
        // The gain is worked out while the source is sure to exist: value 10, ability 5 and a
        // factor of 1.2 give 18. After the delay the damage goes ahead regardless, but the points
        // need a valid unit.
        c.After(0.2f, [=, this, hit = c.SkillHit(mult), more = (value + c.Ab(0)) * c.Source->RegenSpPercentage] {
            c.HitAll(c.Targets(range), hit);
            if (IsValid(c.Source.Get())) c.Source->CurrentSp += more;
        });
    }
};
REGISTER_SKILL(Skill_4006_1);

struct Skill_4006_2 final : SkillSequence {  // Restores skill points to nearby allies of other types.
    float value = Val(0), range = Val(1);
    void OnAction(const Cast& c) override {
        float more = c.Source->RegenSpPercentage * value;
        for (UnitBase* each : c.Targets(range)) {
            auto* unit = dynamic_cast<PlayerUnit*>(each);
            // Comparing the unit id leaves out the caster as well as others of its type, so two of
            // them cannot feed each other. Units without a skill point bar have nothing to
            // restore.
            if (!unit || unit->UnitId == c.Source->UnitId || unit->MaxSp <= 0) continue;
            c.ShowEffect(c.SkinEffect(2, "Fx_4006_Skill_02"), unit->CenterPosition(), 1);
            unit->CurrentSp += more;
        }
    }
};
REGISTER_SKILL(Skill_4006_2);

struct Skill_4007_Attack final : SkillSequence {
    float mult = Mul(0);
    void OnAction(const Cast& c) override {
        c.Pierce(c.Projectile(), 5, [hit = c.BasicHit(mult)](UnitBase& unit) { unit.TakeDamage(hit); });
    }
};
REGISTER_SKILL(Skill_4007_Attack);

struct Skill_4007_1 final : SkillSequence {
    float mult = Mul(0), range = Val(1);
    void OnAction(const Cast& c) override {
        c.ShootAt(c.TargetPosition, "projectile_Bomb_1", [=, this, hit = c.SkillHit(mult)](Vec2 at) {
            c.ShowEffect("Fx_4007_Skill_01", at, range);
            c.HitAll(c.Targets(at, range), hit);
        });
    }
};
REGISTER_SKILL(Skill_4007_1);

struct Skill_4007_2 final : SkillSequence {
    // The row lists the interval before the count, but Hurting takes the count first, so mind the
    // order when changing either.
    float mult = Mul(0), range = Val(1), interval = Val(3);
    int count = Int(4);
    void OnAction(const Cast& c) override {
        c.Area("aoe_4007_1", c.Position(), c.Hurting(mult, range, count, interval));
    }
};
REGISTER_SKILL(Skill_4007_2);

}  // namespace
