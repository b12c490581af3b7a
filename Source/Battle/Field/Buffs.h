// What changes a unit for a while, or for good: raises, slows, stuns, marks. Not replicated: every peer runs the attack or
// skill that gives them, and so gives the same.
//     target.Buff().AddReplace<Debuff_Slow>("Skill_3002_1", 2.5f, ActorId(), {.Value = 30});   one of that id, the stronger wins
//     target.Buff().Add<Debuff_Stun>(1.5f, ActorId());                                         one more beside others
// A kind is a record of its strength, a change and its reversal; the effect that it shows stays as long as it does.
#pragma once

#include "Battle/Field/UnitBase.h"

class Monster;
class PlayerUnit;

class BuffObject : public Object {
  public:
    virtual ~BuffObject() = default;

    std::string BuffId;
    int SourceActorId = 0;  // of whoever gave it first
    int Stack = 0;
    float LifeTime = 0;     // game seconds; 0 or less: until somebody ends it

  protected:
    virtual float GetPower() const { return 0; }  // of one stack
    virtual float ScaleLifeTime(float lifeTime) const { return lifeTime; }
    virtual void EnterBuff() {}   // changes the target
    virtual void EndBuff() {}     // changes it back, exactly
    virtual void UpdateBuff() {}  // every tick
    struct Look {
        std::string name;
        float scale = 1;
    };
    virtual Look Shows() const { return {}; }

    UnitBase& Target() const { return *target; }
    PlayerUnit* Giver() const;         // null when it has gone, or is no player's unit
    Monster* Enemy() const;            // the target as what it is
    PlayerUnit* Friend() const;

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
struct NoParam {};

class BuffModule final : public UnitModule<UnitBase> {
  public:
    using UnitModule::UnitModule;

    template <class T>
    void Add(float lifeTime, int sourceActorId, const typename T::Param& data = {}) {
        Put("#" + std::to_string(++count), lifeTime, sourceActorId, With<T>(data));
    }
    template <class T>
    void AddReplace(std::string id, float lifeTime, int sourceActorId, const typename T::Param& data = {}) {
        Put(std::move(id), lifeTime, sourceActorId, With<T>(data));
    }
    void EndBuffObject(std::string_view id);
    bool HasBuff(std::string_view id) const { return Find(id) != nullptr; }
    template <class T>
    T* GetBuff(std::string_view id) const { return dynamic_cast<T*>(Find(id)); }

    void OnUpdate() override;
    void OnReplay() override { OnUpdate(); }
    void OnRelease() override;

  private:
    template <class T>
    static Own<BuffObject> With(const typename T::Param& data) {
        auto made = Make<T>();
        made->Data = data;
        return made;
    }
    BuffObject* Find(std::string_view id) const;
    void Put(std::string id, float lifeTime, int sourceActorId, Own<BuffObject> made);
    void Enter(BuffObject& buff, float lifeTime);
    void End(size_t index);

    std::vector<Own<BuffObject>> buffs;
    int count = 0;
};

// ---- the kinds ---------------------------------------------------------------------------------------------------------------

struct AttackBuffParam { float AttackDamagePercentage = 0, AttackSpeedPercentage = 0; };
struct PercentageParam { float Percentage = 0; };
struct ChanceParam { float Chance = 0; };
struct ValueParam { float Value = 0; };
struct HitsParam {
    int64_t Damage = 0;
    int Cycle = 0;
    float Interval = 0;  // seconds
};
struct BlastParam {
    int64_t Damage = 0;
    float Range = 0;
};

struct Buff_5011_Active final : BuffWith<AttackBuffParam> {
    float GetPower() const override { return Data.AttackDamagePercentage + Data.AttackSpeedPercentage; }
    void EnterBuff() override { Change(1); }
    void EndBuff() override { Change(-1); }
    void Change(float sign);
};

struct Buff_AttackDamage final : BuffWith<PercentageParam> {
    float GetPower() const override { return Data.Percentage; }
    void EnterBuff() override;
    void EndBuff() override;
    Look Shows() const override { return {"fx_buff_attackup01"}; }
    float given = 0;
};

struct Buff_AttackSpeed final : BuffWith<PercentageParam> {
    float GetPower() const override { return Data.Percentage; }
    void EnterBuff() override;
    void EndBuff() override;
    Look Shows() const override { return {"Fx_Attack_Speed_up"}; }
    float given = 0;
};

struct Buff_CriticalChance final : BuffWith<ChanceParam> {
    float GetPower() const override { return Data.Chance; }
    void EnterBuff() override;
    void EndBuff() override;
};

struct Buff_SpRegen final : BuffWith<PercentageParam> {  // only to be seen: what it gives is the skill's affair
    float GetPower() const override { return Data.Percentage; }
    Look Shows() const override { return {"fx_buff_spregen01"}; }
};

struct Debuff_Defense final : BuffWith<ValueParam> {
    float GetPower() const override { return Data.Value; }
    void EnterBuff() override;
    void EndBuff() override;
    float given = 0;
};

struct Debuff_Slow final : BuffWith<ValueParam> {
    float GetPower() const override { return Data.Value; }
    void EnterBuff() override;
    void EndBuff() override;
    float given = 0;
};

struct Debuff_Stun : BuffWith<NoParam> {
    float ScaleLifeTime(float lifeTime) const override;  // by who gives it and whom it meets
    void EnterBuff() override;
    void EndBuff() override;
};

struct Debuff_5002_Freeze final : Debuff_Stun {
    Look Shows() const override { return {"Fx_5002_Skill_Frozen", 2}; }
};

struct Debuff_Skill_4001 final : BuffWith<HitsParam> {  // hits again and again
    float GetPower() const override { return static_cast<float>(Data.Cycle); }
    void EnterBuff() override;
    void UpdateBuff() override;
    Look Shows() const override { return {"Fx_4001_Skill_02_hit"}; }
    UnitDamageContext context;
    float timer = 0;
    int cycle = 0;
};

struct Debuff_Skill_5003 final : BuffWith<BlastParam> {  // a mark that bursts when it ends, and hits all around
    float GetPower() const override { return Data.Range * static_cast<float>(Data.Damage); }
    void EnterBuff() override;
    void EndBuff() override;
    Look Shows() const override { return {"Fx_5003_Skill_02_01"}; }
    int seed = 0;
};
