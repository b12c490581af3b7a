/*
 * Draws everything about one unit and runs the player's actions on it. OnRefresh takes a single
 * UpgradeProgress reading and hands it to the helper refreshers, so level, ownership and readiness
 * agree across the popup. Level, price and abilities come from Data.TableData, while the portrait,
 * skills and description follow ShownForm, which IsTrans can switch. The click handlers wait for a
 * controller or another popup and then redraw, and they keep the unit or its id beforehand where
 * the record may change during the wait. Skill and link taps all lead to ShowSkillDetail.
 */
#include "Screens/Collection/UnitInformationPopup.h"

#include "Battle/Units/UnitTexts.h"
#include "Engine/Numbers.h"
#include "Engine/Ui/LastTap.h"
#include "Framework/SoundController.h"
#include "Framework/Ui/Rehearsal.h"
#include "Framework/Ui/Toast.h"
#include "OutGame/Controller/Reddot.h"
#include "OutGame/Controller/Unit.h"
#include "OutGame/EventLogger.h"
#include "OutGame/GDRoleHelper.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/RewardParams.h"
#include "OutGame/Seen.h"
#include "Screens/Collection/CollectionOrder.h"
#include "Screens/Collection/SkinChangePopup.h"
#include "Screens/Collection/UnitResetPopup.h"
#include "Screens/Common/GlobalSpriteConfig.h"
#include "Screens/Common/Grow.h"
#include "Screens/Common/UpgradeProgress.h"

REGISTER_SCREEN(UnitInformationPopup);

using Self = UnitInformationPopup;

// A skill without the lock flag is open at once, and a flagged one on a unit with no ability table
// stays locked. Otherwise it opens when one of the SkillUnlock abilities returned for this level
// carries the skill's id as its first value. Abilities without values are passed over before that
// value is read.
static bool IsSkillLocked(const Table::PlayerUnit& unit, const Table::Skill& skill, int level) {
    if (!skill.IsAbilityLock || !unit.Ability) return skill.IsAbilityLock;
    return std::ranges::none_of(unit.Ability->GetAbilities(EAbilityType::SkillUnlock, level), [&](const auto* ability) {
        return !ability->Values.empty() && ToWhole<int>(ability->Values[0]) == skill.Id;
    });
}

// Null has two causes, no Trans record or one of a different grade, so callers have to test the
// result before using it.
const Table::PlayerUnit* UnitInformationPopup::OtherForm() const {
    const Table::PlayerUnit* other = Data.TableData->Trans;
    return other && other->Grade == Data.TableData->Grade ? other : nullptr;
}

// ---- life cycle -----------------------------------------------------------------------------------------------------

void UnitInformationPopup::OnOpen(const Param& param) {
    // Leaving here also means that no signal is listened to, so neither Redraw nor RefreshReddot
    // is called by one for a record without a unit.
    if (!param.TableData) return;
    // A new skin can alter the portrait and so needs a full redraw, whereas the reddot signal
    // touches only the dot on the skin button.
    showing.Listen(EventManager::Of(GlobalSignal::Event_SkinChange), {this, &Self::Redraw});
    showing.Listen(EventManager::Of(GlobalSignal::Event_Refresh_Main_Reddot), {this, &Self::RefreshReddot});
    // The unit is marked before the refresh, so that the refresh already finds it seen.
    MarkSeen(SeenKind::Unit, param.TableData->Id);
    Controller::Reddot::Refresh();
}

void UnitInformationPopup::OnHide() { EventManager::emit(GlobalSignal::Event_Active_SkinPresent); }

void UnitInformationPopup::ResetEffect() {
    for (Burst& effect : upgradeEffects) effect.Stop();
    for (UnitOptionView& option : optionViews) option.Reset();
}

// The arrows call this with the neighbouring unit. Effects stop first, or the former unit's burst
// would play on over the new one. The record is built afresh: ShowButton is carried over, but
// IsTrans is not and returns to its default.
void UnitInformationPopup::ShowUnit(const Table::PlayerUnit* unit) {
    ResetEffect();
    Refresh({.TableData = unit, .ShowButton = Data.ShowButton, .ShowQuickArrows = true});
}

// ---- drawing --------------------------------------------------------------------------------------------------------

void UnitInformationPopup::OnRefresh(const Param& param) {
    if (!param.TableData) return Hide();  // A reward or a ranking may name a unit that the tables lack.
    auto progress = UpgradeProgress::OfUnit(*param.TableData);
    topGoodsView.RefreshIf(progress.owned && param.ShowButton,
                           {{ItemType::Stamina, ItemType::Gold, ItemType::Diamond}});
    RefreshPortrait(progress);
    RefreshGauge(progress);
    RefreshAbilities(progress);
    RefreshButtons(progress);
    RefreshReddot();
    // Takes away the list that RefreshDefaultSkills may have laid over the pages.
    passiveSkillList.node.Show(false);

    const Table::PlayerUnit& form = ShownForm();
    unitDescText.Say(fmt::format("player_unit_description_{}", form.Id));
    if (!form.BestPositions.empty()) {
        // Block i is shown when the number i is in the list: positions 0 and 5 show the first and
        // sixth blocks and hide the other sixteen.
        for (size_t i = 0; i < mapBlocks.size(); ++i) mapBlocks[i].Show(::Has(form.BestPositions, static_cast<int>(i)));
    }

    // Without arrows the list is empty, which leaves the walk no neighbour to go to.
    auto siblings = param.ShowQuickArrows ? CollectionOrder::Units(progress.owned) : CollectionOrder::UnitList();
    quickArrows.Walk(siblings, param.TableData, this, &Self::ShowUnit);
}

void UnitInformationPopup::RefreshPortrait(const UpgradeProgress& progress) {
    const Table::PlayerUnit& form = ShownForm();
    // The skin is looked up by the shown form's id, so each form can wear its own. Zero or less
    // means that no skin is worn, and the form's table icon is used.
    int skin = OutGameClient::Role().GetUnitCurrentSkin(form.Id);
    iconImage.Load(skin > 0 ? Table::PlayerUnit::GetCurSkinIconPath(skin) : form.IconResoucePath());
    gradeImage.Load(fmt::format("UI/Grade/{}", static_cast<int>(form.Grade)));
    nameText.Say(form.Name);
    levelText.Set(progress.max ? "Max" : "Lv.{0}", progress.level);
    gradeText.Say("unit_grade_" + GradeName(form.Grade));
    raceText.Say(fmt::format("race_property_{}", EnumName(form.RaceType)));
    rangeText.Say(form.IsMelee() ? "status_attackrange_melee" : "status_attackrange_ranged");
}

void UnitInformationPopup::RefreshGauge(const UpgradeProgress& progress) {
    // Read from the record's unit and not from the shown form, so changing the form leaves the
    // gauge and the needed units as they are.
    const Table::MythicalUnit* myth = Data.TableData->Mythical;
    gaugeView.Show(!myth);
    for (Node& root : mythicalRoots) root.Show(myth);
    progress.Draw(myth ? mythicalGauge : gaugeView);
    (myth ? mythicalUpgradeRoot : upgradeRoot).Show(progress.ready);
    if (!myth) return;
    // Counts down once for each unit filled in. With three units the callback sees 2, 1 and 0, so
    // the first two get the sign and the third doesn't. This depends on the units being filled in
    // list order.
    size_t remaining = myth->NeedUnits.size();
    needUnitViews.Fill(myth->NeedUnits, [&](const Table::PlayerUnit* unit) {
        // IsLast shows the plus sign after the unit.
        return InGameMythicalUnitChildrenParam{.TableData = unit, .IsLast = --remaining > 0, .IsOutGame = true};
    });
}

void UnitInformationPopup::RefreshAbilities(const UpgradeProgress& progress) {
    const Table::PlayerUnit &unit = *Data.TableData, &form = ShownForm();
    auto damage = UnitStatusParam::AttackDamage(unit, form, progress.level);
    // At the top level there is no next level to gain from. Clearing the bonus must come before
    // the next line, which then also leaves CanUpgrade false.
    if (progress.max) damage.PlusValue = 0;
    damage.CanUpgrade = progress.ready && damage.PlusValue > 0;
    status_AttackDamage.Refresh(damage);
    status_AttackSpeed.Refresh(UnitStatusParam::AttackSpeed(unit, form, progress.level));

    std::vector<UnitOptionParam> options;
    for (size_t i = 0; unit.Ability && i < unit.Ability->Abilities.size(); ++i) {
        // At level 5 with an upgrade ready, an ability of level 3 counts as upgraded, one of level
        // 6 as the next to gain, and one of level 9 as neither.
        int level = unit.Ability->Abilities[i].Level;
        options.push_back({.TableData = unit.Ability,
                           .AbilityIndex = i,
                           .IsUpgraded = progress.level >= level,
                           .CanUpgrade = progress.ready && level == progress.level + 1,
                           .OnClickLink = {this, &Self::OnClickLink}});
    }
    optionViews.Fill(options);

    // The skills belong to the shown form, but whether they are locked is judged by the record's
    // unit, its abilities and its level.
    skillButtons.Fill(form.AllSkills(), [&](const Table::Skill* skill) {
        return SkillButtonParam::MakeSkill(skill, IsSkillLocked(unit, *skill, progress.level),
                                           {this, &Self::OnClickSkill});
    });
}

void UnitInformationPopup::RefreshDefaultSkills() {
    const Table::PlayerUnit& form = ShownForm();
    int level = UpgradeProgress::OfUnit(*Data.TableData).level;
    std::vector<PassiveSkillParam> rows;
    for (const Table::Skill* skill : form.AllSkills()) {
        // Only the flag counts here: a skill that an ability has already unlocked is still left
        // out.
        if (!skill->IsAbilityLock) rows.push_back({&form, skill, level});
    }
    passiveSkillList.node.Show();
    // This list has no fixed number of views, so there must be enough of them before the rows are
    // filled in.
    Grow(passiveSkillViews, rows.size(), passiveSkillList.content);
    passiveSkillViews.Fill(rows);
}

void UnitInformationPopup::RefreshButtons(const UpgradeProgress& progress) {
    const Table::PlayerUnit& unit = *Data.TableData;
    bool mythButtons = Data.ShowButton && unit.HasMythical();
    // The price is worked out for every unit, so one without a Mythical record gets 0 instead of a
    // read through null. Only the buy button uses it, and that is hidden for such a unit.
    int price = unit.HasMythical() ? unit.Mythical->Price : 0;
    bool lacksDiamonds = OutGameClient::Diamond() < price;

    skinButton.RefreshIf(Data.ShowButton, {.OnClick = {this, &Self::OnClickSkin}});
    // Upgrade needs an owned unit and buy an unowned one, so the two never show together.
    upgradeButton.RefreshIf(Data.ShowButton && progress.owned && !progress.max,
                            progress.PriceButton({this, &Self::OnClickUpgrade}));
    buyButton.RefreshIf(mythButtons && !progress.owned, {.IsLock = lacksDiamonds,
                                                         .IsNotEnough = lacksDiamonds,
                                                         .CountText = Format("{0}", price),
                                                         .OnClick = {this, &Self::OnClickBuy},
                                                         .Spends = true});
    favoriteButton.RefreshIf(mythButtons && progress.owned, {.IsOn = OutGameClient::Role().IsFavorite(unit.Id),
                                                             .OnClick = {this, &Self::OnClickFavorite}});
    changeButton.RefreshIf(mythButtons && OtherForm(), {.OnClick = {this, &Self::OnClickChange}});
    // A reset takes the unit back to level 1, so there is something to reset only from level 2
    // upwards.
    resetButton.RefreshIf(unit.IsMythical() && progress.level > 1 && OutGameClient::MythicalResetCount() > 0,
                          {.OnClick = {this, &Self::OnClickReset}});
}

void UnitInformationPopup::RefreshReddot() {
    skinRedDot.Show(Data.ShowButton && Controller::Reddot::CanNewUnitSkin(Data.TableData->Id));
}

// ---- actions --------------------------------------------------------------------------------------------------------

Task<> UnitInformationPopup::OnClickUpgrade() {
    if (Service<LastTap>().IsHasty()) co_return;  // The tap was meant for the card.
    // Kept across the wait, because an arrow tap can put another unit into Data before the answer
    // comes.
    const Table::PlayerUnit* unit = Data.TableData;
    if (!co_await Controller::Unit::UpgradeUnit(unit->Id)) co_return;
    // Runs before the check below, since the upgrade holds even if the popup has closed or moved
    // on.
    CollectionOrder::RedrawAfterAction(*this);
    if (!IsShow() || Data.TableData != unit) co_return;  // The player has closed the popup or tapped an arrow.

    SoundController::Play("outgame_hero_upgrade", {.Volume = 0.5f});
    // The grade is used directly as an index, so its value must stay within the five bursts, 0 to
    // 4.
    upgradeEffects[static_cast<size_t>(unit->Grade)].Play();
    // Read again, as the upgrade has just changed it. On reaching level 6, the first visible row
    // whose ability has level 6 plays its animation; if there is none, nothing more happens.
    int level = OutGameClient::Role().GetUnitLevel(unit->Id);
    for (UnitOptionView& option : optionViews) {
        if (option.IsShow() && option.Data.Ability().Level == level) co_return option.PlayUnlockAnim();
    }
}

Task<> UnitInformationPopup::OnClickBuy() {
    const Table::PlayerUnit* unit = Data.TableData;
    // Checked before anything is requested. The message takes the road from the first unlock
    // parameter and its second argument from the next, so a unit that fails the check needs both.
    if (!ConditionHelper::IsWaveCleanOk(*unit)) {
        std::string road = LocalizationManager::GetText(fmt::format("lobby_road_{}", unit->UnlockParams[0]));
        co_return Toast::Show(LocalizationManager::GetText("normal80_condtion_1", road, unit->UnlockParams[1]));
    }
    // The new unit is revealed even if this popup has closed meanwhile.
    if (!co_await Controller::Unit::BuyUnit(unit->Id)) co_return;
    MarkSeen(SeenKind::Unit, unit->Id);
    CollectionOrder::RedrawAfterAction(*this);
    co_await Open(GiveMythicalUnitParam{.TableData = unit});
}

Task<> UnitInformationPopup::OnClickFavorite() {
    // Copied before the wait, so that the log names the unit that was tapped even if Data has
    // changed since.
    int id = Data.TableData->Id;
    if (!co_await Controller::Unit::SetFavoriteUnit(id)) co_return;
    EventLogger::FavoriteHero(id);
    CollectionOrder::RedrawAfterAction(*this);
}

Task<> UnitInformationPopup::OnClickReset() {
    // This popup returns no result, so the lines below run whether or not the player went through
    // with the reset.
    co_await Open(UnitResetParam{Data.TableData});
    ResetEffect();  // The next level may unlock less than the former one's did.
    CollectionOrder::RedrawAfterAction(*this);
}

Task<> UnitInformationPopup::OnClickSkin() { co_await Open(SkinChangeParam{Data.TableData->Id}); }

// ShowSkillDetail calls this too. Flipping the flag has no visible effect on a unit without
// another form, since ShownForm then falls back to the record's unit.
void UnitInformationPopup::OnClickChange() {
    Edit([](Param& param) { param.IsTrans = !param.IsTrans; });
}

// ---- the tooltip ----------------------------------------------------------------------------------------------------

void UnitInformationPopup::OnClickLink(std::string linkId) {
    // A link that isn't a number is ignored, and an id that yields no skill ends at the null check
    // in ShowSkillDetail.
    if (auto id = ParseNumber<int>(linkId)) showing.Start(ShowSkillDetail(Table::Skill::Get(*id)));
}

Task<> UnitInformationPopup::ShowSkillDetail(const Table::Skill* skill) {
    if (!skill) co_return;
    // If the shown form lacks the skill, the form not on display is tried. When that one has it,
    // the popup switches over so that its button exists to point at; otherwise no tooltip appears.
    if (!ShownForm().GetSkill(skill->Id)) {
        const Table::PlayerUnit* hiddenForm = Data.IsTrans ? Data.TableData : OtherForm();
        if (!hiddenForm || !hiddenForm->GetSkill(skill->Id)) co_return;
        OnClickChange();
    }
    co_await NextFrame();  // The buttons are arranged by then, and the press on a link can't close the tooltip.
    for (SkillButtonView& button : skillButtons) {
        // Visibility is tested first, because a hidden button may still hold the record of an
        // earlier skill.
        if (!button.IsShow() || button.Data.TableData != skill) continue;
        int level = UpgradeProgress::OfUnit(*Data.TableData).level;
        unitSkillDetailView.SetPosition(button.node.WorldPosition());
        co_return unitSkillDetailView.Show(UnitSkillDetailParam::Of(*Data.TableData, *skill, level));
    }
}

void UnitInformationPopup::ShowAbility(const SkillButtonView* button,
                                       const Table::PlayerUnitAbility::Ability& ability) {
    // An ability that unlocks a skill is explained by that skill's own tooltip, and one without
    // values shows nothing. The other types show their ability text.
    if (ability.Type == EAbilityType::SkillUnlock) {
        if (!ability.Values.empty()) showing.Start(ShowSkillDetail(Table::Skill::Get(ToWhole<int>(ability.Values[0]))));
        return;
    }
    // Without a button to point at, the tooltip goes to the centre of the popup.
    unitSkillDetailView.SetPosition(button ? Vec2(button->node.WorldPosition()) : node.WorldCenter());
    unitSkillDetailView.Show(
        {.DescriptionText = SkillTextExtensions::GetAbilityText(ability), .OnClickLink = {this, &Self::OnClickLink}});
}

// ---- examples -------------------------------------------------------------------------------------------------------

static UnitInformationParam FromTheTab(int id, int level, int copies = 0) {
    // Writes to the shared role and the shared list, because the popup reads level, copies and
    // neighbours from there and not from its record.
    OutGameClient::Role().units[id] = {.id = id, .level = level, .quantity = copies};
    CollectionOrder::ShownUnits() = Table::PlayerUnit::GetOwnable();
    return {.TableData = Table::PlayerUnit::Get(id), .ShowButton = true, .ShowQuickArrows = true};
}

SCREEN_EXAMPLE(UnitInformationPopup, Upgradable) { return FromTheTab(3003, 5, 11); }
SCREEN_EXAMPLE(UnitInformationPopup, Myth) {
    OutGameClient::Role().ToggleFavoriteUnit(5009);
    return FromTheTab(5009, 7);
}
SCREEN_EXAMPLE(UnitInformationPopup, ForSale) { return FromTheTab(5002, 0); }
// Takes only the unit from the returned record, so buttons and arrows keep their defaults, while
// level 15 has still been stored in the role.
SCREEN_EXAMPLE(UnitInformationPopup, ReadOnly) { return {.TableData = FromTheTab(1001, 15).TableData}; }
