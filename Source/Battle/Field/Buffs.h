// Buffs and debuffs: timed or permanent stat bonuses, slows, stuns and marks. Every peer runs the skill that applies
// them, so player units get them locally. A monster's owner decides its debuffs and replicates them.
//     target.Buff().AddReplace<Debuff_Slow>("Skill_3002_1", 2.5f, ActorId(), {.Value = 30});  // one per id
//     target.Buff().Add<Debuff_Stun>(1.5f, ActorId());                                        // independent
// A buff type is a parameter record, its share of the BuffTotals or its hooks, and optionally an effect that shows
// while it lasts.
#pragma once

#include <cstring>

#include "Battle/Field/UnitBase.h"

class Monster;
class PlayerUnit;

struct Buff_5011_Active;
struct Buff_AttackDamage;
struct Buff_AttackSpeed;
struct Buff_CriticalChance;
struct Buff_SpRegen;
struct Debuff_5002_Freeze;
struct Debuff_Defense;
struct Debuff_Skill_4001;
struct Debuff_Skill_5003;
struct Debuff_Slow;
struct Debuff_Stun;
using BuffKinds =
    std::tuple<Buff_5011_Active, Buff_AttackDamage, Buff_AttackSpeed, Buff_CriticalChance, Buff_SpRegen,
               Debuff_5002_Freeze, Debuff_Defense, Debuff_Skill_4001, Debuff_Skill_5003, Debuff_Slow, Debuff_Stun>;

enum class BuffType { Buff, Debuff };

struct BuffTotals {               // The summed effect of a unit's buffs.
    float defense = 0, slow = 0;  // On a monster.
    int stuns = 0;
    float attackDamage = 0, attackSpeed = 0, criticalChance = 0;  // On a player's unit.
};

class BuffObject : public Object {
  public:
    virtual ~BuffObject() = default;
    virtual BuffType Type() const { return BuffType::Buff; }

    uint32_t BuffId = 0;
    int SourceActorId = 0;  // The actor that applied the buff first; a refresh keeps it.
    int Stack = 0;
    float LifeTime = 0;  // Game seconds. With 0 or less it lasts until it is ended explicitly.

  protected:
    virtual float GetPower() const { return 0; }  // The strength of one stack.
    virtual float ScaleLifeTime(float lifeTime) const { return lifeTime; }
    virtual void EnterBuff() {}  // Runs when it is applied or replaced.
    virtual void EndBuff() {}
    virtual void UpdateBuff() {}                                 // Called every tick.
    virtual void Weigh(BuffTotals&) const {}                     // Adds this debuff to the total.
    virtual bool IsHeldByArea() const { return LifeTime <= 0; }  // On a monster: whether leaving an area ends it.
    struct Look {
        std::string name;
        float scale = 1;
    };
    virtual Look Shows() const { return {}; }

    UnitBase& Target() const { return *target; }
    PlayerUnit* Giver() const;  // Null if the source is gone or is not a player unit.
    Monster* Enemy() const;

  private:
    friend class BuffModule;
    UnitBase* target = nullptr;
    NetTickTimer timer;
    bool shown = false;
};

template <class P>
struct BuffWith : BuffObject {
    using Param = P;
    P Data;
};
template <class P>
struct DebuffWith : BuffWith<P> {
    BuffType Type() const final { return BuffType::Debuff; }
};
struct NoParam {};

class BuffModule final : public UnitModule<UnitBase> {
  public:
    using UnitModule::UnitModule;
    bool IsDisableBuff = false;  // While it is set, the unit takes no further buffs.

    template <class T>
    void Add(float lifeTime, int sourceActorId, const typename T::Param& data = {}) {
        Add(Gift<T>(Single | ++count, lifeTime, sourceActorId, data));
    }
    template <class T>
    void AddReplace(std::string_view id, float lifeTime, int sourceActorId, const typename T::Param& data = {}) {
        Add(Gift<T>(IdOf(id), lifeTime, sourceActorId, data));
    }
    void Add(const BuffGift& gift) {
        if (!IsDisableBuff) Unit.GiveBuff(gift);
    }
    // For AreaParam::buff.
    template <class T>
    static BuffGift OfArea(std::string_view id, int sourceActorId, const typename T::Param& data) {
        return Gift<T>(IdOf(id), 0, sourceActorId, data);
    }
    void EndBuffObject(std::string_view id) { Unit.EndBuff(IdOf(id)); }
    bool HasBuff(std::string_view id) const { return Find(IdOf(id)) != nullptr; }
    template <class T>
    T* GetBuff(std::string_view id) const {
        return dynamic_cast<T*>(Find(IdOf(id)));
    }

    void Take(const BuffGift& gift, int tick);  // Applies a buff that was given at `tick`.
    void End(uint32_t id);
    void LeaveArea(uint32_t id);  // Ends the buff of an area, unless another area holds the unit.
    void RenewAreaBuffs();        // Ends all buffs of areas. Those that still hold the unit give theirs again.

    void ClearBuffType(BuffType type);  // Ends all buffs, or all debuffs.
    void ClearAll();
    BuffTotals Weigh() const;
    const std::vector<Own<BuffObject>>& All() const { return buffs; }

    void OnUpdate() override;
    void OnReplay() override { OnUpdate(); }
    void OnRelease() override { ClearAll(); }

  private:
    static constexpr uint32_t Single = 1u << 31;  // Set in ids from Add(); ids from AddReplace() are name hashes.
    static uint32_t IdOf(std::string_view name);

    template <class T, class... All>
    static constexpr int PlaceOf(std::tuple<All...>*) {
        int place = 0;
        (void)((std::is_same_v<T, All> || (++place, false)) || ...);
        return place;
    }
    template <class T>
    static BuffGift Gift(uint32_t id, float lifeTime, int sourceActorId, const typename T::Param& data) {
        static_assert(std::is_trivially_copyable_v<typename T::Param> && sizeof data <= sizeof BuffGift::data);
        BuffGift gift{PlaceOf<T>(static_cast<BuffKinds*>(nullptr)), id, lifeTime, sourceActorId, {}};
        std::memcpy(gift.data.data(), &data, sizeof data);
        return gift;
    }

    BuffObject* Find(uint32_t id) const;
    template <class F>
    void EndAll(F&& chosen);
    void Enter(BuffObject& buff, float lifeTime, int tick);
    void EndAt(size_t index);

    std::vector<Own<BuffObject>> buffs;
    uint32_t count = 0;
};

// ---- buff types -----------------------------------------------------------------------------------------------------

struct AttackBuffParam {
    float AttackDamagePercentage = 0, AttackSpeedPercentage = 0;
};
struct PercentageParam {
    float Percentage = 0;
};
struct ChanceParam {
    float Chance = 0;
};
struct ValueParam {
    float Value = 0;
};
struct HitsParam {
    int64_t Damage = 0;
    int Cycle = 0;
    float Interval = 0;  // Seconds.
};
struct BlastParam {
    int64_t Damage = 0;
    float Range = 0;
};

struct Buff_5011_Active final : BuffWith<AttackBuffParam> {
    float GetPower() const override { return Data.AttackDamagePercentage + Data.AttackSpeedPercentage; }
    void Weigh(BuffTotals& all) const override {
        all.attackDamage += Data.AttackDamagePercentage;
        all.attackSpeed += Data.AttackSpeedPercentage;
    }
};

struct Buff_AttackDamage final : BuffWith<PercentageParam> {
    float GetPower() const override { return Data.Percentage; }
    void EnterBuff() override;
    void Weigh(BuffTotals& all) const override { all.attackDamage += given; }
    Look Shows() const override { return {"fx_buff_attackup01"}; }
    float given = 0;
};

struct Buff_AttackSpeed final : BuffWith<PercentageParam> {
    float GetPower() const override { return Data.Percentage; }
    void EnterBuff() override;
    void Weigh(BuffTotals& all) const override { all.attackSpeed += given; }
    Look Shows() const override { return {"Fx_Attack_Speed_up"}; }
    float given = 0;
};

struct Buff_CriticalChance final : BuffWith<ChanceParam> {
    float GetPower() const override { return Data.Chance; }
    void Weigh(BuffTotals& all) const override { all.criticalChance += Data.Chance; }
};

struct Buff_SpRegen final : BuffWith<PercentageParam> {  // Visual only; the skill applies the regeneration.
    float GetPower() const override { return Data.Percentage; }
    Look Shows() const override { return {"fx_buff_spregen01"}; }
};

struct Debuff_Defense final : DebuffWith<ValueParam> {
    float GetPower() const override { return Data.Value; }
    void EnterBuff() override;
    void Weigh(BuffTotals& all) const override { all.defense += given; }
    float given = 0;
};

struct Debuff_Slow final : DebuffWith<ValueParam> {
    float GetPower() const override { return Data.Value; }
    void EnterBuff() override;
    void Weigh(BuffTotals& all) const override { all.slow += given; }
    float given = 0;
};

struct Debuff_Stun : DebuffWith<NoParam> {
    float ScaleLifeTime(float lifeTime) const override;  // Applies the source's bonus and the target's resistance.
    void Weigh(BuffTotals& all) const override { ++all.stuns; }
};

struct Debuff_5002_Freeze final : Debuff_Stun {
    Look Shows() const override { return {"Fx_5002_Skill_Frozen", 2}; }
};

struct Debuff_Skill_4001 final : DebuffWith<HitsParam> {  // Damage over time.
    float GetPower() const override { return static_cast<float>(Data.Cycle); }
    void EnterBuff() override;
    void UpdateBuff() override;
    bool IsHeldByArea() const override { return false; }
    Look Shows() const override { return {"Fx_4001_Skill_02_hit"}; }
    UnitDamageContext context;
    float timer = 0;
    int cycle = 0;
};

struct Debuff_Skill_5003 final : DebuffWith<BlastParam> {  // A mark that explodes for area damage when it ends.
    float GetPower() const override { return Data.Range * static_cast<float>(Data.Damage); }
    void EnterBuff() override;
    void EndBuff() override;
    Look Shows() const override { return {"Fx_5003_Skill_02_01"}; }
    int seed = 0;
};
