/*
 * Offers units to the player during a battle: as a wave reward, as a choice that can be rerolled,
 * on a wheel and in a shop. The popups with items fill them from their record or the unit tables
 * and bind each click to an index or a unit. In the wave reward, a click on an item only stores
 * the index and redraws, and the OK button reports it. In the unit choice, a click closes the
 * popup with the index as its result. The shop stays open after a purchase and redraws.
 */
#include "Screens/Battle/UnitChoices.h"

#include "Battle/Field/Board.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/UnitSpawnHelper.h"
#include "Battle/Rules/WaveController.h"
#include "Battle/Units/UnitTexts.h"
#include "Framework/Extensions.h"
#include "Framework/SoundController.h"
#include "Framework/Ui/Rehearsal.h"
#include "Framework/Ui/Toast.h"
#include "OutGame/EventLogger.h"
#include "Screens/Battle/InGameUnitUpgradePopup.h"
#include "Screens/Common/GlobalSpriteConfig.h"

REGISTER_COMPONENT(WaveRewardItemView);
REGISTER_SCREEN(WaveRewardPopup);
REGISTER_COMPONENT(InGameUnitSelectItemView);
REGISTER_SCREEN(InGameUnitSelectPopup);
REGISTER_SCREEN(InGameRandomUnitPopup);
REGISTER_COMPONENT(InGameUnitShopItemView);
REGISTER_SCREEN(InGameUnitShopPopup);

using Table::GameConfig;

// Needs at least three spawnable units of this grade, because resize fills a shorter list with
// null pointers.
static std::vector<const Table::PlayerUnit*> ThreeOf(EUnitGradeType grade) {
    auto units = Table::PlayerUnit::GetSpawnable(grade);
    units.resize(3);
    return units;
}
BATTLE_EXAMPLE(WaveRewardPopup, Gamble) {
    return {PlayerContainer::LocalPlayer(), Table::WaveReward::Get(10), ThreeOf(EUnitGradeType::Rare), {}, {}, 3};
}
BATTLE_EXAMPLE(WaveRewardPopup, Myth) {
    NetPlayer& player = *PlayerContainer::LocalPlayer();
    UnitSpawnHelper::SpawnPlayer(player, 3005).Detach();  // The recipe of 5001 now lacks only 4004.
    return {player, Table::WaveReward::Get(40), ThreeOf(EUnitGradeType::Legend), {}, {}, 1};
}
BATTLE_EXAMPLE(InGameUnitSelectPopup, Legends) { return {ThreeOf(EUnitGradeType::Legend)}; }
BATTLE_EXAMPLE(InGameRandomUnitPopup, Epic) { return {}; }
BATTLE_EXAMPLE(InGameUnitShopPopup, Rare) { return {}; }

// Epic has its own percentage; other grades get the one for legends.
static float RewardChance(EUnitGradeType grade) {
    const GameConfig& config = GameConfig::Get();
    return grade == EUnitGradeType::Epic ? config.GamblingRewardEpicPercentage : config.GamblingRewardLegendPercentage;
}

// ---- after a wave ---------------------------------------------------------------------------------------------------

void WaveRewardItemView::OnRefresh(const Param& param) {
    // Without a unit this item is the gamble, and its grade, picture and title come from
    // GambleGrade instead.
    const Table::PlayerUnit* unit = param.UnitTableData;
    std::string grade = GradeName(unit ? unit->Grade : param.GambleGrade);
    highlightRoot.Show(param.IsSelected);
    MythNotice.Show(param.CanMyth);
    canMergeRoot.Show(param.CanMerge);
    gradeImage.Load("UI/Card/" + grade);
    unitImage.Load(unit ? unit->IconResoucePath() : "Sticker/🎲");
    titleText.Say(unit ? unit->Name : "popup_reward_gamble_" + grade);
}

void WaveRewardItemView::OnClick() {
    Action<>(Data.OnClick)();  // A copy, because the call replaces the record.
    SoundController::Play("ingame_ui_reward_select", {.Volume = 0.5f});
}

// True if this unit would fill the last free slot of its cell: with room for 3, the cell must hold
// exactly 2. A unit that isn't on the board has no cell and can't merge, nor can one of grade
// Legend or above.
bool WaveRewardPopup::CanMerge(const NetPlayer& player, const Table::PlayerUnit& unit) {
    BoardObject::Place place = player.Board()->GetUnitCell(unit.Id);
    return place && place.object->GetCount() == BoardCellObject::MaxSlotCount - 1 &&
           unit.Grade < EUnitGradeType::Legend;
}

// Finds the myths that this very unit would complete, by testing each recipe against the owned ids
// without and with it. If a recipe needs A and B and the player has A, B lists the myth and an
// unrelated C doesn't. Recipes that are already complete are left out, since the unit adds nothing
// to them.
std::vector<const Table::PlayerUnit*> WaveRewardPopup::GetCanSpawnMyths(const NetPlayer& player,
                                                                        const Table::PlayerUnit& unit) {
    std::vector<int> before = player.UnitIds(), after = before;
    after.push_back(unit.Id);
    std::vector<const Table::PlayerUnit*> myths;
    for (int id : player.GetMythicalUnitIds()) {
        const auto* recipe = Table::MythicalUnit::Get(id);
        if (recipe && !recipe->IsCompleted(before) && recipe->IsCompleted(after)) myths.push_back(recipe->Unit);
    }
    return myths;
}

WaveRewardPopup::WaveRewardPopup() {
    // Press and release call the same method with true and false, so the popup is faded out only
    // while the button is held.
    lookButton.pressed.Add({this, &WaveRewardPopup::LookAtBoard, true});
    lookButton.released.Add({this, &WaveRewardPopup::LookAtBoard, false});
}

void WaveRewardPopup::OnRefresh(const Param& param) {
    if (!param.Player) return Hide();
    std::vector<const Table::PlayerUnit*> myths;
    int next = 0;
    selectUnitItemViews.Fill(param.UnitPool, [&](const Table::PlayerUnit* unit) {
        // The index is the position in UnitPool, and OnClick later hands it to OnClickSelectUnit,
        // so the two must stay in the same order.
        int index = next++;
        auto completed = GetCanSpawnMyths(*param.Player, *unit);
        // Items mark their own myths, but only those of the selected unit are kept for the list
        // below. Filling the items must therefore come before filling that list.
        if (index == param.SelectedIndex) myths = completed;
        return WaveRewardItemParam{.OnClick = {this, &WaveRewardPopup::OnSelect, index},
                                   .CanMyth = !completed.empty(),
                                   .CanMerge = CanMerge(*param.Player, *unit),
                                   .IsSelected = index == param.SelectedIndex,
                                   .UnitTableData = unit};
    });
    // The gamble takes the index after the last unit: with three units these have 0 to 2, and the
    // gamble has 3.
    gamebleView.RefreshIf(param.TableData->IsGamble(),
                          {.OnClick = {this, &WaveRewardPopup::OnSelect, static_cast<int>(param.UnitPool.size())},
                           .IsSelected = param.IsSelectedGamble(),
                           .GambleGrade = param.TableData->GambleGrade});
    okButton.RefreshIf(param.SelectedIndex >= 0, {.OnClick = {this, &WaveRewardPopup::OnClick}});

    mythRoot.Show(!myths.empty());
    unitItemViews.Fill(myths, [](const Table::PlayerUnit* myth) {
        return UnitItemParam{.TableData = myth, .IsNew = false, .IsThumbnail = true};
    });
    gambleRoot.Show(param.IsSelectedGamble());
    gambleDescriptionText.Say("popup_reward_gamble_description", RewardChance(param.TableData->GambleGrade));
    // The hint gives way to the myths or the gamble's description. It also appears for a selected
    // unit that completes no myth.
    hintRoot.Show(myths.empty() && !param.IsSelectedGamble());
}

void WaveRewardPopup::OnOpen(const Param&) {
    // The popup may have closed while it was faded out. A fade still running would overwrite the
    // opacity set on the next line, so it is stopped first.
    Tween::KillAll(fading);
    fading.GetOrAdd<TransparencyGroup>().opacity = 1;
    RefreshTimer(GameConfig::Get().WaveRewardPopupDuration);
    if (auto* upgrades = Popups().Find<InGameUnitUpgradePopup>()) upgrades->Hide();
    LogOffer();
}

void WaveRewardPopup::LogOffer() const {
    const auto* waves = WaveController::Instance();
    // Without a running wave there is no number to log the offer under.
    if (!waves || waves->GetWaveCnt() <= 0) return;
    std::vector<std::string> ids;
    for (const Table::PlayerUnit* unit : Data.UnitPool) ids.push_back(std::to_string(unit->Id));
    EventLogger::FightWaveReward(waves->GetWaveCnt(), ids);
}

void WaveRewardPopup::RefreshTimer(float seconds) {
    constexpr float AlertFrom = 5;
    // The two labels exclude each other: 5.2 seconds uses the normal one, exactly 5 the alert one.
    // Only the visible label gets the new text.
    timerText.Show(seconds > AlertFrom);
    alertTimerText.Show(seconds <= AlertFrom);
    (seconds > AlertFrom ? timerText : alertTimerText).Set("{0:0}", seconds);
}

void WaveRewardPopup::ShowSound() { SoundController::Play("ingame_ui_reward_appear", {.Volume = 0.5f}); }

void WaveRewardPopup::OnSelect(int index) {
    // The choice is kept in the record, because OnRefresh draws the highlight, the myths and the
    // OK button from it. Nothing is awarded yet.
    Data.SelectedIndex = index;
    Redraw();
    LogOffer();
}

void WaveRewardPopup::OnClick() {
    // A negative index means that nothing is selected. Once the popup is no longer running, a
    // further tap can't report the choice again.
    if (!IsRunning() || Data.SelectedIndex < 0) return;
    Data.IsSelectedGamble() ? Data.OnClickGamble() : Data.OnClickSelectUnit(Data.SelectedIndex);
    Hide();
}

void WaveRewardPopup::LookAtBoard(bool looks) {
    if (Popups().GetCurrent() != this) return;  // It has begun to hide.
    // On a quick press and release, the earlier fade would otherwise compete with the new one for
    // the same opacity.
    Tween::KillAll(fading);
    Tween::Fade(fading, looks ? 0.0f : 1.0f, RealMs(200));
    SoundController::Play(looks ? "ingame_ui_reward_lookon" : "ingame_ui_reward_lookoff", {.Volume = 0.5f});
}

// ---- after a challenge ----------------------------------------------------------------------------------------------

void InGameUnitSelectItemView::OnRefresh(const Param& param) {
    gradeImage.Load("UI/Card/" + GradeName(param.TableData->Grade));
    unitImage.Load(param.TableData->IconResoucePath());
    unitNameText.SetText(UnitTextExtensions::GetUnitColorNameNoBR(*param.TableData), true);
}

static bool CanReroll() {
    const NetPlayer* player = PlayerContainer::LocalPlayer();
    // Having exactly the cost is enough. Without a local player the reroll counts as locked.
    return player && player->Point >= static_cast<float>(GameConfig::Get().SelectUnitRerollCost);
}

void InGameUnitSelectPopup::OnRefresh(const Param& param) {
    if (param.UnitPools.empty()) return Hide();
    int index = 0;
    itemViews.Fill(param.UnitPools, [&](const Table::PlayerUnit* unit) {
        return UnitOfferParam{.TableData = unit, .OnClick = {this, &InGameUnitSelectPopup::OnSelectUnit, index++}};
    });
    rerollButton.Refresh({.IsLock = !CanReroll(),
                          .CountText = Format("{0}", GameConfig::Get().SelectUnitRerollCost),
                          .OnClick = {this, &InGameUnitSelectPopup::OnReroll}});
}

void InGameUnitSelectPopup::OnUpdate() {  // Coins keep coming in while the player thinks.
    // IsLock was drawn as the opposite of CanReroll, so the two being equal means that the button
    // is out of date. If it is locked and the player can now pay, both are true and the popup
    // redraws. While nothing changes, no frame causes a redraw.
    if (IsShow() && rerollButton.Data.IsLock == CanReroll()) Redraw();
}

// It opens by itself, so a tap during its show animation was meant for the board.
void InGameUnitSelectPopup::OnSelectUnit(int index) {
    if (IsRunning()) Hide(Result(index));
}

void InGameUnitSelectPopup::OnReroll() {
    if (!IsRunning()) return;
    // The cost is only checked here. The opener receives Param::Reroll as the result in place of
    // an item index.
    if (CanReroll()) return Hide(Result(Param::Reroll));
    // With too few coins the popup stays open, so the player can still choose a unit.
    Toast::Show(ToColorText(LocalizationManager::GetText("toast_ingame_need_point"), Color{1, 0, 0, 1}), true);
}

// Waits for an earlier spin to close, so that its result isn't replaced on screen. `param` is
// taken by value because it is used only after that wait, when a caller's temporary could be gone.
Task<> InGameRandomUnitPopup::Spin(Param param, const Table::PlayerUnit* won, const Table::PlayerUnit* consolation) {
    co_await UntilHidden();
    Show(param);
    co_await slot.Turn(won, consolation);
}

void InGameRandomUnitPopup::OnRefresh(const Param& param) {
    // A certain win shows 100 instead of the configured chance.
    slot.Refresh({.Grade = param.GradeType, .Percentage = param.IsCertain ? 100 : RewardChance(param.GradeType)});
}

void InGameRandomUnitPopup::OnOpen(const Param&) {
    // A timer left from an earlier opening would otherwise hide this one too soon.
    closing.End();
    closing.Start([this]() -> Task<> {
        co_await Delay(RealSeconds(2));  // The wheel's animation runs in real time too.
        Hide();
    });
}

// ---- the shop -------------------------------------------------------------------------------------------------------

void InGameUnitShopItemView::OnRefresh(const Param& param) {
    // The base class draws the grade, picture and name, and the shop adds only the price and the
    // lock.
    InGameUnitSelectItemView::OnRefresh(param);
    costText.Set("{0}", param.Cost);
    lockRoot.Show(param.IsLock);
}

void InGameUnitShopPopup::OnRefresh(const Param&) {
    const NetPlayer* player = PlayerContainer::LocalPlayer();
    if (!player) return;
    pointText.Play(player->SpecialPoint);
    tabCursors.Only(LastTabIndex);
    // The first tab sells Rare units; any other index selects Epic. The price depends on the grade
    // alone, so it is the same for all items of a tab.
    EUnitGradeType grade = LastTabIndex == 0 ? EUnitGradeType::Rare : EUnitGradeType::Epic;
    int price = GameConfig::GetShopCost(grade);
    itemViews.Fill(Table::PlayerUnit::GetSpawnable(grade), [&](const Table::PlayerUnit* unit) {
        return UnitOfferParam{unit,
                              price,
                              player->SpecialPoint < static_cast<float>(price),
                              {this, &InGameUnitShopPopup::OnClickBuy, unit}};
    });
}

void InGameUnitShopPopup::OnClickTab(int index) {
    // Must be stored before Redraw, because OnRefresh takes the cursor, the grade and the price
    // from it.
    LastTabIndex = index;
    itemRootAnim.Restart("Show");
    Redraw();
}

void InGameUnitShopPopup::OnClickBuy(const Table::PlayerUnit* unit) {
    if (auto* match = InGameController::Instance()) match->BuyUnitShopSpawn(*unit);
    // Draws the points and the locks again from the player's current balance. Without a match
    // nothing is bought, and the redraw does no harm.
    Redraw();
}
