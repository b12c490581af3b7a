// Myth units with an ability that the player triggers. Its cost and effect come from the ability's skill row, so those
// skill classes are declared here too.
#pragma once

#include "Battle/Skills/Skill.h"
#include "Engine/Scope.h"

struct AbilitySkill : SkillSequence {  // Has no action; its description shows the unit's accumulated bonus.
    std::string GetDescription(const PlayerUnit& unit) const override;
};
struct Skill_5002_Ability final : AbilitySkill {
    int Count = Int(0);
};
struct Skill_5003_Ability final : AbilitySkill {
    float CurrentHpDamageMultiply = Mul(0);
    int AbilityCost = Int(1), AbilityMaxLevel = Int(2);
    bool IsMaxPercentage = Val(3) >= 1;  // Uses maximum instead of current hit points.
};
struct Skill_5004_Ability final : SkillSequence {
    int AbilityCost = Int(0);
};

// Consumes a unit 1004 to gain extra hits permanently.
class PlayerUnit_5002 final : public PlayerUnit, public ISpecialSkill {
  public:
    Net<int> AbilityUpgradeCount{this, "AbilityUpgradeCount"};

    using PlayerUnit::PlayerUnit;
    float Gathered() const override;
    bool Condition() const override;
    void SpecialSkill() override;
    Panel RefreshSkillView() const override { return {}; }
};

// Can be upgraded to deal a growing percentage of a monster's hit points.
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

class PlayerUnit_5004 final : public PlayerUnit, public ISpecialSkill {  // Transforms into unit 5104.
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
    void AuthorityChanged() override;
    Task<> Change();

    Scope changing;
};
