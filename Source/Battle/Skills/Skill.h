// Skills: one short class for each row of the table Skill, found by its name. There is one object of it for all units,
// so it holds nothing but its row's values; what belongs to one use comes as a Cast.
//     struct Skill_4007_1 final : SkillSequence {
//         float mult = Mul(0), range = Val(1);
//         void OnAction(const Cast& c) override {
//             auto hit = c.SkillHit(mult);
//             c.ShootAt(c.TargetPosition, "projectile_Bomb_1", [=, this](Vec2 at) {
//                 c.ShowEffect("Fx_4007_Skill_01", at, range);
//                 c.HitAll(c.Targets(at, range), hit);
//             });
//         }
//     };
//     REGISTER_SKILL(Skill_4007_1);
#pragma once

#include <memory>

#include "Battle/Field/BattleController.h"
#include "Battle/Field/Buffs.h"
#include "Battle/Field/Effects.h"
#include "Battle/Units/Monster.h"
#include "Battle/Units/PlayerUnit.h"
#include "Battle/Units/UnitTexts.h"
#include "Data/Tables/Skills.h"
#include "Data/Well512.h"

struct Cast {  // one use of a skill; copies share its generator, so later steps go on where the first ended
    using Units = std::vector<UnitBase*>;

    const Table::Skill& Row;
    Ref<PlayerUnit> Source;
    int SourceId = 0;
    Ref<Monster> Target;  // none: nobody in particular
    int Seed = 0;
    Vec2 SourcePosition{0, 0}, TargetPosition{0, 0}, TargetCenterPosition{0, 0};
    float PathAmount = 0;
    bool IsHunting = false;
    std::shared_ptr<Well512> Random;

    Cast(const Table::Skill& row, PlayerUnit& source, Monster* target, int seed);

    // ---- hits. They take the source's strength as it is now, whenever they fall
    int64_t Damage(float multiply) const;  // of the source, before anything else adds to it
    UnitDamageContext Request(EDamageType type, float multiply) const;
    UnitDamageWrapper SkillHit(float multiply) const { return Request(DamageSkill, multiply).ToWrapper(Seed); }
    UnitDamageWrapper BasicHit(float multiply = 1, bool isForceCritical = false) const;
    int AttackType() const;  // magical or physical
    static DamageDealt Hit(UnitBase* unit, const UnitDamageWrapper& hit);
    static void HitAll(const Units& units, const UnitDamageWrapper& hit) {
        for (UnitBase* unit : units) Hit(unit, hit);
    }
    // Each rolls for itself whether it is critical.
    void HitEach(const Units& units, const UnitDamageContext& request) const;
    AreaParam Hurting(float multiply, float range, int cycle, float interval) const;  // an area that does so each cycle

    // ---- whom it meets
    Monster* Aimed() const;  // its target while that takes part; null otherwise
    Vec2 Position() const;   // where its row puts it: at the source or at the target
    Vec2 Scatter() const;    // a little to some side, and for both players to the same
    Units Targets(float range) const { return Targets(Position(), range); }
    Units Targets(Vec2 at, float range) const;  // as its row says: whom, and how many
    Units Enemies(Vec2 at, float range) const;  // all of them
    Units Box(Vec2 from, Vec2 to, float width, float length) const;
    Units Sector(Vec2 from, Vec2 to, float degrees, float distance) const;

    // ---- what it does to them, for game seconds; a unit has one of each from this skill
    void Stun(UnitBase* unit, float seconds) const { Buff<Debuff_Stun>(unit, seconds); }
    void Slow(UnitBase* unit, float value, float seconds) const { Buff<Debuff_Slow>(unit, seconds, {value}); }
    void Defense(UnitBase* unit, float value, float seconds) const { Buff<Debuff_Defense>(unit, seconds, {value}); }
    template <class TBuff>
    void Buff(UnitBase* unit, float seconds, const typename TBuff::Param& data = {}) const {
        if (IsValid(unit)) unit->Buff().AddReplace<TBuff>(Row.SkillSpecificName, seconds, SourceId, data);
    }
    template <class TBuff>
    // One more beside others.
    void AddBuff(UnitBase* unit, float seconds, const typename TBuff::Param& data = {}) const {
        if (IsValid(unit)) unit->Buff().Add<TBuff>(seconds, SourceId, data);
    }

    // ---- what it leaves on the field
    const std::string& Projectile() const { return Source->TableData().ProjectileName; }  // that of the unit
    void Shoot(std::string_view projectile, UnitBase* after,
               std::function<void(Vec2 at, UnitBase* hit)> onArrived) const;
    void Volley(const Units& targets, int most, const UnitDamageContext& request) const;
    void ShootAt(Vec2 at, std::string_view projectile, std::function<void(Vec2 at)> onArrived) const;
    void Pierce(std::string_view projectile, float distance, std::function<void(UnitBase&)> onEnter,
                float scale = 1) const;
    AreaObject* Area(std::string_view area, Vec2 at, AreaParam param) const;
    static void After(float seconds, std::function<void()> step) { BattleController::After(seconds, std::move(step)); }

    // ---- how it looks
    static void ShowEffect(std::string_view name, Vec2 at, float range = 0.5f);  // as wide as its range
    void ShowForward(std::string_view name, Vec2 at, float scale) const;         // from there towards the target
    void Sound(std::string_view name) const {
        if (!IsHunting) PlayFieldSound(name, 1);
    }
    std::string SkinEffect(int slot, std::string_view otherwise) const;  // that of the unit's skin

    float Ab(int index) const;  // what the unit's abilities add to its skill
};

class SkillSequence {
  public:
    SkillSequence();  // of the row that is being set up
    virtual ~SkillSequence() = default;

    const Table::Skill& Row;

    virtual bool Condition(const Cast& cast) const;  // by chance
    virtual float GetChance(const Cast& cast) const;
    virtual void OnReadyAction(const Cast&) {}  // when its animation begins
    void Action(const Cast& cast);
    void Release(const Cast& cast);
    virtual float Range() const { return 0; }  // above 0: its effect is so wide
    virtual std::string GetDescription(const PlayerUnit& unit) const { return Describe(unit); }  // with markup

  protected:
    virtual void OnAction(const Cast&) {}
    virtual void OnRelease(const Cast&) {}  // of a skill that lasts as long as its unit

    float Val(size_t index) const { return index < Row.Parameters.size() ? Row.Parameters[index].Value : 0; }
    int Int(size_t index) const { return static_cast<int>(Val(index)); }
    float Mul(size_t index) const;  // 35 is 0.35
    std::string Describe(const PlayerUnit& unit, SkillBonus plus = {}) const;

    // Whoever comes near the unit has the buff until he leaves.
    template <class TBuff>
    void Aura(const Cast& cast, CastFilterType side, float range, const typename TBuff::Param& data) const {
        AreaParam aura{.range = range, .filter = side, .attach = cast.Source.Get()};
        aura.onEnter = [cast, data](UnitBase& unit) { cast.Buff<TBuff>(&unit, 0, data); };
        aura.onExit = [this](UnitBase& unit) { unit.Buff().EndBuffObject(Row.SkillSpecificName); };
        cast.Area("aoe_default", cast.SourcePosition, std::move(aura));
    }
};

template <size_t RangeIndex>  // a skill whose row says how wide it is
struct WideSkill : SkillSequence {
    float range = Val(RangeIndex);
    float Range() const override { return range; }

    // Everybody in range is hit, after what else happens to him.
    template <class F>
    void HitEach(const Cast& c, float mult, F&& also) const {
        auto hit = c.SkillHit(mult);
        for (UnitBase* unit : c.Targets(range)) {
            also(unit);
            c.Hit(unit, hit);
        }
    }
};

class SkillController {
  public:
    static void Initialize();  // once the tables have been read; throws when a row names no class
    static SkillSequence* Find(int skillId);
    static std::unique_ptr<SkillSequence> Create(const Table::Skill& row);  // none when it names no class
    static std::vector<std::string_view> ClassNames();

    static bool CheckSkill(const Cast& cast);
    static bool RunSkill(const Cast& cast);  // if its condition holds
};

namespace skill {
using Make = std::unique_ptr<SkillSequence> (*)();
struct Registration {
    Registration(std::string_view name, Make make);
};
}  // namespace skill
#define REGISTER_SKILL(Class)                               \
    static const ::skill::Registration Class##Registration( \
        #Class, []() -> std::unique_ptr<SkillSequence> { return std::make_unique<Class>(); })
