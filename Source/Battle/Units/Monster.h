// An enemy: it walks its player's path round and round until it is killed. Bosses, challenge bosses and the monsters of
// the hunt derive from it.
#pragma once

#include "Battle/Field/UnitBase.h"

class PathObject;
class PlayerUnit;
namespace Table { struct Monster; struct Wave; struct WaveGroup; }

class Monster : public UnitBase {
  public:
    Net<float> DefenseBase{this, "DefenseBase"};
    Net<float> DecreaseDefense{this, "DecreaseDefense"};      // by all debuffs on it
    Net<float> DecreaseMoveSpeed{this, "DecreaseMoveSpeed"};
    Net<int> Wave{this, "Wave"};
    Net<float> Level{this, "Level"};
    Net<uint8_t> PathIndex{this, "PathIndex"};
    Net<float> PathAmount{this, "PathAmount"};  // of the whole way; 1.5: in the middle of the second round
    Net<ConditionState> IsStun{this, "IsStun"};
    Net<NetTickTimer> DestroyTimer{this, "DestroyTimer"};
    Net<NetTickTimer> SpawnTimer{this, "SpawnTimer"};

    Call<> Rpc_Dead{this, &Monster::Dead, From::Owner};
    Call<Ref<PlayerUnit>> Rpc_Homerun{this, &Monster::Homerun, From::Any};

    using UnitBase::UnitBase;

    void SetUp(int wave, float level, int pathIndex, float pathAmount);  // by whoever spawns it, before anybody sees it

    const Table::Monster& TableData() const { return *table; }
    const Table::Wave& WaveTableData() const { return *waveTable; }
    const Table::WaveGroup& WaveGroup() const { return *group; }
    float Defense() const;
    float MoveSpeed() const override;
    static float CalculateEfficiencyPercentage(float value, float efficiency);
    Vec2 GetPathPosition() const;  // where it is along its path, roughly: enough to compare
    bool GetIsDestroyed() const { return destroyed; }
    bool IsEaten() const { return eaten; }
    void Eat() { eaten = true; }  // by a unit that keeps it

  protected:
    virtual void OnDeadEffect();
    virtual void Died();  // once, on every peer

  private:
    void Dead();
    void Homerun(Ref<PlayerUnit> by);

    const Table::Monster* table = nullptr;
    const Table::Wave* waveTable = nullptr;
    const Table::WaveGroup* group = nullptr;
    PathObject* path = nullptr;
    bool destroyed = false, eaten = false;
};
