// The myth archer. It moves with a forward roll, which strengthens its next arrow, and after two arrows at one target
// the third is a gold arrow. While its active buff lasts it shows its second body. Skill_5011_Attack fires the arrows.
#pragma once

#include "Battle/Units/MythUnits.h"

class PlayerUnit_5011 final : public MythUnit {
  public:
    static constexpr std::string_view ActiveBuff = "Buff_5011_Active";
    struct Arrow {
        bool isRoll = false, isGold = false;
    };

    Net<bool> IsForwardRoll{this, "IsForwardRoll"};  // It has moved since its last arrow.
    // The run of arrows at one target. They count when they are fired, because a guest learns of its hits much later.
    Net<int> ContinousTargetActorId{this, "ContinousTargetActorId", NetRule::Unbounded};
    Net<uint8_t> ContinousTargetCount{this, "ContinousTargetCount", uint8_t{1}};
    Net<Arrow> AttackArrow{this, "AttackArrow"};  // Of the latest attack, decided at its start.

    using MythUnit::MythUnit;
    void PrepareAttack(Monster& target) override;
    Arrow ReleaseArrow(int targetActorId);  // Returns the arrow of the running attack, and counts it.

    bool HasAbilityAttack() const;  // Whether gold arrows are unlocked.
    bool CanAbilityAttack(int targetActorId) const;
    bool IsRunningActiveBuff() const { return Buff().HasBuff(ActiveBuff); }
    float ForwardRollDamageMultiply() const;
    float ForwardRollStunAbilityValue() const { return RollAbility(3); }  // In seconds.
    float GoldArrowDamageMultiply() const;
    std::string_view GetProjectileName(bool isGoldArrow) const;
    Vec2 GetShotPosition(bool isGoldArrow) const { return AttackShotPos(isGoldArrow ? "shot_skill" : "shot"); }

  private:
    float RollAbility(size_t index) const;
    void OnMoved(bool isTeleport) override;
    void Frame() override;
    void PlayAttackSound(int seed) override;
};
