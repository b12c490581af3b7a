/*
 * Shows the unit on a board cell: its portraits, stats and skills, the text of the selected tab
 * and the treasure of a 5012 unit. OnRefresh draws everything from the cell, and OnUpdate repeats
 * it at an interval while the view is open, so that changing stats stay current. LastUnitId links
 * the two: OnRefresh stores the drawn unit's id, and OnUpdate hides the view when the cell no
 * longer holds that unit.
 */
#include "Screens/Battle/InGameUnitInformationView.h"

#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/UnitSpawnHelper.h"
#include "Battle/Skills/Skill.h"
#include "Battle/Units/PlayerUnit_5012.h"
#include "Battle/Units/UnitTexts.h"
#include "Engine/Utf8.h"
#include "Framework/Ui/Rehearsal.h"
#include "OutGame/OutGameClient.h"
#include "Screens/Battle/GamePage.h"
#include "Screens/Battle/InteractionView.h"
#include "Screens/Common/GlobalSpriteConfig.h"

REGISTER_SCREEN(TreasureInfoView);
REGISTER_SCREEN(InGameUnitInformationView);

// The player must already have such a unit, as at(0) throws on an empty list.
static InGameUnitInformationParam CellOf(int unitId) {
    return {PlayerContainer::LocalPlayer()->GetPlayerUnits(unitId).at(0)->GetBoardCell()};
}
BATTLE_EXAMPLE(InGameUnitInformationView, Myth) { return CellOf(5001); }
BATTLE_EXAMPLE(InGameUnitInformationView, Treasure) {
    // The next line looks the unit up at once, so the spawn has to come first.
    UnitSpawnHelper::SpawnPlayer(*PlayerContainer::LocalPlayer(), 5012).Detach();
    InGameUnitInformationParam cell = CellOf(5012);
    dynamic_cast<PlayerUnit_5012&>(*cell.Unit()).OwnedTreasureId = TreasureInfoParam::Example().TableData->TreasureId;
    return cell;
}
BATTLE_EXAMPLE(InGameUnitInformationView, Three) { return CellOf(3002); }

constexpr RealSeconds RefreshInterval{0.2};

void TreasureInfoView::OnRefresh(const Param& param) {
    const Table::Skill_5012_Ability& row = *param.TableData;
    iconImage.Load("Icon/Treasure/" + row.IconName);
    // A grade outside the colour list keeps the colour that the image already has.
    if (row.Grade >= 0 && row.Grade < std::ssize(gradeBgColors)) {
        iconBgImage.color = gradeBgColors[static_cast<size_t>(row.Grade)];
    }
    stars.First(row.Grade);
    titleText.Say(row.TreasureName);
    std::vector<FormatValue> values;
    for (float value : row.BuffValues) values.push_back(format::Value(value));
    descText.SetText(Label::Localize(row.TreasureDesc, values), true);
}

void InGameUnitInformationView::OnRefresh(const Param& param) {
    const PlayerUnit* unit = param.Unit();
    const NetPlayer* owner = unit ? unit->Player.Get().Get() : nullptr;
    // Covers an empty cell as well as a unit without an owner; the code below dereferences both.
    if (!owner) return Hide();
    const Table::PlayerUnit& row = unit->TableData();
    // The exchange stores the new id and returns the old one. Going from 5001 to 3002 returns to
    // the first tab, while a periodic redraw of the same unit keeps the player's tab.
    if (std::exchange(LastUnitId, row.Id) != row.Id) CurrentTabIndex = 0;
    place.SetAnchoredPosition({0, owner->IsLocalPlayer() ? ownY : otherY});

    for (Image& portrait : unitImages) portrait.Load(UnitIcon(*owner, row));
    // The portraits all carry the same icon; the number of units on the cell decides how many are
    // used.
    unitImages.First(param.BoardCell->GetCount());
    std::string grade = GradeName(row.Grade);
    unitFrameImage.Load("UI/Card/" + grade);
    unitGradeTableImage.Load("UI/Chip/" + grade);
    gradeTableText.Say("unit_grade_" + grade);
    nameText.Say(row.Name);
    raceIconImage.Load(row.IconRaceResoucePath());
    raceText.Say(fmt::format("race_property_{}", EnumName(row.RaceType)));
    attackRangeText.Say("status_attackrange_" + Utf8::Lower(EnumName(row.AttackType)));
    favoriteButton.Show(owner->IsLocalPlayer() && row.IsMythical() && OutGameClient::Role().IsFavorite(row.Id));
    // The cast gives null for other units, and a digger may have no treasure row yet; the treasure
    // view is hidden in both cases.
    const auto* digger = dynamic_cast<const PlayerUnit_5012*>(unit);
    const auto* treasure = digger ? digger->TreasureTableData() : nullptr;
    treasureInfoView.RefreshIf(treasure != nullptr, {treasure});
    RefreshStats(*unit);
    RefreshSkillButtons(*unit);
}

void InGameUnitInformationView::RefreshStats(const PlayerUnit& unit) {
    auto show = [](Label& baseText, Label& plusText, float base, float total, std::string_view digits) {
        baseText.SetText(FormatNumber(base, digits));
        std::string boost = FormatNumber(total - base, digits);
        // The formatted text is tested too, so that a tiny bonus doesn't appear as "+0". With a
        // base of 100 and a total of 100.3, the digits "0" give "0" and the label stays hidden.
        plusText.Show(total > base && boost != "0");
        plusText.SetText("+" + boost);
    };
    show(attackDamageText, plusAttackDamageText, unit.Status_AttackDamage->baseValue, unit.AttackDamage(), "0");
    show(attackSpeedText, plusAttackSpeedText, unit.Status_AttackSpeed->baseValue, unit.AttackSpeed(), "0.##");
}

static bool IsLocked(const PlayerUnit& unit, const Table::Skill& skill) {
    const Table::PlayerUnitAbility* abilities = unit.TableData().Ability;
    // A skill without the lock flag is open, and a flagged skill of a unit without abilities stays
    // locked; the flag itself is the answer in both cases.
    if (!skill.IsAbilityLock || !abilities) return skill.IsAbilityLock;
    // Otherwise the skill is locked until one of the SkillUnlock abilities for the unit's level
    // names its id as the first value. Abilities without values are skipped, so the index 0 is
    // valid.
    return std::ranges::none_of(abilities->GetAbilities(EAbilityType::SkillUnlock, unit.Level()), [&](const auto* one) {
        return !one->Values.empty() && static_cast<int>(one->Values[0]) == skill.Id;
    });
}

void InGameUnitInformationView::RefreshSkillButtons(const PlayerUnit& unit) {
    const Table::PlayerUnit& row = unit.TableData();
    std::vector<const Table::Skill*> skills = row.AllSkills();
    int next = 0;
    skillButtons.Fill(skills, [&](const Table::Skill* skill) {
        // The index follows the order of skills, because OnClickSkill receives it and
        // CurrentTabIndex is used below to index the same list.
        int index = next++;
        return SkillButtonParam{.TableData = skill,
                                .IsLock = IsLocked(unit, *skill),
                                .OnClick = {this, &InGameUnitInformationView::OnClickSkill, index},
                                .IsSelect = index == CurrentTabIndex};
    });

    // An index outside the list shows the unit's own description instead. This includes tab 0 of a
    // unit without skills.
    bool isSkill = CurrentTabIndex >= 0 && CurrentTabIndex < std::ssize(skills);
    titleRoot.Show(isSkill);
    if (!isSkill) {
        descriptionTitleText.Set("[{0}]", LocalizationManager::GetText("popup_unitinformation_info"));
        return descriptionText.Say(row.Description);
    }
    const Table::Skill& skill = *skills[static_cast<size_t>(CurrentTabIndex)];
    descriptionTitleText.Say(skill.Name);
    // A skill with a registered sequence writes its own description from the live unit; for the
    // others the text is built from the table rows, the level and the owner.
    if (const SkillSequence* sequence = SkillController::Find(skill.Id)) {
        descriptionText.SetText(sequence->GetDescription(unit), true);
    } else {
        const NetPlayer* owner = unit.Player.Get().Get();
        descriptionText.SetText(UnitTextExtensions::GetSkillDescription(row, skill, unit.Level(), owner), true);
    }
    // This compares by enum order, so each type placed up to Attack counts as passive. Reordering
    // ESkillType would change which mark is shown.
    passiveRoot.Show(skill.SkillType <= ESkillType::Attack);
    skillRoot.Show(skill.SkillType == ESkillType::Chance);
    activeRoot.Show(skill.SkillType == ESkillType::Active);
}

void InGameUnitInformationView::Select(int tab) {
    CurrentTabIndex = tab;
    Redraw();
}

void InGameUnitInformationView::OnUpdate() {
    if (!IsShow() || IsHiding()) return;  // While it hides, Data may already be that of the next unit.
    const PlayerUnit* unit = Data.Unit();
    if (!unit || unit->UnitId != LastUnitId) return Hide();  // Its units were moved, sold or used up.
    // The check above runs every frame and only the redraw waits, so the view closes without delay
    // when its unit is gone.
    if (Loop().RealTime() < nextRefresh) return;
    // Counted from now, so a long frame leads to one redraw and not to several in a row.
    nextRefresh = Loop().RealTime() + RefreshInterval;
    Redraw();
    // The overlay's special skill is refreshed at the same pace, with the overlay's own Data, and
    // only while it is shown.
    auto* overlay = Views().Find<InteractionView>();
    if (overlay && overlay->IsShow()) overlay->RefreshSpecialSkill(overlay->Data);
}

void InGameUnitInformationView::OnHide() {
    // The interaction overlay closes along with this view; without a current page there is nothing
    // to close.
    if (GamePage* page = GamePage::Current()) page->tryHideInteractionView();
}

void InGameUnitInformationView::OnAfterHide() {
    EventManager::emit(GlobalSignal::Event_InGameUnitInformationView_Hide);
}
