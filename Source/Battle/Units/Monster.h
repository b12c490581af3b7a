// Enemies. A monster walks laps on its player's path until it is killed. Bosses and other special kinds derive from it.
#pragma once

#include "Battle/Field/UnitBase.h"
#include "Battle/Rules/NetPlayer.h"

class MonsterHpBar;
class PathObject;
namespace Table {
struct ChallengeMonster;
struct HuntMonster;
struct Monster;
struct Wave;
struct WaveGroup;
}  // namespace Table

struct PathWalk {  // Linear progress along a path: `amount` at `tick`, plus `step` per tick.
    float amount = 0;
    int tick = 0;
    float step = 0;

    float At(int now) const { return amount + step * static_cast<float>(now - tick); }
};

class Monster : public UnitBase {
  public:
    Net<float> DefenseBase{this, "DefenseBase"};
    Net<float> DecreaseDefense{this, "DecreaseDefense"};  // The sum of its debuffs.
    Net<float> DecreaseMoveSpeed{this, "DecreaseMoveSpeed"};
    Net<int> Wave{this, "Wave", NetRule::Fixed};
    Net<float> Level{this, "Level"};
    Net<uint8_t> PathIndex{this, "PathIndex", NetRule::Fixed};
    Net<PathWalk> Way{this, "Way"};  // Written only when the speed changes.
    Net<ConditionState> IsStun{this, "IsStun"};
    Net<NetTickTimer> DestroyTimer{this, "DestroyTimer"};
    Net<NetTickTimer> SpawnTimer{this, "SpawnTimer"};

    Call<> Rpc_Dead{this, &Monster::Dead, From::Owner};
    Call<Ref<UnitBase>> Rpc_Homerun{this, &Monster::Homerun, From::Owner};
    Call<BuffGift> Rpc_Buff{this, &Monster::TakeBuff, From::Owner};
    Call<uint32_t> Rpc_EndBuff{this, &Monster::DropBuff, From::Owner};

    using UnitBase::UnitBase;

    void SetUp(int wave, float level, int pathIndex, float pathAmount);  // Called by the spawner before the spawn.

    const Table::Monster& TableData() const { return *table; }
    const Table::Wave& WaveTableData() const { return *waveTable; }
    const Table::WaveGroup& WaveGroup() const { return *group; }
    float Defense() const;
    float MoveSpeed() const override;
    float PathAmount = 0;  // Progress in laps: 1.5 is halfway through the second. The owner may change it.
    static float CalculateEfficiencyPercentage(float value, float efficiency);
    Vec2 GetPathPosition() const;  // Its approximate position on the path, for distance comparisons.
    bool GetIsDestroyed() const { return destroyed; }
    // Scales the hit points of a tutorial monster. Call it before the spawn.
    void Weaken(float factor) { strength = factor; }
    static constexpr float SwallowSeconds = 0.3f;
    void Swallow(Node& stomach);  // Pulls the dead monster into that node instead of letting it fall.
    void TakeAway();              // Removes it at once, as a kill. Does nothing except on its owner.

    // It may be destroyed with hit points left.
    bool IsValidate() const override { return UnitBase::IsValidate() && !destroyed; }
    bool IsRun() const override;
    float GetUnitSize() const override;
    Vec2 CenterPosition() const override { return Position(); }
    void Destroy() override {
        if (Mine()) Rpc_Dead();
    }
    void GiveBuff(const BuffGift& gift) override {
        if (Mine()) Rpc_Buff(gift);
    }
    void EndBuff(uint32_t id) override {
        if (Mine()) Rpc_EndBuff(id);
    }
    void OnBuffsChanged() override;
    void SetEnable(bool on);  // Switches its collider and its hit point bar.
    // Tints the model with a colour of its kind: monsters of one row look alike, on both peers.
    virtual void SetRandomColor();

  protected:
    // These run once on every peer when it dies: first the visuals, then the consequences.
    virtual void OnDeadEffect();
    virtual void OnDeath();
    virtual void PlayDeadSound();

    void SettingStatus() override;
    int64_t CalculateDamage(const UnitDamageWrapper& hit) const override;
    void OnDamage(const UnitDamageWrapper& dealt, UnitBase* source) override;
    void OnUpdate() override;
    void OnReplay() override;
    bool IsStateValid() const override;
    void Spawned() override;
    void AfterSpawned() override;
    void Frame() override;
    void AuthorityChanged() override;
    void Despawned() override;

    void WalkOn(PathObject& way) { path = &way; }
    MonsterHpBar* bar = nullptr;

  private:
    void Dead();
    void TakeBuff(const Caller& caller, BuffGift gift);
    void DropBuff(uint32_t id);
    void Homerun(Ref<UnitBase> by);  // Its body flies off the field, away from that unit. It is already dead.
    void StandAside();
    void Walk();

    const Table::Monster* table = nullptr;
    const Table::Wave* waveTable = nullptr;
    const Table::WaveGroup* group = nullptr;
    PathObject* path = nullptr;
    Node *shadow = nullptr, *bars = nullptr;
    Node *slowed = nullptr, *stunned = nullptr;  // Debuff markers.
    bool destroyed = false, flying = false;
    float strength = 1;
    PathWalk seen;    // Way as of the latest tick.
    float slide = 0;  // How far, in laps, a copy is still drawn from its place after a correction by the owner.
};

class BossMonster final : public Monster {  // A wave boss; the next wave starts only after its death.
  public:
    using Monster::Monster;

  private:
    void AfterSpawned() override;
    void PlayDeadSound() override;

    PooledRef<FieldEffect> spawnEffect;
};

class ChallengeMonster final : public Monster {  // Summoned by a player, who must kill it in time.
  public:
    Net<int> ChallengeTableDataId{this, "ChallengeTableDataId", NetRule::Fixed};
    Net<float> ChallengeMonsterTimer{this, "ChallengeMonsterTimer"};  // Game seconds.
    Net<Ref<NetPlayer>> SourcePlayer{this, "SourcePlayer", NetRule::Fixed};

    using Monster::Monster;
    void SetUpChallenge(NetPlayer& source, const Table::ChallengeMonster& row);
    bool IsRun() const override { return Monster::IsRun() && ChallengeMonsterTimer > 0; }
    void SetRandomColor() override {}  // It keeps the colours by which players recognise it.

  private:
    const Table::ChallengeMonster& Row() const;
    bool IsStateValid() const override;
    void AfterSpawned() override;
    void OnUpdate() override;
    void Frame() override;
    void OnDeadEffect() override;
    void OnDeath() override;
    void PlayDeadSound() override;
    void Mark(std::string_view child, bool on);
};

// Stays in the dungeon until the hunting units kill it. The next one appears when its body is gone.
class HuntMonster final : public Monster {
  public:
    Net<int> HuntTableId{this, "HuntTableId", NetRule::Fixed};

    using Monster::Monster;
    void SetUpHunt(int huntId, float startAmount);
    const Table::HuntMonster& Row() const;

  private:
    bool IsStateValid() const override;
    void AfterSpawned() override;
    void OnDamage(const UnitDamageWrapper& dealt, UnitBase* source) override;
    void Frame() override;
    void OnDeath() override;
    void Despawned() override;
    int64_t seenHp = -1;
};

class RewardMonster final : public Monster {  // Cannot be killed: at 0 hit points it pays, levels up and heals.
  public:
    Net<TickTimer> NoDamageTimer{this, "NoDamageTimer"};  // Runs after each payment. It does not stop further hits.

    using Monster::Monster;

  private:
    bool IsStateValid() const override;
    void AfterSpawned() override;
    void OnUpdate() override;
    void OnDamage(const UnitDamageWrapper& dealt, UnitBase* source) override;

    float paid = 0;  // The level up to which this peer has paid.
};
