// An enemy: it walks its player's path round and round until it is killed; and the special ones.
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

struct PathWalk {  // so far at that tick, and so much further with every one since
    float amount = 0;
    int tick = 0;
    float step = 0;

    float At(int now) const { return amount + step * static_cast<float>(now - tick); }
};

class Monster : public UnitBase {
  public:
    Net<float> DefenseBase{this, "DefenseBase"};
    Net<float> DecreaseDefense{this, "DecreaseDefense"};  // by all debuffs on it
    Net<float> DecreaseMoveSpeed{this, "DecreaseMoveSpeed"};
    Net<int> Wave{this, "Wave"};
    Net<float> Level{this, "Level"};
    Net<uint8_t> PathIndex{this, "PathIndex"};
    Net<PathWalk> Way{this, "Way"};  // written only when it goes faster or slower
    Net<ConditionState> IsStun{this, "IsStun"};
    Net<NetTickTimer> DestroyTimer{this, "DestroyTimer"};
    Net<NetTickTimer> SpawnTimer{this, "SpawnTimer"};

    Call<> Rpc_Dead{this, &Monster::Dead, From::Owner};
    Call<Ref<UnitBase>> Rpc_Homerun{this, &Monster::Homerun, From::Any};
    Call<BuffGift> Rpc_Buff{this, &Monster::TakeBuff, From::Owner};
    Call<uint32_t> Rpc_EndBuff{this, &Monster::DropBuff, From::Owner};

    using UnitBase::UnitBase;

    void SetUp(int wave, float level, int pathIndex, float pathAmount);  // by whoever spawns it, before anybody sees it

    const Table::Monster& TableData() const { return *table; }
    const Table::Wave& WaveTableData() const { return *waveTable; }
    const Table::WaveGroup& WaveGroup() const { return *group; }
    float Defense() const;
    float MoveSpeed() const override;
    float PathAmount = 0;  // of the whole way; 1.5: in the middle of the second round. The owner may move it along
    static float CalculateEfficiencyPercentage(float value, float efficiency);
    Vec2 GetPathPosition() const;  // where it is along its path, roughly: enough to compare
    bool GetIsDestroyed() const { return destroyed; }
    bool IsEaten() const { return eaten; }
    // Before it is spawned: a tutorial's monsters have less hit points.
    void Weaken(float factor) { strength = factor; }
    void Eat() { eaten = true; }  // by a unit that keeps it

    bool IsValidate() const override { return UnitBase::IsValidate() && !destroyed; }  // it may go with hit points left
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
    void SetEnable(bool on);  // can be hit, and shows its hit points

  protected:
    // What happens at its death, once, on every peer: first the looks, then the consequences.
    virtual void OnDeadEffect();
    virtual void OnDeath();
    virtual void PlayDeadSound();

    void SettingStatus() override;
    int64_t CalculateDamage(const UnitDamageWrapper& hit) const override;
    void OnDamage(const UnitDamageWrapper& dealt, UnitBase* source) override;
    void OnUpdate() override;
    void OnReplay() override;
    void Spawned() override;
    void AfterSpawned() override;
    void Frame() override;
    void AuthorityChanged() override { OnBuffsChanged(); }
    void Despawned() override;

    void WalkOn(PathObject& way) { path = &way; }
    MonsterHpBar* bar = nullptr;

  private:
    void Dead();
    void TakeBuff(const Caller& caller, BuffGift gift);
    void DropBuff(uint32_t id);
    void Homerun(Ref<UnitBase> by);  // knocked off the field
    void StandAside();
    void Walk();

    const Table::Monster* table = nullptr;
    const Table::Wave* waveTable = nullptr;
    const Table::WaveGroup* group = nullptr;
    PathObject* path = nullptr;
    Node* shadow = nullptr;
    Node *slowed = nullptr, *stunned = nullptr;  // markers of its debuffs
    bool destroyed = false, eaten = false;
    float strength = 1;
};

class BossMonster final : public Monster {  // of a wave: the next one comes only when it is dead
  public:
    using Monster::Monster;

  private:
    void AfterSpawned() override;
    void PlayDeadSound() override;
};

class ChallengeMonster final : public Monster {  // called by a player, who has to kill it in time
  public:
    Net<int> ChallengeTableDataId{this, "ChallengeTableDataId"};
    Net<float> ChallengeMonsterTimer{this, "ChallengeMonsterTimer"};  // game seconds
    Net<Ref<NetPlayer>> SourcePlayer{this, "SourcePlayer"};

    using Monster::Monster;
    void SetUpChallenge(NetPlayer& source, const Table::ChallengeMonster& row);
    bool IsRun() const override { return Monster::IsRun() && ChallengeMonsterTimer > 0; }

  private:
    const Table::ChallengeMonster& Row() const;
    void AfterSpawned() override;
    void OnUpdate() override;
    void Frame() override;
    void OnDeadEffect() override;
    void OnDeath() override;
    void PlayDeadSound() override;
    void Mark(std::string_view child, bool on);
};

// Stands in the dungeon until the hunters have killed it; then the next one comes.
class HuntMonster final : public Monster {
  public:
    Net<int> HuntTableId{this, "HuntTableId"};

    using Monster::Monster;
    void SetUpHunt(int huntId, float startAmount);

  private:
    const Table::HuntMonster& Row() const;
    void AfterSpawned() override;
    void OnDamage(const UnitDamageWrapper& dealt, UnitBase* source) override;
    void Frame() override;
    void OnDeath() override;
    void Despawned() override;
    int64_t seenHp = -1;
};

class RewardMonster final : public Monster {  // can't be killed: it pays, grows and is whole again
  public:
    using Monster::Monster;

  private:
    void AfterSpawned() override;
    void OnDamage(const UnitDamageWrapper& dealt, UnitBase* source) override;
    float paid = 0;  // levels that it has paid for here
};
