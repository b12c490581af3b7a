// Myth units that can do something at their player's command. What that costs and brings stands in the row of their
// ability, whose class is here, too: they share it.
#pragma once

#include "Battle/Skills/Skill.h"

struct AbilitySkill : SkillSequence {  // does nothing by itself; it tells what its unit has gathered
    std::string GetDescription(const PlayerUnit& unit) const override;
};
struct Skill_5002_Ability final : AbilitySkill {
    int Count = Int(0);
};
struct Skill_5003_Ability final : AbilitySkill {
    float CurrentHpDamageMultiply = Mul(0);
    int AbilityCost = Int(1), AbilityMaxLevel = Int(2);
    bool IsMaxPercentage = Val(3) >= 1;  // of all its hit points, not of those that are left
};
struct Skill_5004_Ability final : SkillSequence {
    int AbilityCost = Int(0);
};

// Takes in a unit 1004 and strikes more often ever after.
class PlayerUnit_5002 final : public PlayerUnit, public ISpecialSkill {
  public:
    Net<int> AbilityUpgradeCount{this, "AbilityUpgradeCount"};

    using PlayerUnit::PlayerUnit;
    float Gathered() const override;
    bool Condition() const override;
    void SpecialSkill() override;
    Panel RefreshSkillView() const override { return {}; }
};

// Learns to take ever more of a monster's hit points.
class PlayerUnit_5003 final : public PlayerUnit, public ISpecialSkill {
  public:
    Net<int> AbilityLevel{this, "AbilityLevel"};

    using PlayerUnit::PlayerUnit;
    float HpPercentageMultiply() const;
    float Gathered() const override { return HpPercentageMultiply() * 100; }
    int64_t GetPercentDamage(const UnitBase& target) const override;
    bool Condition() const override;
    void SpecialSkill() override;
    Panel RefreshSkillView() const override;
};

class PlayerUnit_5004 final : public PlayerUnit, public ISpecialSkill {  // becomes 5104
  public:
    Net<bool> IsChanging{this, "IsChanging"};

    using PlayerUnit::PlayerUnit;
    int AbilityCost() const;
    bool CanMove() const override { return PlayerUnit::CanMove() && !IsChanging; }
    bool IsRun() const override { return PlayerUnit::IsRun() && !IsChanging; }
    bool Condition() const override;
    void SpecialSkill() override;
    Panel RefreshSkillView() const override { return {.cost = AbilityCost()}; }

  private:
    Task<> Change();
};
