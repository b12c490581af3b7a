// What players' units and monsters have in common: they are replicated, fight, carry buffs and have a body.
// PlayerUnit and Monster derive from it; everything that deals with "a unit" takes one of these.
#pragma once

#include <array>

#include "Battle/Field/Actor.h"
#include "Battle/Field/Damage.h"
#include "Battle/Field/Timers.h"
#include "Battle/Field/UnitModule.h"
#include "Simulation/Net.h"

class AnimationModule;
class BuffModule;
class Collider;
class UnitBodyController;  // Field/Body.h: looks, animations, effects on the body

struct UnitStatusData {  // a value that buffs and upgrades change: (base + increase) * multiply
    float baseValue = 0, increaseValue = 0, increaseMultiply = 1;

    float GetValue() const { return (baseValue + increaseValue) * increaseMultiply; }
    operator float() const { return GetValue(); }
    void AddIncrease(float value) { increaseValue += value; }
    void AddMultiply(float value) { increaseMultiply += value; }
};

struct ConditionState {  // on while anybody wants it on
    int16_t RefCount = 0;

    explicit operator bool() const { return RefCount > 0; }
    void Set(bool on) { RefCount = static_cast<int16_t>(RefCount + (on ? 1 : -1)); }
};

struct BuffGift {  // a buff on its way to a unit: Field/Buffs.h
    int kind = 0;
    uint32_t id = 0;
    float lifeTime = 0;
    int source = 0;
    std::array<uint32_t, 4> data{};
};

class UnitBase : public Behaviour, public IActor {
  public:
    Net<int16_t> UnitId{this, "UnitId"};  // its row of PlayerUnit or Monster
    Net<int32_t> NetActorId{this, "ActorId"};
    Net<uint8_t> NetGroupId{this, "GroupId"};
    Net<int64_t> CurrentHp{this, "CurrentHp"};
    Net<int64_t> MaxHp{this, "MaxHp"};
    Net<UnitStatusData> Status_MoveSpeed{this, "Status_MoveSpeed"};
    Net<ConditionState> IsInvincibility{this, "IsInvincibility"};

    Call<int64_t, int, int, int> Rpc_Hit{this, &UnitBase::Landed, From::Owner};

    explicit UnitBase(Node& scene);  // a copy of its template; it goes back to the pool with the unit
    ~UnitBase() override;

    void Initialize(int unitId, uint8_t groupId);  // by whoever spawns it, before anybody sees it

    int ActorId() const final { return actorId; }  // readable after the unit has gone, too
    uint8_t GroupId() const final { return groupId; }
    Node* SceneObject() const final { return scene.Get(); }
    bool IsValidate() const override { return registered && IsLife(); }
    UnitBase* AsUnit() final { return this; }
    void FreeInstance() final { Root().Despawn(); }
    Node& SceneNode() const;  // the animated body
    Vec2 Position() const;
    void SetPosition(Vec2 at);  // who stands lower on the screen is seen in front
    virtual Vec2 CenterPosition() const;
    virtual float GetUnitSize() const;
    virtual bool IsLife() const { return CurrentHp > 0; }
    virtual bool IsRun() const { return true; }  // its modules may act
    virtual float MoveSpeed() const { return Status_MoveSpeed.Get(); }
    int32_t Seed() const;  // for what the unit rolls in this tick; the same on all peers

    void Look(Vec2 at);
    void LookHorizontal(bool left);
    bool IsLeft() const { return left; }
    bool IsInvincible() const { return IsInvincibility->RefCount > 0; }
    void SetInivincibility(bool on) {
        IsInvincibility.Edit([&](ConditionState& state) { state.Set(on); });
    }

    // A hit. Every peer runs the attack that deals it, but only the target's owner decides what comes of it, and tells
    // the others: so all see the same hits in the same order. The answer is what this peer expects.
    DamageDealt TakeDamage(const UnitDamageWrapper& hit);
    UnitBase* LastDamageSource() const { return lastDamageSource.Get(); }
    virtual void GiveBuff(const BuffGift& gift);
    virtual void EndBuff(uint32_t id);
    virtual void OnBuffsChanged() {}
    virtual void OnKill(UnitBase& /*killed*/) {}  // on every peer
    virtual void Destroy() {
        if (Mine()) Root().Despawn();
    }

    BuffModule& Buff() const { return *buff; }
    AnimationModule& Animation() const { return *animation; }
    UnitBodyController* BodyController() const { return body; }
    void ChangeBody(size_t index);  // of a template with several; only that one is seen, none if there is no such
    Collider* UnitCollider() const { return collider; }

  protected:
    virtual void SetUpModule();    // adds its modules, after those of its base
    virtual void SettingStatus();  // its values from the tables
    virtual int64_t CalculateDamage(const UnitDamageWrapper& hit) const { return hit.Damage; }
    // A hit of this unit has landed.
    virtual void OnTakedDamage(const UnitDamageWrapper& /*dealt*/, UnitBase& /*target*/) {}
    virtual void OnDamage(const UnitDamageWrapper& /*dealt*/, UnitBase* /*source*/) {}
    virtual void OnDead(UnitBase* /*source*/) {}
    virtual void OnUpdate();  // every tick, at the owner
    virtual void OnReplay();  // every tick, elsewhere

    void Spawned() override;
    void AfterSpawned() override;
    void Tick() final { OnUpdate(); }
    void Replay() final { OnReplay(); }
    void Frame() override;
    void Despawned() override;

    static constexpr float DepthPerHeight = 0.1f;  // keeps all units between the ground and what flies above them

    ModuleMachine modules;
    UnitBodyController* body = nullptr;

  private:
    void OnEnd() override;
    void Landed(int64_t damage, int damageType, int attackType, int sourceActorId);

    Ref<Node> scene;
    Ref<UnitBase> lastDamageSource;
    Collider* collider = nullptr;
    BuffModule* buff = nullptr;
    AnimationModule* animation = nullptr;
    int actorId = 0;
    uint8_t groupId = 0;
    bool registered = false;
    bool left = true;
    bool changedBody = false;
    bool fatal = false;  // a hit has been seen here that it can't have survived
};
