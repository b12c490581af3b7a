// The base class of PlayerUnit and Monster: a replicated object with hit points, buffs and a model. Code that works on
// either kind of unit takes a UnitBase.
#pragma once

#include <array>

#include "Battle/Field/Actor.h"
#include "Battle/Field/Damage.h"
#include "Battle/Field/Timers.h"
#include "Battle/Field/UnitModule.h"
#include "Framework/PooledRef.h"
#include "Simulation/Net.h"

class AnimationModule;
class BuffModule;
class Collider;
class FieldEffect;
class UnitBodyController;

struct UnitStatusData {  // A stat that buffs and upgrades modify: (base + increase) * multiply.
    float baseValue = 0, increaseValue = 0, increaseMultiply = 1;

    float GetValue() const { return (baseValue + increaseValue) * increaseMultiply; }
    operator float() const { return GetValue(); }
    void AddIncrease(float value) { increaseValue += value; }
    void AddMultiply(float value) { increaseMultiply += value; }
};

struct ConditionState {  // A reference-counted flag.
    int16_t RefCount = 0;

    explicit operator bool() const { return RefCount > 0; }
    void Set(bool on) { RefCount = static_cast<int16_t>(RefCount + (on ? 1 : -1)); }
};

struct BuffGift {  // The serialisable form of a buff being applied; see Field/Buffs.h.
    int kind = 0;
    uint32_t id = 0;
    float lifeTime = 0;
    int source = 0;
    std::array<uint32_t, 4> data{};
};

class UnitBase : public Behaviour, public IActor {
  public:
    Net<int16_t> UnitId{this, "UnitId", NetRule::Fixed};  // The row id in the PlayerUnit or Monster table.
    Net<int32_t> NetActorId{this, "ActorId", NetRule::Unbounded};
    Net<uint8_t> NetGroupId{this, "GroupId"};
    Net<int64_t> CurrentHp{this, "CurrentHp"};
    Net<int64_t> MaxHp{this, "MaxHp"};
    Net<UnitStatusData> Status_MoveSpeed{this, "Status_MoveSpeed"};
    Net<ConditionState> IsInvincibility{this, "IsInvincibility"};

    Call<int64_t, int, int, int> Rpc_Hit{this, &UnitBase::Landed, From::Owner};

    explicit UnitBase(Node& scene);  // `scene` is a pooled instance of its template, freed with the unit.
    ~UnitBase() override;

    void Initialize(int unitId, uint8_t groupId);  // Called by the spawner, before the unit is replicated.

    int ActorId() const final { return actorId; }  // Still readable after the despawn.
    uint8_t GroupId() const final { return groupId; }
    Node* SceneObject() const final { return scene.Get(); }
    bool IsValidate() const override { return registered && IsLife(); }
    UnitBase* AsUnit() final { return this; }
    void FreeInstance() final { Root().Despawn(); }
    Node& SceneNode() const;  // The animated model.
    Vec2 Position() const;
    void SetPosition(Vec2 at);  // Also sets the depth: lower on the screen is drawn in front.
    virtual Vec2 CenterPosition() const;
    virtual float GetUnitSize() const;
    virtual bool IsLife() const { return CurrentHp > 0; }
    virtual bool IsRun() const { return true; }  // Whether its modules may act.
    virtual float MoveSpeed() const { return Status_MoveSpeed.Get(); }
    int32_t Seed() const;  // The seed for the unit's rolls in this tick; the same on all peers.

    void Look(Vec2 at);
    void LookHorizontal(bool left);
    bool IsLeft() const { return left; }
    bool IsInvincible() const { return IsInvincibility->RefCount > 0; }
    void SetInivincibility(bool on) {
        IsInvincibility.Edit([&](ConditionState& state) { state.Set(on); });
    }

    // Every peer runs the attack, but only the target's owner applies the hit and replicates it, so all peers see the
    // same hits in the same order. Returns the outcome that this peer predicts.
    DamageDealt TakeDamage(const UnitDamageWrapper& hit);
    UnitBase* LastDamageSource() const { return lastDamageSource.Get(); }
    virtual void GiveBuff(const BuffGift& gift);
    virtual void EndBuff(uint32_t id);
    virtual void OnBuffsChanged() {}
    virtual void OnKill(UnitBase& /*killed*/) {}  // Called on every peer.
    virtual void Destroy() {
        if (Mine()) Root().Despawn();
    }

    BuffModule& Buff() const { return *buff; }
    AnimationModule& Animation() const { return *animation; }
    UnitBodyController* BodyController() const { return body; }
    void ChangeBody(size_t index);  // Shows only this model of the template; none if the index is out of range.
    Collider* UnitCollider() const { return collider; }

    // Reference-counted: the effect is spawned once and removed by the last HideBodyEffect(). It survives ChangeBody().
    void ShowBodyEffect(const std::string& name, float scale = 1);
    void HideBodyEffect(const std::string& name);

  protected:
    virtual void SetUpModule();    // Overrides add their modules after those of the base.
    virtual void SettingStatus();  // Loads its stats from the tables.
    virtual int64_t CalculateDamage(const UnitDamageWrapper& hit) const { return hit.Damage; }
    // Called on the attacker when one of its hits has landed.
    virtual void OnTakedDamage(const UnitDamageWrapper& /*dealt*/, UnitBase& /*target*/) {}
    virtual void OnDamage(const UnitDamageWrapper& /*dealt*/, UnitBase* /*source*/) {}
    virtual void OnDead(UnitBase* /*source*/) {}
    virtual void OnUpdate();  // Called every tick on the owner.
    virtual void OnReplay();  // Called every tick on the other peers.

    bool IsStateValid() const override;
    void Spawned() override;
    void AfterSpawned() override;
    void Tick() final { OnUpdate(); }
    void Replay() final { OnReplay(); }
    void Frame() override;
    // Brings the modules and the buffs' effects up to date. A subclass that has unfinished work in its replicated
    // state overrides it, and resumes that work if Mine().
    void AuthorityChanged() override;
    void Despawned() override;

    static constexpr float DepthPerHeight = 0.1f;  // Keeps all units between the ground and the overhead layers.

    ModuleMachine modules;
    BuffModule* buff = nullptr;
    AnimationModule* animation = nullptr;
    UnitBodyController* body = nullptr;

  private:
    void OnEnd() override;
    void Landed(int64_t damage, int damageType, int attackType, int sourceActorId);

    struct BodyEffect {
        std::string name;
        int holders = 0;
        PooledRef<FieldEffect> effect;
    };

    std::vector<BodyEffect> bodyEffects;
    Ref<Node> scene;
    Ref<UnitBase> lastDamageSource;
    Collider* collider = nullptr;
    int actorId = 0;
    uint8_t groupId = 0;
    bool registered = false;
    bool left = true;
    bool changedBody = false;
    bool fatal = false;  // This peer has already predicted a lethal hit.
};
