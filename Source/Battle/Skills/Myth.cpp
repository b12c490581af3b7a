// The skills of myth units, ordered by unit id. Abilities that the player triggers are in the units' classes.
#include "Battle/Field/Board.h"
#include "Battle/Field/Body.h"
#include "Battle/Field/Map.h"
#include "Battle/Rules/BoardController.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/UnitSpawnHelper.h"
#include "Battle/Units/MythUnits.h"
#include "Battle/Units/PlayerUnit_5010.h"
#include "Battle/Units/PlayerUnit_5011.h"
#include "Battle/Units/PlayerUnit_5012.h"
#include "Battle/Units/PlayerUnit_5013.h"
#include "Data/Tables/Collection.h"
#include "Data/Tables/Monsters.h"
#include "Engine/Numbers.h"

namespace {

// A unit's row selects both its class and its skills, so a skill may rely on the class of its source.
template <class T>
T& SourceOf(const Cast& c) {
    // A cast to a reference throws std::bad_cast when the class does not fit, so a wrong pairing
    // in the tables shows up at once instead of as a null pointer.
    return dynamic_cast<T&>(*c.Source);
}

struct Skill_5001_Attack final : SkillSequence {
    float mult = Mul(0), range = Val(1);
    // Although it is an attack, it deals its damage through SkillHit and not through BasicHit, and
    // takes its radius from the row instead of the unit's attack range.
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
    // Unlike in Skill_SlowDamage, the slow is read as a multiplier, so the two rows write the same
    // kind of number differently.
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
        // Ability, row and gathered amount are added up as a float. The loop runs while the sum is
        // above i, so a fraction still gives a strike: 4.5 makes five, at i = 0 to 4.
        float strikes = c.Ab(0) + static_cast<float>(count) + c.Source->Gathered();
        for (int i = 0; strikes > static_cast<float>(i); ++i) {
            // Picks a point within half of pathRange before or behind the target: an amount of 0.5
            // and a pathRange of 0.2 give 0.4 to 0.6. It is drawn at the cast, so the delays do
            // not affect the order of the random numbers.
            Vec2 on = c.Source->GetPath()->GetPosition(
                c.Random->NextFloat(c.PathAmount - pathRange * 0.5f, c.PathAmount + pathRange * 0.5f));
            // The strikes follow each other at intervals of `pause`, each with its own seed. The
            // monsters around the point are searched only when it strikes.
            c.After(pause * static_cast<float>(i),
                    [=, this, at = on + c.Scatter(), hit = request.ToWrapper(c.Seed + i)] {
                        c.ShowEffect("Fx_5002_Skill_03", at, range);
                        c.HitAll(c.Targets(at, range), hit);
                    });
        }
    }
    // Passes the gathered amount on under Count, so that the text can reflect the same extra
    // strikes that OnAction adds.
    std::string GetDescription(const PlayerUnit& unit) const override {
        return Describe(unit, {{ESkillParamType::Count, unit.Gathered()}});
    }
};
REGISTER_SKILL(Skill_5002_3);

// ---- 5003: its hits also deal a percentage of the monster's hit points ----------------------------------------------

struct Skill_5003_1 final : SkillSequence {
    float mult = Mul(0);
    void OnAction(const Cast& c) override {
        // A fallback hit is made at the launch, because the projectile may outlive its unit.
        c.Pierce("projectile_5003_1", 3, [c, mult = mult, atLaunch = c.SkillHit(mult)](UnitBase& unit) {
            // While the unit exists, the hit is made anew for each monster pierced, and the share
            // of that monster's hit points is added to it. Once the unit is gone, the launch
            // damage is dealt without a share.
            UnitDamageWrapper hit = c.Source ? c.SkillHit(mult) : atLaunch;
            if (c.Source) hit.Damage += c.Source->GetPercentDamage(unit);
            c.Hit(&unit, hit);
        });
    }
};
REGISTER_SKILL(Skill_5003_1);

struct Skill_5003_2 final : SkillSequence {  // Applies a mark that explodes after two seconds.
    float mult = Mul(0), range = Val(1);
    void OnAction(const Cast& c) override {
        if (!c.Aimed()) return;
        // The mark carries damage worked out now, not at the explosion. It is replaced by name, so
        // marking a monster again does not leave two marks on it.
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
            // Starts from the cast's seed again in every cycle and goes up by one per monster, so
            // a monster's seed depends on its place in the list.
            int seed = c.Seed;
            for (UnitBase* unit : inside) {
                UnitDamageWrapper hit = request.ToWrapper(seed++);
                // The share needs the living unit, as it is asked for per monster. Without it the
                // area goes on with its plain skill damage.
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
        // A unit may have no body, and the beam then starts at its stored position instead of at
        // the bone.
        Vec2 from = c.Source->BodyController() ? Vec2(c.Source->BodyController()->GetBone("shot").WorldPosition())
                                               : c.SourcePosition;
        Vec2 delta = c.TargetCenterPosition - from;
        // The effect is scaled by the distance and turned to the target, so that it reaches
        // exactly that far: a delta of (3, 4) gives a scale of 5.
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
        // Adding the monster's ActorId gives each one its own seed, whatever the order in which
        // they enter. The cast itself is not captured, so the area's damage needs nothing from the
        // unit later.
        auto hit = [seed = c.Seed, request = c.Request(DamageSkill, mult)](UnitBase& unit) {
            unit.TakeDamage(request.ToWrapper(seed + unit.ActorId()));
        };
        // One cycle as long as `duration` keeps the area alive for that time. The damage hangs on
        // onEnter, so the cycle itself deals none.
        c.Area("aoe_5104_1", c.SourcePosition,
               {.range = c.Reach(c.SourcePosition, range), .cycle = 1, .interval = duration, .onEnter = hit});
    }
};
REGISTER_SKILL(Skill_5104_1);

struct Skill_5104_2 final : SkillSequence {
    float mult = Mul(0), range = Val(1), interval = Val(2);
    int cycle = Int(3);
    void OnAction(const Cast& c) override {
        AreaParam rainbow = c.Hurting(mult, c.Reach(c.SourcePosition, range), cycle, interval);
        rainbow.lookPosition = c.TargetPosition;
        c.Area("aoe_5104_2", c.SourcePosition, std::move(rainbow));
    }
};
REGISTER_SKILL(Skill_5104_2);

// ---- 5005 -----------------------------------------------------------------------------------------------------------

struct Skill_5005_1 final : SkillSequence {  // Hits twice for half the damage each.
    float mult = Mul(0), range = Val(1);
    void OnAction(const Cast& c) override {
        // Both hits come from this request, so a multiplier of 3 is dealt as 1.5 and 1.5, with a
        // seed for each.
        auto request = c.Request(DamageSkill, mult * 0.5f);
        EffectManager::Spawn(c.SkinEffect(1, "Fx_5005_Skill_01_re"), c.TargetCenterPosition, {.lifeTime = 1});
        for (UnitBase* unit : c.Targets(c.TargetPosition, range)) {
            // The second hit goes to the monsters found now, even if they have left the area by
            // then. The Ref is there because half a second is enough for one to disappear.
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
            // The first point is the target's own place, and the others lie further back: at an
            // amount of 0.5, three strikes fall at 0.5, 0.475 and 0.45.
            Vec2 at = c.Source->GetPath()->GetPosition(c.PathAmount - 0.025f * static_cast<float>(i));
            EffectManager::Spawn(c.SkinEffect(2, "Fx_5005_Skill_02_re"), at);
            // The effect starts half a second before the damage. All points wait equally long, so
            // they strike together, and a monster within reach of two points is hit by both.
            c.After(0.5f, [=, this, hit = c.SkillHit(mult)] {
                c.Sound("ingame_units_5005_ultimate");
                c.HitAll(c.Targets(at, range), hit);
            });
        }
    }
};
REGISTER_SKILL(Skill_5005_2);

// ---- 5006 and the dragon 5106 that it hatches into ------------------------------------------------------------------

constexpr std::string_view DragonMouth = "Shot2";

struct Skill_5006_Ability final : SkillSequence {
    float chance = Val(0);
    // The ability is added straight to the row's chance, and Hatch gets the cast's seed along with
    // the sum. What follows is up to the unit's class.
    void OnAction(const Cast& c) override { SourceOf<PlayerUnit_5006>(c).Hatch(c.Seed, chance + c.Ab(0)); }
};
REGISTER_SKILL(Skill_5006_Ability);

struct Skill_5106_1 final : SkillSequence {  // A fireball.
    float mult = Mul(0), range = Val(1);
    void OnAction(const Cast& c) override {
        auto explode = [c, this, hit = c.SkillHit(mult)](Vec2 at, UnitBase*) {
            c.ShowEffect("Fx_5106_Skill_01_Hit", at, range);
            c.HitAll(c.Targets(at, range), hit);
            c.Sound("ingame_units_5106_skill_2");
        };
        c.Sound("ingame_units_5106_skill_1");
        // Calls BattleController directly because the fireball has to leave from the mouth. It is
        // aimed at a point, so it explodes there whether or not the target has moved on.
        BattleController::Shoot(*c.Source, c.Projectile(), c.Source->AttackShotPos(DragonMouth),
                                {.aim = c.TargetPosition, .onArrived = explode});
    }
};
REGISTER_SKILL(Skill_5106_1);

struct Skill_5106_2 final : SkillSequence {  // A breath of fire sweeps along the path and leaves it burning.
    float mult = Mul(0), range = Val(1), spreadSeconds = Val(2), burnMult = Mul(3), interval = Val(5);
    int cycle = Int(6);
    float breathSeconds = Val(7), pathRange = Val(8);

    // Neither call waits for the other: the breath and the fires start together, and their pace is
    // set separately by breathSeconds and spreadSeconds.
    void OnAction(const Cast& c) override {
        Breathe(c);
        Ignite(c);
    }

    void Breathe(const Cast& c) const {
        // Read once, so the flame keeps this origin for the whole breath even if the body moves.
        Vec2 mouth = c.Source->AttackShotPos(DragonMouth);
        auto flame = EffectManager::Spawn("Fx_5106_Skill_03", mouth, {.lifeTime = breathSeconds});
        auto scorch = [hit = c.SkillHit(mult)](UnitBase& unit) { unit.TakeDamage(hit); };
        // The area exists exactly as long as the breath, as a single cycle. A monster is scorched
        // when the moving beam reaches it, not again and again while it stands inside.
        auto beam = c.Area("aoe_5106_1", c.SourcePosition,
                           {.range = range, .cycle = 1, .interval = breathSeconds, .onEnter = scorch});
        // Moves the end of the beam along the path. With a pathRange of 0.4, a progress of 0.5
        // aims 0.2 beyond the target's place.
        BattleController::During(breathSeconds, [=, this, path = c.Source->GetPath()](float progress) {
            if (!c.Source) return;
            Vec2 end = path->GetPosition(c.PathAmount + progress * pathRange);
            // Beam and flame are checked separately, since either may be missing while the other
            // is still to be moved.
            if (beam) beam->Aim(end);
            if (flame) {
                flame->node.SetWorldRotation(Degrees(end - mouth));
                // The flame is stretched along x to end where the beam does, and y keeps its value
                // so that it does not get thicker.
                flame->node.SetScale({glm::distance(mouth, end), flame->node.Scale().y});
            }
            // The body keeps facing the place where the sweep began; the flame alone follows the
            // moving end.
            c.Source->Look(path->GetPosition(c.PathAmount));
        });
    }

    void Ignite(const Cast& c) const {
        // A float, so that the divisions below are not cut to whole numbers. With a pathRange of
        // 0.5 and a spreadSeconds of 2, the fires lie 0.05 apart and start 0.2 seconds after each
        // other.
        constexpr float Fires = 10;
        // The seed is mixed with the monster's own, so its hit does not depend on its place in the
        // list. The request is copied, as the fires burn long after this method has returned.
        auto burn = [seed = c.Seed, request = c.Request(DamageSkill, burnMult)](const Cast::Units& inside) {
            for (UnitBase* unit : inside)
                Cast::Hit(unit, request.ToWrapper(UnitSpawnHelper::Offset(seed, unit->Seed())));
        };
        for (float i = 0; i < Fires; ++i) {
            Vec2 at = c.Source->GetPath()->GetPosition(c.PathAmount + pathRange / Fires * i);
            c.After(spreadSeconds / Fires * i, [=, this] {
                // Fires that are still waiting when the dragon goes are not lit. Those already
                // burning are not touched by this check.
                if (c.Source)
                    c.Area("aoe_5106_2", at, {.range = range, .cycle = cycle, .interval = interval, .onCycle = burn});
            });
        }
    }
};
REGISTER_SKILL(Skill_5106_2);

// ---- 5007 and 5008 --------------------------------------------------------------------------------------------------

struct Skill_5007_1 final : SkillSequence {  // Takes a monster out of the match for special points.
    float points = Val(0);
    // Aimed() is tested first, since there may be no monster to ask about IsBoss.
    static bool CanTake(const Cast& c) { return c.Aimed() && !c.Aimed()->TableData().IsBoss; }
    bool Condition(const Cast& c) const override { return SkillSequence::Condition(c) && CanTake(c); }
    void OnAction(const Cast& c) override {
        // Condition has asked the same, but the target may have died or changed between the start
        // of the cast and this moment, and then no points may be given.
        if (!CanTake(c)) return;
        Vec2 at = c.Target->CenterPosition();
        c.ShowEffect("Fx_5007_Skill_01_re", at, 1);
        // The ability is the chance of one extra point: with ability 30, a roll of 30 or less
        // turns 2 points into 3.
        float gain = c.Random->NextPercentage() <= c.Ab(0) ? points + 1 : points;
        c.Source->Player->AddProfileValue(c.Source->UnitId, static_cast<int>(gain));
        c.Source->Player->AddSpecialPoint(gain);
        Screens().ShowGain(at, EPointType::SpecialPoint, gain);
        // Comes last, after the position for the effects has been read and the points have been
        // given.
        c.Target->TakeAway();
    }
};
REGISTER_SKILL(Skill_5007_1);

struct Skill_5008_2 final : WideSkill<1> {  // A kill calls a helper onto the board.
    float mult = Mul(0);
    void OnAction(const Cast& c) override {
        // Everything below needs a kill; a monster that survives has just taken the damage.
        if (!c.Hit(c.Aimed(), c.SkillHit(mult)).killed) return;
        // The player is taken from the source now, so the delayed call does not depend on the unit
        // still being there. Detach lets the task run on without anyone awaiting it.
        c.After(0.5f, [c, player = c.Source->Player.Get()] { CallHelper(c, player).Detach(); });
    }
    // The parameters are taken by value because a coroutine goes on after its caller has returned.
    // References to the lambda's captures would dangle after the co_await.
    static Task<> CallHelper(Cast c, Ref<NetPlayer> player) {
        // Checked after the delay and not at the kill, because the board may have filled up or the
        // battle ended in that half second.
        if (!player || player->IsFull() || InGameController::Instance()->IsEnd) co_return;
        Ref<PlayerUnit> helper =
            co_await UnitSpawnHelper::SpawnPlayer(*player, BoardController::Helper, {.showTrail = false});
        // The spawn may bring no unit, and the helper may be gone again by the time the task
        // resumes, so nothing is shown without one.
        if (!helper) co_return;
        c.Sound("ingame_units_5008_call");
        EffectManager::Spawn("Fx_5108_Spawn", helper->BoardCenterPosition());
    }
};
REGISTER_SKILL(Skill_5008_2);

// ---- 5009 and its transformed form 5109 -----------------------------------------------------------------------------

struct Skill_5009_1 final : WideSkill<1> {  // Hits twice; with the ability it stuns in between.
    float mult = Mul(0);
    void OnAction(const Cast& c) override {
        c.HitAll(c.Targets(range), c.SkillHit(mult));
        // A second, separate round: the range is searched again, and the ability's value is the
        // stun in seconds, with 0 meaning none.
        HitEach(c, mult, [&](UnitBase* unit) {
            if (c.Ab(0) > 0) c.Stun(unit, c.Ab(0));
        });
    }
};
REGISTER_SKILL(Skill_5009_1);

struct Skill_5009_2 final : WideSkill<4> {  // A fire on the path that slows the monsters inside.
    float mult = Mul(0), slow = Val(1), interval = Val(2);
    int cycle = Int(3);
    void OnAction(const Cast& c) override {
        AreaParam fire = c.Hurting(mult, range, cycle, interval);
        fire.buff = c.Inside<Debuff_Slow>({slow});
        // Placed on the path itself at the target's amount, so the fire lies where the monsters
        // walk.
        c.Area(c.SkinEffect(2, "aoe_5009"), c.Source->GetPath()->GetPosition(c.PathAmount), std::move(fire));
    }
};
REGISTER_SKILL(Skill_5009_2);

struct Skill_5109_Attack final : SkillSequence {  // A volley of blows, each at a random monster in range.
    float mult = Mul(0), range = Val(2);
    int count = Int(1);
    bool Condition(const Cast& c) const override { return SkillSequence::Condition(c) && c.Aimed(); }
    void OnAction(const Cast& c) override {
        const auto* skin = Table::UnitSkin::Get(c.Source->curSkinId);
        // A pointer to the name, not a copy, goes into the delayed blows, so the string has to
        // stay alive until the last one. Without a skin row the normal projectile is used.
        const std::string* effect = skin ? &skin->ProjectileName : &c.Projectile();
        auto hit = c.BasicHit(mult);
        Cast::Units pool = c.Targets(range);
        // Stops as soon as nobody in the pool is valid, which also covers an empty pool, from
        // which nothing could be picked.
        for (int i = 0; i < count && std::ranges::any_of(pool, IsValid); ++i) {
            // Drawn with the seed plus i, and with the whole pool each time, so one monster may
            // take several blows.
            Ref<UnitBase> picked = RandomExtensions::Random(pool, c.Seed + i);
            // The spacing is tied to the attack: with AttackSpeed() at 1 the blows fall at 0, 0.15
            // and 0.3 seconds, and a larger value spreads them further apart.
            c.After(c.Source->AttackSpeed() * 0.15f * static_cast<float>(i), [=] {
                // A monster that is gone by now loses its blow, which is not passed on to another
                // one.
                if (!IsValid(picked.Get())) return;
                EffectManager::Spawn(*effect, picked->Position());
                picked->TakeDamage(hit);
            });
        }
    }
};
REGISTER_SKILL(Skill_5109_Attack);

struct Skill_5109_1 final : SkillSequence {
    float mult = Mul(0), interval = Val(1), range = Val(3);
    int cycle = Int(2);
    void OnAction(const Cast& c) override {
        c.Area(c.SkinEffect(2, "aoe_5109_1"), c.Position(), c.Hurting(mult, range, cycle, interval));
    }
};
REGISTER_SKILL(Skill_5109_1);

// ---- 5010 -----------------------------------------------------------------------------------------------------------

struct Skill_5010_1 final : WideSkill<1> {  // A swing through a sector.
    float mult = Mul(0), angle = Val(2);
    void OnAction(const Cast& c) override {
        constexpr int GoldenBody = 4;
        c.HitAll(c.Sector(c.SourcePosition, c.TargetPosition, angle, range), c.SkillHit(mult));
        // The look of the swing follows the body at the unit's level: an AnimationIndex of 4 or
        // more takes the second effect. The damage is the same for both.
        bool isGolden = SourceOf<PlayerUnit_5010>(c).LevelTableData().AnimationIndex >= GoldenBody;
        c.ShowForward(isGolden ? "Fx_5010_Skill_01_2" : "Fx_5010_Skill_01_1", c.SourcePosition, range);
    }
};
REGISTER_SKILL(Skill_5010_1);

struct Skill_5010_2 final : SkillSequence {  // A swing that knocks the monsters it kills off the field.
    float mult = Mul(0), range = Val(1), angle = Val(2);
    void OnAction(const Cast& c) override {
        auto hit = c.SkillHit(mult);
        for (UnitBase* unit : c.Sector(c.SourcePosition, c.TargetPosition, angle, range)) {
            c.Hit(unit, hit);
            auto* monster = dynamic_cast<Monster*>(unit);
            // Has to follow the hit, as it asks whether the monster is dead. Mine() keeps the call
            // to the monster's owner, so that it is not sent by every client that runs the skill.
            if (monster && monster->Mine() && !monster->IsLife()) monster->Rpc_Homerun(Ref<UnitBase>(*c.Source));
        }
    }
};
REGISTER_SKILL(Skill_5010_2);

// ---- 5011 -----------------------------------------------------------------------------------------------------------

struct Skill_5011_Attack final : SkillSequence {
    float mult = Mul(0);
    bool Condition(const Cast& c) const override { return SkillSequence::Condition(c) && c.Aimed(); }
    void OnAction(const Cast& c) override {
        // The target may have been lost since Condition. Leaving before ReleaseArrow means that no
        // arrow is released without something to shoot at.
        if (!c.Aimed()) return;
        auto& archer = SourceOf<PlayerUnit_5011>(c);
        auto [isRoll, isGold] = archer.ReleaseArrow(c.Target->ActorId());
        // The bonuses add up and do not multiply: a multiplier of 1, a roll bonus of 0.5 and a
        // gold bonus of 2 make 3.5 when both apply.
        float total =
            mult + (isRoll ? archer.ForwardRollDamageMultiply() : 0) + (isGold ? archer.GoldArrowDamageMultiply() : 0);
        float stun = isRoll ? archer.ForwardRollStunAbilityValue() : 0;
        const char* effect = !isGold ? "Fx_Hit_01" : archer.IsRunningActiveBuff() ? "Fx_5011_hit_02" : "Fx_5011_hit_01";
        // Stun, effect and damage are settled at the launch and copied, so the arrow keeps its
        // kind even if the archer's state changes during the flight.
        auto arrive = [c, stun, effect, hit = c.BasicHit(total)](Vec2 at, UnitBase* unit) {
            if (stun > 0) c.Stun(unit, stun);
            c.Hit(unit, hit);
            EffectManager::Spawn(effect, at);
        };
        // Goes past c.Shoot because the projectile and its starting point depend on the kind of
        // arrow.
        BattleController::Shoot(archer, archer.GetProjectileName(isGold), archer.GetShotPosition(isGold),
                                {.target = c.Aimed(), .onArrived = arrive});
    }
};
REGISTER_SKILL(Skill_5011_Attack);

struct Skill_5011_Active final : SkillSequence {
    float damage = Mul(0), speed = Mul(1), duration = Val(2);
    void OnAction(const Cast& c) override {
        // Uses the name that the unit's class holds, so skill and class mean the same buff.
        // Casting again replaces it and does not stack.
        c.Source->Buff().AddReplace<Buff_5011_Active>(PlayerUnit_5011::ActiveBuff, duration, c.SourceId,
                                                      {damage, speed});
    }
};
REGISTER_SKILL(Skill_5011_Active);

// ---- 5012 -----------------------------------------------------------------------------------------------------------

using Skill_5012_Ability = SkillSequence;  // Only a description.
REGISTER_SKILL(Skill_5012_Ability);

struct Skill_5012_1 final : SkillSequence {  // Throws earth that slows the monsters where it lands.
    float mult = Mul(0), range = Val(1), slow = Val(2), duration = Val(3);
    void OnReadyAction(const Cast& c) override { c.Sound("ingame_units_common_skill"); }
    void OnAction(const Cast& c) override {
        // Range, slow and duration are read through `this` at the landing, the damage was fixed at
        // the throw, and the monsters are those near the landing point.
        c.ShootAt(c.TargetPosition, "projectile_5012_1_1", [c, this, hit = c.SkillHit(mult)](Vec2 at) {
            c.ShowEffect("Fx_5012_Skill_01", at, range);
            c.Sound("ingame_units_tolvar_skill_03");
            for (UnitBase* unit : c.Targets(at, range)) {
                c.Slow(unit, slow, duration);
                c.Hit(unit, hit);
            }
        });
    }
};
REGISTER_SKILL(Skill_5012_1);

struct Skill_5012_2 final : SkillSequence {  // Marks a cell to dig in, if possible one that no other digger has marked.
    // A negative index means that no cell is marked, so a digger gets one cell at a time. The base
    // condition is not consulted here, unlike in the other skills that override it.
    bool Condition(const Cast& c) const override { return SourceOf<PlayerUnit_5012>(c).ExcavationCellIndex < 0; }
    void OnReadyAction(const Cast& c) override {
        SourceOf<PlayerUnit_5012>(c).PlayActionTextAnim(EUnitAnimation::Skill_2);
        c.Sound("ingame_units_tolvar_ultimate_01");
    }
    void OnAction(const Cast& c) override {
        const NetPlayer& player = *c.Source->Player.Get();
        std::vector<int> others;
        for (const BoardCellObject* cell : player.Board()->GetAllBoardCell()) {
            if (cell->CellIndex != c.Source->CellIndex) others.push_back(cell->CellIndex);
        }
        // Starts with all cells but the digger's own and then drops those that any of the player's
        // diggers has marked. With cells 0 to 3, standing on 0 and 2 marked elsewhere, 1 and 3 are
        // left.
        std::vector<int> unmarked = others;
        for (const PlayerUnit* unit : player.Units()) {
            if (auto* digger = dynamic_cast<const PlayerUnit_5012*>(unit))
                std::erase(unmarked, digger->ExcavationCellIndex.Get());
        }
        // With no other cell there is nothing to pick from, and the unit stays unmarked.
        if (others.empty()) return;
        // If every cell is marked already, it shares one with another digger rather than going
        // without. The cast's seed makes the choice.
        SourceOf<PlayerUnit_5012>(c).SetExtractionField(
            RandomExtensions::Random(unmarked.empty() ? others : unmarked, c.Seed));
    }
};
REGISTER_SKILL(Skill_5012_2);

// ---- 5013 -----------------------------------------------------------------------------------------------------------

struct ChargingSkill : SkillSequence {  // Gains energy, in the normal form only.
    float energy = Val(0);
    bool Condition(const Cast& c) const override {
        return SkillSequence::Condition(c) && !SourceOf<PlayerUnit_5013>(c).IsChanged;
    }
    void Charge(const Cast& c) const {
        auto& unit = SourceOf<PlayerUnit_5013>(c);
        // The limit is tested before adding, and the amount is not trimmed here: at 95 of 100, an
        // energy of 10 is handed over in full.
        if (unit.Energy() < PlayerUnit_5013_Energy::Max()) unit.AddEnergy(energy);
    }
};

struct Skill_5013_Ability final : ChargingSkill {
    void OnAction(const Cast& c) override { Charge(c); }
};
REGISTER_SKILL(Skill_5013_Ability);

struct Skill_5013_1 final : ChargingSkill {
    // Column 0 is taken by the energy of ChargingSkill, so the multiplier is in column 1.
    float mult = Mul(1);
    void OnReadyAction(const Cast& c) override {
        c.Sound("ingame_units_5013_skill_01");
        // The parity of the seed picks one of two sounds, so the choice is settled with the cast
        // and needs no further random number.
        c.Sound(c.Seed % 2 ? "ingame_units_5013_skill_03" : "ingame_units_5013_skill_02");
        EffectManager::Spawn("Fx_5013_Skill_01", c.Source->CenterPosition(),
                             {.lifeTime = 1, .rotation = Degrees(c.TargetCenterPosition - c.SourcePosition)});
        // Charged on the ready step, so the energy is gained even when OnAction finds the target
        // gone and returns without a hit.
        Charge(c);
    }
    void OnAction(const Cast& c) override {
        if (!c.Aimed()) return;
        c.Hit(c.Aimed(), c.SkillHit(mult));
        EffectManager::Spawn("Fx_5013_Skill_01_02", c.TargetCenterPosition);
    }
};
REGISTER_SKILL(Skill_5013_1);

struct Skill_5013_Attack final : SkillSequence {  // In the changed form it spends energy on an area hit.
    float cost = Val(0), mult = Mul(1), range = Val(2);
    void OnAction(const Cast& c) override {
        auto& unit = SourceOf<PlayerUnit_5013>(c);
        // The normal form makes a plain attack and leaves the energy alone; gaining it is left to
        // the charging skills, which in turn stop in the changed form.
        if (!unit.IsChanged) {
            c.Hit(c.Aimed(), c.BasicHit());
            return;
        }
        c.HitAll(c.Targets(c.TargetPosition, range), c.SkillHit(mult));  // The energy that it spends still counts.
        c.ShowEffect("Fx_5013_Skill_02", c.TargetPosition, range);
        c.Sound("ingame_units_5013_ultimate_03");
        // Must stay after the area hit, or that hit would be worked out with less energy.
        unit.AddEnergy(-cost);
        // The cost is not checked beforehand: with 5 left and a cost of 10 the attack still lands
        // in full, and then the unit turns back.
        if (unit.Energy() <= 0) unit.Rpc_ProcessFormChange(false);
    }
};
REGISTER_SKILL(Skill_5013_Attack);

}  // namespace
