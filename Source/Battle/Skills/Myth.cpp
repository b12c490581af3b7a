// The skills of myth units, ordered by unit id. Abilities that the player triggers are in Units/MythUnits.cpp.
#include "Battle/Field/Body.h"
#include "Battle/Field/Map.h"
#include "Battle/Units/MythUnits.h"
#include "Engine/Numbers.h"

namespace {

struct Skill_5001_Attack final : SkillSequence {
    float mult = Mul(0), range = Val(1);
    void OnAction(const Cast& c) override { c.HitAll(c.Targets(range), c.SkillHit(mult)); }
};
REGISTER_SKILL(Skill_5001_Attack);

// ---- 5002 -----------------------------------------------------------------------------------------------------------

struct Skill_5002_1 final : WideSkill<2> {
    float mult = Mul(0), duration = Val(1);
    void OnAction(const Cast& c) override {
        HitEach(c, mult, [&](UnitBase* unit) { c.AddBuff<Debuff_5002_Freeze>(unit, duration); });
    }
};
REGISTER_SKILL(Skill_5002_1);

struct Skill_5002_2 final : WideSkill<3> {
    float mult = Mul(0), slow = Mul(1), duration = Val(2);
    void OnAction(const Cast& c) override {
        HitEach(c, mult, [&](UnitBase* unit) { c.AddBuff<Debuff_Slow>(unit, duration, {slow}); });
    }
};
REGISTER_SKILL(Skill_5002_2);

struct Skill_5002_3 final : SkillSequence {  // Strikes random points along the path.
    float mult = Mul(0), pause = Val(2), range = Val(3), pathRange = Val(4);
    int count = Int(1);
    void OnAction(const Cast& c) override {
        auto request = c.Request(DamageSkill, mult);
        float strikes = c.Ab(0) + static_cast<float>(count) + c.Source->Gathered();
        for (int i = 0; strikes > static_cast<float>(i); ++i) {
            Vec2 on = c.Source->GetPath()->GetPosition(
                c.Random->NextFloat(c.PathAmount - pathRange * 0.5f, c.PathAmount + pathRange * 0.5f));
            c.After(pause * static_cast<float>(i),
                    [=, this, at = on + c.Scatter(), hit = request.ToWrapper(c.Seed + i)] {
                        c.ShowEffect("Fx_5002_Skill_03", at, range);
                        c.HitAll(c.Targets(at, range), hit);
                    });
        }
    }
    std::string GetDescription(const PlayerUnit& unit) const override {
        return Describe(unit, {{ESkillParamType::Count, unit.Gathered()}});
    }
};
REGISTER_SKILL(Skill_5002_3);

// ---- 5003: its hits also deal a percentage of the monster's hit points ----------------------------------------------

struct Skill_5003_1 final : SkillSequence {
    float mult = Mul(0);
    void OnAction(const Cast& c) override {
        c.Pierce("projectile_5003_1", 3, [c, mult = mult](UnitBase& unit) {
            if (!c.Source) return;
            UnitDamageWrapper hit = c.SkillHit(mult);
            hit.Damage += c.Source->GetPercentDamage(unit);
            c.Hit(&unit, hit);
        });
    }
};
REGISTER_SKILL(Skill_5003_1);

struct Skill_5003_2 final : SkillSequence {  // Applies a mark that explodes after two seconds.
    float mult = Mul(0), range = Val(1);
    void OnAction(const Cast& c) override {
        if (!c.Aimed()) return;
        for (UnitBase* unit : c.Targets(0))
            unit->Buff().AddReplace<Debuff_Skill_5003>("Debuff_Skill_5003", 2, c.SourceId, {c.Damage(mult), range});
    }
};
REGISTER_SKILL(Skill_5003_2);

struct Skill_5003_3 final : SkillSequence {
    float mult = Mul(0), range = Val(1), interval = Val(2);
    int cycle = Int(3);
    void OnAction(const Cast& c) override {
        auto hitEach = [c, request = c.Request(DamageSkill, mult)](const Cast::Units& inside) {
            int seed = c.Seed;
            for (UnitBase* unit : inside) {
                UnitDamageWrapper hit = request.ToWrapper(seed++);
                int64_t share = c.Source ? c.Source->GetPercentDamage(*unit) : 0;
                hit.Damage = ToWhole<int64_t>(static_cast<float>(share) + static_cast<float>(hit.Damage));
                c.Hit(unit, hit);
            }
        };
        c.Area("aoe_5003_1", c.Position(), {.range = range, .cycle = cycle, .interval = interval, .onCycle = hitEach});
    }
};
REGISTER_SKILL(Skill_5003_3);

// ---- 5004 and its evolved form 5104 ---------------------------------------------------------------------------------

struct Skill_5004_1 final : SkillSequence {
    float mult = Mul(0), range = Val(1);
    void OnAction(const Cast& c) override {
        c.HitAll(c.Targets(range), c.SkillHit(mult));
        Vec2 from = c.Source->BodyController() ? Vec2(c.Source->BodyController()->GetBone("shot").WorldPosition())
                                               : c.SourcePosition;
        Vec2 delta = c.TargetCenterPosition - from;
        EffectManager::Spawn("Fx_5004_Skill_1", from,
                             {.lifeTime = 0.2f, .scale = glm::length(delta), .rotation = Degrees(delta)});
    }
};
REGISTER_SKILL(Skill_5004_1);
using Skill_5104_Attack = Skill_5004_1;
REGISTER_SKILL(Skill_5104_Attack);

struct Skill_5104_1 final : SkillSequence {  // Hits every monster that enters its area.
    float mult = Mul(0), range = Val(1), duration = Val(2);
    void OnAction(const Cast& c) override {
        auto hit = [seed = c.Seed, request = c.Request(DamageSkill, mult)](UnitBase& unit) {
            unit.TakeDamage(request.ToWrapper(seed + unit.ActorId()));
        };
        c.Area("aoe_5104_1", c.SourcePosition, {.range = range, .cycle = 1, .interval = duration, .onEnter = hit});
    }
};
REGISTER_SKILL(Skill_5104_1);

struct Skill_5104_2 final : SkillSequence {
    float mult = Mul(0), range = Val(1), interval = Val(2);
    int cycle = Int(3);
    void OnAction(const Cast& c) override {
        AreaParam rainbow = c.Hurting(mult, range, cycle, interval);
        rainbow.lookPosition = c.TargetPosition;
        c.Area("aoe_5104_2", c.SourcePosition, std::move(rainbow));
    }
};
REGISTER_SKILL(Skill_5104_2);

// ---- 5005 -----------------------------------------------------------------------------------------------------------

using Skill_5005_Ability = AbilitySkill;
REGISTER_SKILL(Skill_5005_Ability);

struct Skill_5005_1 final : SkillSequence {  // Hits twice for half the damage each.
    float mult = Mul(0), range = Val(1);
    void OnAction(const Cast& c) override {
        auto request = c.Request(DamageSkill, mult * 0.5f);
        EffectManager::Spawn(c.SkinEffect(1, "Fx_5005_Skill_01_re"), c.TargetCenterPosition, {.lifeTime = 1});
        for (UnitBase* unit : c.Targets(c.TargetPosition, range)) {
            Ref<UnitBase> bitten = *unit;
            c.Hit(unit, request.ToWrapper(c.Seed));
            c.After(0.5f, [bitten, hit = request.ToWrapper(c.Seed + 1)] { Cast::Hit(bitten.Get(), hit); });
        }
    }
};
REGISTER_SKILL(Skill_5005_1);

struct Skill_5005_2 final : SkillSequence {  // Strikes several points on the path behind the target at once.
    float mult = Mul(0), range = Val(1);
    int count = Int(2);
    void OnAction(const Cast& c) override {
        for (int i = 0; i < count; ++i) {
            Vec2 at = c.Source->GetPath()->GetPosition(c.PathAmount - 0.025f * static_cast<float>(i));
            EffectManager::Spawn(c.SkinEffect(2, "Fx_5005_Skill_02_re"), at);
            c.After(0.5f, [=, this, hit = c.SkillHit(mult)] {
                c.Sound("ingame_units_5005_ultimate");
                c.HitAll(c.Targets(at, range), hit);
            });
        }
    }
};
REGISTER_SKILL(Skill_5005_2);

}  // namespace
