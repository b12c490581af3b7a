// The myth unit that gathers energy with its skills. Its special changes it into a second form, in which each point of
// energy raises its damage and each attack spends some. It changes back when the energy is used up.
#pragma once

#include "Battle/Units/MythUnits.h"

class PlayerUnit_5013_Energy;

class PlayerUnit_5013 final : public MythUnit, public ISpecialSkill {
  public:
    Net<bool> IsChanged{this, "IsChanged"};            // It is in the second form.
    Net<bool> IsFormChanging{this, "IsFormChanging"};  // It is on its way to the other form.
    Net<TavrinTimer> ChangeTimer{this, "ChangeTimer"};

    // Only its owner may ask for the second form; either peer may report that the energy is used up.
    Call<bool> Rpc_ProcessFormChange{this, &PlayerUnit_5013::ProcessFormChange, From::Any};

    using MythUnit::MythUnit;
    float Energy() const;
    void AddEnergy(float value);

    float BeforeAttackDamagePercentage() const override;
    float BeforeAttackSpeedPercentage() const override;
    bool IsRun() const override { return MythUnit::IsRun() && !IsFormChanging; }
    bool IsHideView() const override { return IsChanged; }
    bool Condition() const override;
    void SpecialSkill() override;
    Panel RefreshSkillView() const override { return {}; }

  private:
    friend PlayerUnit_5013_Energy;
    void ProcessFormChange(const Caller& caller, bool isChanged);
    Task<> SpawnEnergy();
    bool HasSpGauge() const override { return true; }
    void OnUpdate() override;
    void Frame() override;
    void Despawned() override;

    Ref<PlayerUnit_5013_Energy> playerUnitEnergy;
    bool spawnsEnergy = false;
    float shownEnergy = 0;
    bool shownChanging = false;
};

// A replicated object of its own, which the unit spawns in its first tick. It never outlives the unit.
class PlayerUnit_5013_Energy final : public Behaviour {
  public:
    static constexpr auto Address = "Player/player_unit_5013_energy";

    Net<Ref<PlayerUnit_5013>> Source{this, "Source", NetRule::Fixed};
    Net<float> Energy{this, "Energy"};

    static float Max();

  private:
    bool IsStateValid() const override { return Energy >= 0 && Energy <= Max(); }
    void Spawned() override;
    void Tick() override;
    void Frame() override;
};
