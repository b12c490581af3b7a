// Each row of the Skill table names a short class that implements it. All units share one instance per row, so it holds
// only the row's values; the state of one use is passed in as a Cast.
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

struct Cast {  // One use of a skill. Copies share the generator, so delayed steps continue its sequence.
    using Units = std::vector<UnitBase*>;

    const Table::Skill& Row;
    Ref<PlayerUnit> Source;
    int SourceId = 0;
    Ref<Monster> Target;  // Null for an untargeted cast.
    int Seed = 0;
    Vec2 SourcePosition{0, 0}, TargetPosition{0, 0}, TargetCenterPosition{0, 0};
    float PathAmount = 0;
    bool IsHunting = false;
    std::shared_ptr<Well512> Random;

    Cast(const Table::Skill& row, PlayerUnit& source, Monster* target, int seed);

    // ---- damage, computed from the source's current stats even if it lands later
    int64_t Damage(float multiply) const;  // The source's attack damage times `multiply`, without modifiers.
    UnitDamageContext Request(EDamageType type, float multiply) const;
    UnitDamageWrapper SkillHit(float multiply) const { return Request(DamageSkill, multiply).ToWrapper(Seed); }
    UnitDamageWrapper BasicHit(float multiply = 1, bool isForceCritical = false) const;
    int AttackType() const;  // Magical or Physical.
    static DamageDealt Hit(UnitBase* unit, const UnitDamageWrapper& hit);
    static void HitAll(const Units& units, const UnitDamageWrapper& hit) {
        for (UnitBase* unit : units) Hit(unit, hit);
    }
    // Rolls a critical hit separately for each unit.
    void HitEach(const Units& units, const UnitDamageContext& request) const;
    // An area that calls HitEach every cycle.
    AreaParam Hurting(float multiply, float range, int cycle, float interval) const;

    // ---- targeting
    Monster* Aimed() const;  // The target if it is still valid, or null.
    Vec2 Position() const;   // The source's or the target's position, as the row says.
    Vec2 Scatter() const;    // A small random offset that matches on both peers.
    // The range from `from` that includes the monster at which the skill is cast. A unit may attack from further away
    // than its skills' ranges, most of all on the hunt, so a range around the source always has to pass through this.
    float Reach(Vec2 from, float range) const;
    Units Targets(float range) const { return Targets(Position(), Reach(Position(), range)); }
    Units Targets(Vec2 at, float range) const;  // Filtered by the row's target type and range type.
    // At most `most` of the units found: first the monster at which the skill is cast, and then the oldest.
    Units AimedFirst(const UnitsFound& found, size_t most) const;
    // These two reach at least to the target.
    Units Box(Vec2 from, Vec2 to, float width, float length) const;
    Units Sector(Vec2 from, Vec2 to, float degrees, float distance) const;

    // ---- buffs, with durations in game seconds. A unit holds one buff per skill name
    void Stun(UnitBase* unit, float seconds) const { Buff<Debuff_Stun>(unit, seconds); }
    void Slow(UnitBase* unit, float value, float seconds) const { Buff<Debuff_Slow>(unit, seconds, {value}); }
    void Defense(UnitBase* unit, float value, float seconds) const { Buff<Debuff_Defense>(unit, seconds, {value}); }
    template <class TBuff>
    void Buff(UnitBase* unit, float seconds, const typename TBuff::Param& data = {}) const {
        if (IsValid(unit)) unit->Buff().AddReplace<TBuff>(Row.SkillSpecificName, seconds, SourceId, data);
    }
    // For AreaParam::buff. Areas of one skill give the same buff.
    template <class TBuff>
    BuffGift Inside(const typename TBuff::Param& data) const {
        return BuffModule::OfArea<TBuff>(Row.SkillSpecificName, SourceId, data);
    }
    // Adds an independent buff instead of replacing one.
    template <class TBuff>
    void AddBuff(UnitBase* unit, float seconds, const typename TBuff::Param& data = {}) const {
        if (IsValid(unit)) unit->Buff().Add<TBuff>(seconds, SourceId, data);
    }

    // ---- projectiles, areas and delays
    const std::string& Projectile() const { return Source->TableData().ProjectileName; }  // The unit's default.
    void Shoot(std::string_view projectile, UnitBase* after,
               std::function<void(Vec2 at, UnitBase* hit)> onArrived) const;
    void Volley(const Units& targets, int most, const UnitDamageContext& request) const;
    void ShootAt(Vec2 at, std::string_view projectile, std::function<void(Vec2 at)> onArrived) const;
    void Pierce(std::string_view projectile, float distance, std::function<void(UnitBase&)> onEnter,
                float scale = 1) const;
    PooledRef<AreaObject> Area(std::string_view area, Vec2 at, AreaParam param) const;
    static void After(float seconds, std::function<void()> step) { BattleController::After(seconds, std::move(step)); }

    // ---- effects and sounds
    static void ShowEffect(std::string_view name, Vec2 at, float range = 0.5f);  // Scaled to the range.
    void ShowForward(std::string_view name, Vec2 at, float scale) const;         // Rotated towards the target.
    void Sound(std::string_view name) const {
        if (!IsHunting) PlayFieldSound(name, 1);
    }
    std::string SkinEffect(int slot, std::string_view otherwise) const;  // The skin's effect for this slot, if any.

    float Ab(int index) const;  // The value of the unit's ability at this index.
};

class SkillSequence {
  public:
    SkillSequence();  // Binds to the row that SkillController::Create is building.
    virtual ~SkillSequence() = default;

    const Table::Skill& Row;

    virtual bool Condition(const Cast& cast) const;  // By default, rolls the row's chance.
    virtual float GetChance(const Cast& cast) const;
    virtual void OnReadyAction(const Cast&) {}  // Called when the cast animation starts.
    void Action(const Cast& cast);
    void Release(const Cast& cast);
    virtual float Range() const { return 0; }  // Above 0, it scales the row's effect.
    virtual std::string GetDescription(const PlayerUnit& unit) const { return Describe(unit); }  // Contains markup.

  protected:
    virtual void OnAction(const Cast&) {}
    virtual void OnRelease(const Cast&) {}  // Reverts a passive skill when its unit is despawned.

    float Val(size_t index) const { return index < Row.Parameters.size() ? Row.Parameters[index].Value : 0; }
    int Int(size_t index) const { return static_cast<int>(Val(index)); }
    float Mul(size_t index) const;  // A percentage as a fraction: 35 gives 0.35.
    std::string Describe(const PlayerUnit& unit, SkillBonus plus = {}) const;
};

template <size_t RangeIndex>  // An area skill whose range is one of its row's parameters.
struct WideSkill : SkillSequence {
    float range = Val(RangeIndex);
    float Range() const override { return range; }

    // For every target in range, calls `also` and then deals the hit.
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
    static void Initialize();  // Call it after the tables are loaded. Throws if a row names an unknown class.
    static SkillSequence* Find(int skillId);
    static std::unique_ptr<SkillSequence> Create(const Table::Skill& row);  // Null for an unknown class.
    static std::vector<std::string_view> ClassNames();

    static bool CheckSkill(const Cast& cast);
    static bool RunSkill(const Cast& cast);  // Runs the skill if its condition holds.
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
