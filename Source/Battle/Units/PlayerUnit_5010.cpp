/*
 * Lets the player gamble on the unit's level through its button. SpecialSkill takes the payment on
 * the owner and rolls, Succeed or Fail settles the try, and an Rpc call then shows the result.
 * Level changes go through SetLevel, which keeps UpgradeLevel, AppliedLevel and the attack range
 * in step. The damage bonus, price, odds, body and attack sound come from the row of AppliedLevel.
 */
#include "Battle/Units/PlayerUnit_5010.h"

#include "Engine/Format.h"
#include "Framework/LocalizationManager.h"

namespace {

struct Skill_5010_Ability final : SkillSequence {
    int BuyCost = Int(0);
};
REGISTER_SKILL(Skill_5010_Ability);

}  // namespace

int PlayerUnit_5010::GetMaxUpgradeLevel() {
    // With 12 rows the levels run from -1 to 10, so the top level is 12 - 2 = 10.
    return static_cast<int>(Table::Skill_5010_Ability::Items().size()) - 2;  // The rows start at level -1.
}

int PlayerUnit_5010::BuyCost() { return SkillOf<Skill_5010_Ability>(50101).BuyCost; }

bool PlayerUnit_5010::IsStateValid() const {
    // LevelTableData dereferences its row unchecked, so a state whose levels have no row is
    // rejected here.
    return MythUnit::IsStateValid() && Table::Skill_5010_Ability::Get(UpgradeLevel) &&
           Table::Skill_5010_Ability::Get(AppliedLevel);
}

void PlayerUnit_5010::SettingStatus() {
    MythUnit::SettingStatus();
    // Fail doesn't count protections down while the double chance is above zero, so Unlimited
    // stays as it is.
    ProtectCount = DoubleUpgradeChance() > 0 ? Unlimited : static_cast<uint8_t>(GetAbilityValue(0));
}

void PlayerUnit_5010::SetLevel(int level) {
    UpgradeLevel = static_cast<int16_t>(level);
    // The top level keeps the row it climbed from: with a maximum of 10, a single step from 9
    // leaves AppliedLevel at 9.
    if (level < GetMaxUpgradeLevel()) AppliedLevel = UpgradeLevel;
    // Leaving Broken restores the range, so a repair needs no step beyond SetLevel(0).
    Status_AttackRange = level == Broken ? 0 : TableData().AttackRange;
}

float PlayerUnit_5010::AfterAttackDamagePercentage() const {
    return UpgradeLevel == Broken ? 0 : LevelTableData().PlusAttackDamagePercentage * 0.01f;
}

// ---- the special ----------------------------------------------------------------------------------------------------

bool PlayerUnit_5010::Condition() const {
    if (UpgradeLevel == Broken) return Player->SpecialPoint >= static_cast<float>(BuyCost());
    return !IsHideView() && Player->Point >= static_cast<float>(LevelTableData().Cost);
}

ISpecialSkill::Panel PlayerUnit_5010::RefreshSkillView() const {
    if (UpgradeLevel == Broken)
        return {.text = LocalizationManager::GetText("player_unit_5010_repair"), .cost = BuyCost()};
    std::string chance = Format("{0:0.#}%", LevelTableData().SuccessPercentage);
    return {.text = LocalizationManager::GetText("player_unit_5010_upgrade_button2", chance),
            .cost = LevelTableData().Cost,
            .currency = EPointType::Point};
}

void PlayerUnit_5010::SpecialSkill() {
    // The button's condition is checked again, so a call that can't be paid for, or comes at the
    // top level, changes nothing.
    if (!Mine() || !Condition()) return;
    if (UpgradeLevel == Broken) {
        Player->PaySpecialPoint(static_cast<float>(BuyCost()));
        return SetLevel(0);
    }
    const auto& row = LevelTableData();
    Player->PayPoint(static_cast<float>(row.Cost));
    Well512 random(Seed());
    auto rolls = [&](float chance) { return chance > 0 && random.NextPercentage() <= chance; };
    // The first draw decides success, a second one the extra outcome. With a success rate of 60, a
    // draw of 45 succeeds and 75 fails; a destroy chance of 20 then means a break on 20 or less.
    if (random.NextPercentage() <= row.SuccessPercentage)
        Succeed(rolls(DoubleUpgradeChance()));
    else
        Fail(rolls(row.DestroyPercentage));
}

void PlayerUnit_5010::Succeed(bool isDouble) {
    constexpr int Quest = 108, Profile = 150101;
    // A double from one below the maximum gains a single level.
    SetLevel(std::min(UpgradeLevel + (isDouble ? 2 : 1), GetMaxUpgradeLevel()));
    // The old best is kept so that the profile counts only when this try reaches the goal. With a
    // goal of 5, going from 4 to 6 adds 1; climbing back after a break adds nothing.
    int before = BestLevel, goal = std::max(HiddenProfileGoal(Profile), 1);
    BestLevel = std::max(BestLevel.Get(), UpgradeLevel.Get());
    if (before < goal && BestLevel >= goal) Player->AddProfileValue(UnitId, 1);
    ReportLiveQuest(*Player.Get(), Quest, before, BestLevel);
    Rpc_KorrinUpgradeSuccess(isDouble);
}

// Without a break the level stays as it was. A protected break resets it to 0 and uses up one
// protection, unless the double chance is above zero. Both flags are sent because a protected
// break shows the breaking effect and the shield.
void PlayerUnit_5010::Fail(bool isDestroy) {
    static constexpr std::array FailSounds{"ingame_gamble_roulette_fail", "ingame_gamble_roulette_fail_vox1",
                                           "ingame_gamble_roulette_fail_vox2", "ingame_gamble_roulette_fail_vox3"};
    bool isProtected = isDestroy && ProtectCount > 0;
    if (isProtected) {
        if (DoubleUpgradeChance() <= 0) --ProtectCount;
        SetLevel(0);
    } else if (isDestroy) {
        PlayUnitSound(RandomExtensions::Random(FailSounds, Seed()));
        SetLevel(Broken);
    }
    Rpc_KorrinUpgradeFail(isDestroy, isProtected);
}

// ---- visuals and sound ----------------------------------------------------------------------------------------------

void PlayerUnit_5010::ShowSuccess(bool isDoubleUpgrade) {
    if (isDoubleUpgrade) EffectManager::Spawn("Fx_5010_text_Success2", Position(), {.attach = SceneObject()});
    EffectManager::Spawn("Fx_LevelUp", Position(), {.attach = SceneObject()});
    PlayBadge("Success");
    PlayUnitSound("ingame_myth_korrin_reinforce_success");
}

void PlayerUnit_5010::ShowFailure(bool isDestroy, bool isProtected) {
    PlayBadge("Fail");
    PlayUnitSound("ingame_myth_korrin_reinforce_fail");
    if (isDestroy) EffectManager::Spawn("Fx_5010_Broken", Position());
    if (isDestroy && isProtected) EffectManager::Spawn("Fx_5010_Broken_Shield", Position(), {.attach = SceneObject()});
}

void PlayerUnit_5010::Frame() {
    MythUnit::Frame();
    ShowBody(static_cast<size_t>(LevelTableData().AnimationIndex));
    if (!Screens().Watched()) return;
    bool isBroken = UpgradeLevel == Broken;
    ShowBadge(isBroken ? "" : fmt::format("+{}", UpgradeLevel.Get()));
    // The sign is touched only when the broken state changes. The exchange comes after the Watched
    // check, so a change missed while unwatched is caught up on the next watched frame.
    if (std::exchange(shownBroken, isBroken) == isBroken) return;
    constexpr auto Sign = "Fx_5010_OutOfOrder";
    if (isBroken)
        ShowBodyEffect(Sign);
    else
        HideBodyEffect(Sign);
}

void PlayerUnit_5010::PlayAttackSound(int) {
    const auto& sounds = TableData().AttackSoundNames;
    // Body 0 uses the second sound and the others the third; a shorter list stays silent.
    size_t index = LevelTableData().AnimationIndex == 0 ? 1 : 2;
    if (index < sounds.size()) PlayUnitSound(sounds[index]);
}

REGISTER_UNIT(PlayerUnit_5010);
