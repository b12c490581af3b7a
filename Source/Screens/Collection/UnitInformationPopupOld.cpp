/*
 * Shows a unit through tabs, one for its own stats and one for each skill. OnRefresh fills the
 * parts common to the tabs and then calls RefreshTab, which picks the rows from one of the two
 * StatsOf overloads. The selected tab lives in the record as CurrentTabIndex, and SelectTab
 * changes it there. Buying and upgrading wait for the controller and, on success, redraw before
 * refreshing the reddots.
 */
#include "Screens/Collection/UnitInformationPopupOld.h"

#include "Battle/Units/UnitTexts.h"
#include "Framework/SoundController.h"
#include "Framework/Ui/Rehearsal.h"
#include "OutGame/Controller/Reddot.h"
#include "OutGame/Controller/Unit.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/Seen.h"
#include "Screens/Common/UpgradeProgress.h"

REGISTER_SCREEN(UnitInformationPopupOld);

using Self = UnitInformationPopupOld;

// The unit is passed as its own form too, since this popup doesn't switch forms.
static std::vector<UnitStatusParam> StatsOf(const Table::PlayerUnit& unit, int level) {
    return {UnitStatusParam::AttackDamage(unit, unit, level),
            UnitStatusParam::AttackSpeed(unit, unit, level),
            {.Type = ESkillParamType::AttackRange, .Value = unit.AttackRange},
            {.Type = ESkillParamType::MoveSpeed, .Value = unit.MoveSpeed}};
}

// Chance and cooltime get a row only when above zero. Parameters follow in the skill's own order,
// without those of type None and those that CanShowParamType turns down.
static std::vector<UnitStatusParam> StatsOf(const Table::PlayerUnit& unit, const Table::Skill& skill) {
    std::vector<UnitStatusParam> stats;
    if (skill.Chance > 0) stats.push_back({.Type = ESkillParamType::Chance, .Value = skill.Chance});
    if (skill.Cooltime > 0) stats.push_back({.Type = ESkillParamType::Cooltime, .Value = skill.Cooltime});
    for (const auto& [type, value] : skill.Parameters) {
        if (type == ESkillParamType::None || !SkillTextExtensions::CanShowParamType(type)) continue;
        // Damage is stored as a percentage of the unit's attack: 250 with an attack of 40 gives
        // 250 * 40 * 0.01 = 100. Other types are shown as they are. The attack is the table's
        // value, whatever the unit's level.
        stats.push_back(
            {.Type = type, .Value = type == ESkillParamType::Damage ? value * unit.AttackDamage * 0.01f : value});
    }
    return stats;
}

void UnitInformationPopupOld::OnOpen(const Param& param) {
    for (Burst& effect : upgradeEffects) effect.Stop();
    MarkSeen(SeenKind::Unit, param.TableData->Id);
    Controller::Reddot::Refresh();
}

void UnitInformationPopupOld::OnRefresh(const Param& param) {
    // The record must name a unit, as there is no null check here or in OnOpen.
    const Table::PlayerUnit& unit = *param.TableData;
    const Table::MythicalUnit* myth = unit.Mythical;
    auto progress = UpgradeProgress::OfUnit(unit);
    iconImage.Load(unit.IconResoucePath());
    nameText.Say(unit.Name);
    levelText.Set("{0}", progress.level);
    // This gauge counts cards even for a myth unit.
    gaugeView.Set(progress.owned ? OutGameClient::Role().GetUnit(unit.Id)->quantity : 0, progress.need);

    recipeButton.RefreshIf(myth, {.OnClick = {this, &Self::OnClickRecipe}});
    upgradeButton.RefreshIf(progress.owned,
                            {.CountText = Format("{0}", progress.gold), .OnClick = {this, &Self::OnClickUpgrade}});
    // The price is computed even when the button stays hidden, hence the second test of myth
    // inside the text.
    buyButton.RefreshIf(myth && !progress.owned,
                        {.CountText = Format("{0}", myth ? myth->Price : 0), .OnClick = {this, &Self::OnClickBuy}});
    topGoodsView.RefreshIf(progress.owned, {{ItemType::Gold}});
    RefreshTab(progress.level);
    if (myth)
        needUnitIcons.Fill(myth->NeedUnits, [](Image& icon, const auto* need) { icon.Load(need->IconResoucePath()); });
}

void UnitInformationPopupOld::RefreshTab(int level) {
    const Table::PlayerUnit& unit = *Data.TableData;
    auto skills = unit.AllSkills();
    infoButton.Refresh({.OnClick = {this, &Self::SelectTab, int{Param::InfoTab}}});
    int index = 0;
    skillButtons.Fill(skills, [&](const Table::Skill* skill) {
        // Each button captures its own copy of the counter, so the first selects tab 0, the second
        // tab 1 and so on.
        return SkillButtonParam{.TableData = skill,
                                .OnClick = [this, tab = index++](SkillButtonView&) { SelectTab(tab); }};
    });

    // InfoTab is -1, which becomes the largest size_t and so fails the comparison below. An index
    // beyond the skills or the buttons also ends on the info tab: with three skills, 2 is the last
    // that counts.
    auto tab = static_cast<size_t>(Data.CurrentTabIndex);
    bool ofSkill = tab < std::min(skills.size(), skillButtons.size());
    if (ofSkill) {
        statusViews.Fill(StatsOf(unit, *skills[tab]));
        descriptionTitleText.Say(skills[tab]->Name);
        descriptionText.SetText(UnitTextExtensions::GetSkillDescription(unit, *skills[tab], level), true);
    } else {
        statusViews.Fill(StatsOf(unit, level));
        descriptionTitleText.Set("[{0}]", LocalizationManager::GetText("popup_unitinformation_info"));
        descriptionText.Say(unit.Description);
    }
    // The highlight moves under the chosen button and keeps its local placement, so it sits alike
    // on each. The index is within skillButtons because ofSkill has checked it.
    tabHighlight.SetParent(ofSkill ? skillButtons[tab].node : infoButton.node, Keep::Local);
}

void UnitInformationPopupOld::SelectTab(int index) {
    Edit([index](Param& param) { param.CurrentTabIndex = index; });
}

Task<> UnitInformationPopupOld::OnClickBuy() {
    if (!co_await showing.During(Controller::Unit::BuyUnit(Data.TableData->Id))) co_return;
    Redraw();
    Controller::Reddot::Refresh();
}

Task<> UnitInformationPopupOld::OnClickUpgrade() {
    // A failed upgrade leaves before the burst and the sound, and the popup stays as it was.
    if (!co_await showing.During(Controller::Unit::UpgradeUnit(Data.TableData->Id))) co_return;
    upgradeEffects[static_cast<size_t>(Data.TableData->Grade)].Play();
    SoundController::Play("outgame_hero_upgrade", {.Volume = 0.5f});
    Redraw();
    Controller::Reddot::Refresh();
}

SCREEN_EXAMPLE(UnitInformationPopupOld, Info) { return {Table::PlayerUnit::Get(3003)}; }
// Asks for the third skill's tab.
SCREEN_EXAMPLE(UnitInformationPopupOld, Skill) { return {Table::PlayerUnit::Get(5009), 2}; }
