// The myth unit that its player upgrades for coins, one gamble at a time. A failed try may break it; it then reaches
// no target until it is repaired for special points. Its level decides its damage bonus and its body.
#pragma once

#include "Battle/Units/MythUnits.h"

class PlayerUnit_5010 final : public MythUnit, public ISpecialSkill {
  public:
    static constexpr int Broken = -1;
    static constexpr uint8_t Unlimited = 255;

    Net<int16_t> UpgradeLevel{this, "UpgradeLevel"};
    Net<int16_t> AppliedLevel{this, "AppliedLevel"};  // The level whose row applies; the top level's never does.
    Net<int16_t> BestLevel{this, "BestLevel"};        // Makes the avatar and the live quest count once per unit.
    Net<uint8_t> ProtectCount{this, "ProtectCount"};  // The breaks that only reset its level.

    Call<bool> Rpc_KorrinUpgradeSuccess{this, &PlayerUnit_5010::ShowSuccess, From::Owner};
    Call<bool, bool> Rpc_KorrinUpgradeFail{this, &PlayerUnit_5010::ShowFailure, From::Owner};

    using MythUnit::MythUnit;
    static int GetMaxUpgradeLevel();
    static int BuyCost();  // Of a repair.
    float DoubleUpgradeChance() const { return GetAbilityValue(1); }
    const Table::Skill_5010_Ability& LevelTableData() const { return *Table::Skill_5010_Ability::Get(AppliedLevel); }
    void SetLevel(int level);

    float AfterAttackDamagePercentage() const override;
    bool IsHideView() const override { return UpgradeLevel >= GetMaxUpgradeLevel(); }
    bool Condition() const override;
    void SpecialSkill() override;
    Panel RefreshSkillView() const override;

  private:
    void Succeed(bool isDouble);
    void Fail(bool isDestroy);
    void ShowSuccess(bool isDoubleUpgrade);
    void ShowFailure(bool isDestroy, bool isProtected);

    bool IsStateValid() const override;
    void SettingStatus() override;
    void Frame() override;
    void PlayAttackSound(int seed) override;

    bool shownBroken = false;
};
