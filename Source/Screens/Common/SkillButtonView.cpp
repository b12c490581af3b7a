/*
 * Draws either a skill or an ability, depending on whether Ability() finds an entry. Plain skills
 * and abilities that carry a skill both end in ShowSkill(); other abilities get the icon of their
 * type.
 */
#include "Screens/Common/SkillButtonView.h"

#include "Engine/Numbers.h"
#include "Screens/Common/GlobalSpriteConfig.h"

REGISTER_SCREEN(SkillButtonView);

const Table::PlayerUnitAbility::Ability* SkillButtonParam::Ability() const {
    bool known = AbilityTable && AbilityIndex >= 0 && AbilityIndex < static_cast<int>(AbilityTable->Abilities.size());
    return known ? &AbilityTable->Abilities[static_cast<size_t>(AbilityIndex)] : nullptr;
}

SkillButtonParam SkillButtonParam::Example() {
    return {.Level = 3, .AbilityTable = &Table::PlayerUnitAbility::Items().front(), .AbilityIndex = 1};
}

void SkillButtonView::OnRefresh(const Param& param) {
    const auto* ability = param.Ability();
    unlockLevel.Show(ability);
    selectRoot.Show(param.IsSelect);
    // An ability ignores IsLock: one of level 5 is locked at unit level 4 and open at 5.
    lockRoot.Show(ability ? param.Level < ability->Level : param.IsLock);
    if (!ability) return ShowSkill(param.TableData);
    unlockLevel.Set("Lv.{0}", ability->Level);
    // For these two types the first value is the id of a skill, stored as a number.
    bool ofSkill = ability->Type == EAbilityType::SkillUnlock || ability->Type == EAbilityType::SkillUpgrade;
    if (ofSkill && !ability->Values.empty()) return ShowSkill(Table::Skill::Get(ToWhole<int>(ability->Values[0])));
    iconImage.Load(GlobalSpriteConfig::GetAbilityIcon(ability->Type));
    // Clears the mark that an active skill may have left on this button.
    specialRoot.Show(false);
}

void SkillButtonView::ShowSkill(const Table::Skill* skill) {
    if (!skill) return;
    iconImage.Load(skill->IconPath());
    specialRoot.Show(skill->SkillType == ESkillType::Active);
}
