// The skills of common, rare and epic units, ordered by unit id. Content/Tables/Skill.tsv has their descriptions.
#include "Battle/Field/Body.h"
#include "Battle/Field/Map.h"
#include "Battle/Rules/NetPlayer.h"
#include "Battle/Skills/Skill.h"
#include "Data/Tables/Monsters.h"

namespace {

// ---- common ---------------------------------------------------------------------------------------------------------

struct Skill_1001_1 final : SkillSequence {  // Shoots one arrow, with a chance of several.
    float mult = Mul(0), chance = Val(1);
    int count = Int(2);
    void OnAction(const Cast& c) override {
        // One roll decides for the whole volley, and the ability simply adds to the chance. With
        // chance 20 and ability 5, a roll of 25 still gives `count` arrows and anything above it
        // gives one.
        bool more = c.Random->NextPercentage() <= c.Ab(0) + chance;
        c.Volley(c.Targets(c.Source->Status_AttackRange), more ? count : 1, c.Request(DamageNormal, mult));
    }
};
REGISTER_SKILL(Skill_1001_1);

struct Skill_1002_Attack final : SkillSequence {  // Lobs a bomb that deals area damage.
    float mult = Mul(0), range = Val(1);
    // Aimed() gives the target as a Monster or null, so without a monster to throw at the cast
    // does not start, and OnAction may use c.Target.
    bool Condition(const Cast& c) const override { return SkillSequence::Condition(c) && c.Aimed(); }
    void OnAction(const Cast& c) override {
        // The ability is a percentage on top of the radius: range 2 with ability 25 gives 2 * 1.25
        // = 2.5.
        float radius = range * (c.Ab(0) * 0.01f + 1);
        // Fetched before the throw, so that the landing code needs no c.Source, which may be gone
        // by then.
        const Table::PlayerUnit* unit = &c.Source->TableData();
        // The damage is fixed when the bomb leaves, but the victims are looked up when it lands.
        // The unit passed to the callback is ignored, since everything within the radius of the
        // landing point is hit.
        c.Shoot("projectile_Bomb_1", c.Target.Get(), [=, hit = c.BasicHit(mult)](Vec2 at, UnitBase*) {
            c.ShowEffect(unit->HitEffectName, at, radius);
            c.HitAll(c.Targets(at, radius), hit);
        });
    }
};
REGISTER_SKILL(Skill_1002_Attack);

struct Skill_1003_Attack final : SkillSequence {  // Every n-th attack is critical.
    float mult = Mul(0), count = Val(1);
    bool Condition(const Cast& c) const override { return SkillSequence::Condition(c) && c.Aimed(); }
    void OnAction(const Cast& c) override {
        int attacks = c.Source->AttackCount;
        // The check for at least 1 is needed because fmod(0, count) is 0 and would make attack
        // zero critical. With a count of 3, attacks 3, 6 and 9 are critical. A count of 0 gives
        // NaN, which equals nothing, so no attack would be.
        bool critical = attacks >= 1 && std::fmod(static_cast<float>(attacks), count) == 0;
        // Read before the hit, so that the place of the effect does not depend on what the hit
        // does to the target.
        Vec2 at = c.Target->CenterPosition();
        c.Source->PlayHitSound(c.Seed);
        c.Hit(c.Target.Get(), c.BasicHit(mult, critical));
        EffectManager::Spawn(c.Source->TableData().HitEffectName, at);
    }
};
REGISTER_SKILL(Skill_1003_Attack);

struct Skill_1005_1 final : SkillSequence {  // Gives the player coins.
    int count = Int(0);
    void OnAction(const Cast& c) override {
        // The balance changes only where the player is the local one, while the gain below is
        // shown in either case.
        if (c.Source->Player->IsMine()) c.Source->Player->AddPoint(static_cast<float>(count));
        Screens().ShowGain(c.Source->BoardCenterPosition(), EPointType::Point, static_cast<float>(count));
    }
};
REGISTER_SKILL(Skill_1005_1);

// ---- rare -----------------------------------------------------------------------------------------------------------

struct Skill_2001_1 final : SkillSequence {
    float mult = Mul(0);
    void OnAction(const Cast& c) override {
        auto hit = c.SkillHit(mult);
        float splash = c.Ab(0);
        // The ability is a radius here, not a bonus: 1.5 hits everything within 1.5 of the target
        // position, and 0 leaves a hit on the target alone.
        if (splash > 0)
            c.HitAll(c.Targets(c.TargetPosition, splash), hit);
        else
            c.Hit(c.Target.Get(), hit);
        c.ShowEffect("Fx_2001_Skill", c.TargetPosition, 1);
    }
};
REGISTER_SKILL(Skill_2001_1);

struct Skill_2002_1 final : WideSkill<2> {
    float mult = Mul(0), duration = Val(1);
    void OnAction(const Cast& c) override {
        // Aimed at a point, not at a unit, so monsters that walk away before the impact are
        // missed. `range` and `duration` are read through `this` on landing, so the skill object
        // has to outlive the flight.
        c.ShootAt(c.TargetPosition, c.Projectile(), [=, this, hit = c.SkillHit(mult)](Vec2 at) {
            c.ShowEffect("Fx_2002_Skill", at, range);
            for (UnitBase* unit : c.Targets(at, range)) {
                c.Stun(unit, duration);
                c.Hit(unit, hit);
            }
        });
    }
};
REGISTER_SKILL(Skill_2002_1);

struct Skill_2003_1 final : WideSkill<1> {
    float mult = Mul(0);
    void OnAction(const Cast& c) override {
        c.HitAll(c.Targets(range), c.SkillHit(mult));
        c.ShowForward("Fx_2003_Skill", c.Source->CenterPosition(), c.Source->Status_AttackRange);
    }
};
REGISTER_SKILL(Skill_2003_1);

struct Skill_2004_1 final : WideSkill<1> {  // A damaging web; with the ability, it also slows.
    float mult = Mul(0), interval = Val(2);
    int cycle = Int(3);
    void OnAction(const Cast& c) override {
        AreaParam web = c.Hurting(mult, range, cycle, interval);
        // The slow is as long as the whole web, counted from the moment of entry. With interval
        // 0.5 and 6 cycles it takes 3 seconds, so a monster that enters after 2 stays slowed until
        // second 5.
        float slow = c.Ab(0), seconds = interval * static_cast<float>(cycle);
        if (slow > 0) web.onEnter = [=](UnitBase& unit) { c.Slow(&unit, slow, seconds); };
        c.Area("aoe_2004_1", c.Position(), std::move(web));
    }
};
REGISTER_SKILL(Skill_2004_1);

struct Skill_2005_1 final : WideSkill<2> {  // Damages and stuns the monsters in a line ahead.
    float mult = Mul(0), duration = Val(1), distance = Val(3);
    void OnAction(const Cast& c) override {
        auto hit = c.SkillHit(mult);
        // The box is spanned from the positions stored in the cast, and one hit, made before the
        // loop, serves for all monsters in it.
        for (UnitBase* unit : c.Box(c.SourcePosition, c.TargetPosition, range, distance)) {
            c.Stun(unit, duration);
            c.Hit(unit, hit);
        }
        c.ShowForward("Fx_2005_Skill", c.SourcePosition, c.Source->Status_AttackRange);
    }
};
REGISTER_SKILL(Skill_2005_1);

// ---- epic -----------------------------------------------------------------------------------------------------------

struct Skill_3001_Attack final : SkillSequence {  // Chain lightning through the nearest monsters.
    float mult = Mul(0);
    int count = Int(1);
    void OnAction(const Cast& c) override {
        Cast::Units chain = UnitExtensions::NearestMany(c.Targets(c.Source->Status_AttackRange), c.Position());
        // Clamping to 0 comes before the cast, since a negative count would turn into a huge
        // size_t and keep the whole list. The min keeps resize from padding the chain with null
        // units: 2 monsters and a count of 3 leave 2.
        chain.resize(std::min(chain.size(), static_cast<size_t>(std::max(count, 0))));
        for (size_t i = 0; i < chain.size(); ++i) {
            Vec2 at = chain[i]->CenterPosition();
            c.ShowEffect(c.Projectile(), at);
            // The last monster has no successor to draw a line to, so n monsters get n - 1 lines
            // and chain[i + 1] stays within bounds.
            if (i + 1 == chain.size()) break;
            Vec2 delta = chain[i + 1]->CenterPosition() - at;
            // The line starts at this monster, is turned towards the next one and then stretched
            // to the gap: a delta of (3, 4) gives an x scale of 5.
            auto line = EffectManager::Spawn("Fx_Attack_Line_3001", at, {.lifeTime = 0.2f, .rotation = Degrees(delta)});
            if (line) line->node.SetScale({glm::length(delta), 1});
        }
        // Damage comes after the drawing, so the lines join the places where the monsters stood
        // before this attack.
        c.HitEach(chain, c.Request(DamageNormal, mult));
    }
};
REGISTER_SKILL(Skill_3001_Attack);

struct Skill_3001_1 final : WideSkill<2> {
    float mult = Mul(0), duration = Val(1);
    void OnAction(const Cast& c) override {
        auto hit = c.SkillHit(mult);
        float radius = range * (1 + 0.01f * c.Ab(0));
        for (UnitBase* unit : c.Targets(radius)) {
            c.AddBuff<Debuff_Stun>(unit, duration);
            c.Hit(unit, hit);
        }
        c.ShowEffect("Fx_3001_Skill", c.SourcePosition, radius);
    }
};
REGISTER_SKILL(Skill_3001_1);

struct Skill_3002_1 final : SkillSequence {  // An ice patch on the path that slows and deals damage over time.
    float mult = Mul(0), slow = Val(1), interval = Val(2), range = Val(4);
    int cycle = Int(3);
    void OnAction(const Cast& c) override {
        const PathObject& path = *c.Source->GetPath();
        // A short step along the path gives the direction in which the patch lies. It is added to
        // the position below, because lookPosition is a point and not a direction.
        Vec2 delta = path.GetPosition(c.PathAmount + 0.01f) - path.GetPosition(c.PathAmount);
        // The ability adds seconds, which become extra cycles: (2 + 0.5 * 6) / 0.5 = 10. A
        // remainder is cut off, so 7.4 gives 7. The interval is a divisor and must be above zero
        // in the row.
        auto cycles = static_cast<int>((c.Ab(0) + interval * static_cast<float>(cycle)) / interval);
        AreaParam ice = c.Hurting(mult, range, cycles, interval);
        ice.lookPosition = c.Position() + delta;
        ice.buff = c.Inside<Debuff_Slow>({slow});
        c.Area("aoe_3002_1", c.Position(), std::move(ice));
    }
};
REGISTER_SKILL(Skill_3002_1);

struct Skill_3003_Attack final : SkillSequence {
    float mult = Mul(0);
    void OnAction(const Cast& c) override {
        c.Pierce(c.Projectile(), 3, [hit = c.BasicHit(mult)](UnitBase& unit) { unit.TakeDamage(hit); });
    }
};
REGISTER_SKILL(Skill_3003_Attack);

struct Skill_3003_1 final : WideSkill<1> {  // Hits a cone; the ability adds delayed repeats.
    float mult = Mul(0), angle = Val(2);
    void OnAction(const Cast& c) override {
        auto hit = c.SkillHit(mult);
        // The loop includes the ability's value, so ability 0 still strikes once. Ability 2
        // strikes three times, with delays of 0, 0.3 and 0.6 seconds.
        for (int i = 0; i <= static_cast<int>(c.Ab(0)); ++i) {
            c.After(0.3f * static_cast<float>(i), [=, this] {
                // A unit that has left the field in the meantime loses its remaining repeats. The
                // others search the cone again, in the direction of the cast, so monsters that
                // walked in since are hit too.
                if (!IsValid(c.Source.Get())) return;
                c.HitAll(c.Sector(c.SourcePosition, c.TargetPosition, angle, range), hit);
                c.ShowForward("Fx_3003_Skill", c.SourcePosition, range);
            });
        }
    }
};
REGISTER_SKILL(Skill_3003_1);

struct Skill_3005_Attack final : SkillSequence {
    float mult = Mul(0), chance = Val(1);
    int count = Int(2);
    void OnAction(const Cast& c) override {
        // The ability's arrows are added after the roll and so count either way: with a count of 3
        // and ability 1 the volley is 4 or 2.
        int arrows = (c.Random->NextPercentage() <= chance ? count : 1) + static_cast<int>(c.Ab(0));
        c.Volley(c.Targets(c.Source->Status_AttackRange), arrows, c.Request(DamageNormal, mult));
    }
};
REGISTER_SKILL(Skill_3005_Attack);

struct Skill_3005_2 final : SkillSequence {
    float mult = Mul(0);
    void OnAction(const Cast& c) override {
        c.ShowEffect("Fx_3005_Skill_02", c.Position());
        // The target is resolved after the delay, through the copied cast, but the damage is
        // already fixed at the time of the cast.
        c.After(0.2f, [c, hit = c.SkillHit(mult)] { c.Hit(c.Target.Get(), hit); });
    }
};
REGISTER_SKILL(Skill_3005_2);

struct Skill_3006_1 final : WideSkill<1> {
    float mult = Mul(0);
    void OnAction(const Cast& c) override {
        // Capturing by reference requires that HitEach calls this before it returns. Code that is
        // kept for later, as in After or Shoot, has to copy the cast instead.
        HitEach(c, mult, [&](UnitBase* unit) {
            if (c.Ab(0) > 0) c.Stun(unit, c.Ab(0));
        });
    }
};
REGISTER_SKILL(Skill_3006_1);

struct Skill_3006_Attack final : SkillSequence {  // Area damage, followed by a burn.
    float mult = Mul(0), range = Val(1);
    void OnAction(const Cast& c) override {
        auto request = c.Request(DamageNormal, mult);
        auto hit = request.ToWrapper(c.Seed), again = request.ToWrapper(c.Seed + 1);
        EffectManager::Spawn("Fx_3006_Attack", c.TargetCenterPosition, {.lifeTime = 1});
        for (UnitBase* unit : c.Targets(c.TargetPosition, range)) {
            // The burns come later, when the monster may be gone, so they hold a Ref and not the
            // raw pointer from the list.
            Ref<UnitBase> burning = *unit;
            c.Hit(unit, hit);
            // One burn comes without the ability, after 0.1 seconds. An ability of 2 gives three,
            // at 0.1, 1.1 and 2.1. They share the hit made with the next seed, apart from the
            // first strike's.
            for (float t = 0; t < c.Ab(1) + 1; ++t) c.After(t + 0.1f, [=] { c.Hit(burning.Get(), again); });
        }
    }
};
REGISTER_SKILL(Skill_3006_Attack);

struct Skill_3007_1 final : SkillSequence {
    float mult = Mul(0);
    void OnAction(const Cast& c) override {
        c.Sound("ingame_units_3007_skill_1");
        c.Shoot("projectile_3007_1", c.Target.Get(), [c, hit = c.BasicHit(mult)](Vec2, UnitBase* unit) {
            c.Hit(unit, hit);
            c.Sound("ingame_units_3007_skill_1_hit");
        });
    }
};
REGISTER_SKILL(Skill_3007_1);

struct Skill_3007_2 final : SkillSequence {
    float mult = Mul(0), duration = Val(1);
    void OnAction(const Cast& c) override {
        Monster* target = c.Aimed();
        if (!target) return;
        if (target->BodyController()) c.ShowEffect("Fx_3007_Skill_02", target->BodyController()->GetHeadPos());
        c.Stun(target, duration);
        // Read before the hit, as the target may be dead afterwards.
        bool boss = target->TableData().IsBoss;
        // The hit has to stay on the left of &&. With `boss` first, short-circuiting would spare
        // every ordinary monster the damage.
        if (c.Hit(target, c.SkillHit(mult)).killed && boss) c.Source->Player->AddProfileValue(c.Source->UnitId, 1);
    }
};
REGISTER_SKILL(Skill_3007_2);

}  // namespace
