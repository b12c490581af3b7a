// Myth units with rules of their own: their base classes, and units 5002 to 5009 with their other forms. Units 5010 to
// 5013 have a file each. A unit reads its values from its ability's skill row, through SkillOf().
#pragma once

#include "Battle/Skills/Skill.h"
#include "Engine/Scope.h"

template <class T>
const T& SkillOf(int row) {
    return dynamic_cast<const T&>(*SkillController::Find(row));
}

int HiddenProfileGoal(int row);  // The value that earns a hidden avatar.
// Reports the quest to the server if the local player's count has just reached its goal.
void ReportLiveQuest(const NetPlayer& player, int questId, int before, int now);

// Its template may have further bodies, and a node "badge" with a label and an animator.
class MythUnit : public PlayerUnit {
  public:
    using PlayerUnit::PlayerUnit;

  protected:
    void Spawned() override;
    void Despawned() override;

    void Interrupt();  // Cancels its attack and its readied skill.
    float ClipLength(EUnitAnimation clip) const;
    void ShowBody(size_t index);              // Cheap enough to call every frame.
    void ShowBadge(const std::string& text);  // The same; an empty text hides the badge.
    void PlayBadge(std::string_view state);

  private:
    Node* badge = nullptr;
    std::string badgeText;
    size_t bodyIndex = 0;
};

// Plays a clip, during which it neither moves nor acts, and then becomes another unit. If its owner changes meanwhile,
// the next owner finishes the transformation.
class TransformingUnit : public MythUnit {
  public:
    Net<bool> IsChanging{this, "IsChanging"};

    using MythUnit::MythUnit;
    bool CanMove() const override { return MythUnit::CanMove() && !IsChanging; }
    bool IsRun() const override { return MythUnit::IsRun() && !IsChanging; }

    virtual void CancelChange() { IsChanging = false; }  // Also returns the price.

  protected:
    bool CanBecome(int unitId) const;          // Tells the player if there is no room.
    void BeginChange(std::string_view sound);  // On a copy it only plays the clip and the sound.
    virtual EUnitAnimation ChangeClip() const { return EUnitAnimation::Action_1; }
    virtual void FinishChange() = 0;  // Runs on the owner when the clip has ended.
    // Despawns this unit once its replacement is spawned. If the room has been taken meanwhile, it cancels the change.
    void Become(int unitId, std::function<void(Vec2 at)> onReplaced = {});

  private:
    void AuthorityChanged() override;
    Task<> AwaitClip();

    Scope changing;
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
class PlayerUnit_5003 final : public MythUnit, public ISpecialSkill {
  public:
    Net<int> AbilityLevel{this, "AbilityLevel"};

    using MythUnit::MythUnit;
    float HpPercentageMultiply() const;
    float Gathered() const override { return HpPercentageMultiply() * 100; }
    int64_t GetPercentDamage(const UnitBase& target) const override;
    bool Condition() const override;
    void SpecialSkill() override;
    Panel RefreshSkillView() const override;

  private:
    void ShowLevel();
    void Frame() override;
};

class PlayerUnit_5004 final : public TransformingUnit, public ISpecialSkill {  // Pays to become unit 5104.
  public:
    using TransformingUnit::TransformingUnit;
    int AbilityCost() const;
    bool Condition() const override;
    void SpecialSkill() override;
    Panel RefreshSkillView() const override { return {.cost = AbilityCost()}; }
    void CancelChange() override;

  private:
    static constexpr int OtherForm = 5104;
    void FinishChange() override;
};

// Swallows the monsters that it kills, except bosses, and grows stronger and bigger with each.
class PlayerUnit_5005 final : public MythUnit {
  public:
    Net<int> PlusAttackCount{this, "PlusAttackCount"};  // The monsters swallowed.

    using MythUnit::MythUnit;
    float PlusAttackDamageAbility() const;  // The attack damage that one monster adds.
    float Gathered() const override { return static_cast<float>(PlusAttackCount) * PlusAttackDamageAbility(); }
    void OnKill(UnitBase& killed) override;

  private:
    void Digest();
    void Frame() override;
    void Despawned() override;
};

class PlayerUnit_5006 final : public TransformingUnit {  // An egg that may hatch into unit 5106.
  public:
    using TransformingUnit::TransformingUnit;
    void Hatch(int seed, float chance);  // The chance is in per cent.

  private:
    void FinishChange() override;
};

class PlayerUnit_5106 final : public PlayerUnit {  // Gains attack damage for each of its player's units of its race.
  public:
    Net<float> PlusAttackDamageMultiply{this, "PlusAttackDamageMultiply"};

    using PlayerUnit::PlayerUnit;
    float AfterAttackDamagePercentage() const override { return PlusAttackDamageMultiply; }
    float Gathered() const override { return PlusAttackDamageMultiply * 100; }

  private:
    void SettingStatus() override;
    void OnUpdate() override;
};

// Its special is a free gamble: it becomes unit 5109, or it is lost.
class PlayerUnit_5009 final : public TransformingUnit, public ISpecialSkill {
  public:
    Net<bool> IsSuccess{this, "IsSuccess"};  // The roll of the running transformation, kept for a new owner.

    using TransformingUnit::TransformingUnit;
    float SpecialPercentage() const;
    bool Condition() const override { return IsValid(this) && !IsChanging; }
    void SpecialSkill() override;
    Panel RefreshSkillView() const override;

  private:
    EUnitAnimation ChangeClip() const override;
    void FinishChange() override;
};

class PlayerUnit_5109 final : public PlayerUnit {  // Finishes off the monsters that its hits leave with few hit points.
  public:
    using PlayerUnit::PlayerUnit;

  private:
    void OnTakedDamage(const UnitDamageWrapper& dealt, UnitBase& target) override;
};
