/*
 * Draws the odds and cost of three wheels from the local player's state, passes a tap on to the
 * match, and plays a wheel's animation once its outcome is known. The popup's refresh fills the
 * slots, and each slot's button calls back with its grade. A wheel's turn decides nothing: it
 * receives the outcome and shows it. The running flag links both halves: it is set while a wheel
 * turns, cleared by the animation's events or the fallback after it, and counted by the popup when
 * it checks for room.
 */
#include "Screens/Battle/GamblingSpawnPopup.h"

#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/Notices.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Data/Tables/Units.h"
#include "Engine/Random.h"
#include "Framework/Signals.h"
#include "Framework/SoundController.h"
#include "Framework/Ui/Rehearsal.h"
#include "Screens/Battle/Banners.h"
#include "Screens/Common/GlobalSpriteConfig.h"

REGISTER_SCREEN(GamblingSpawnSlotView);
REGISTER_SCREEN(GamblingSpawnPopup);

BATTLE_EXAMPLE(GamblingSpawnPopup, Playing) { return {}; }

// ---- a wheel --------------------------------------------------------------------------------------------------------

void GamblingSpawnSlotView::OnRefresh(const Param& param) {
    node.GetOrAdd<Image>().Load("UI/Card/" + GradeName(param.Grade));
    caption.Say("unit_grade_" + GradeName(param.Grade));
    percentageText.Set("{0}%", param.Percentage);
    percentageBuffBonusText.Show(param.PlusPercentage > 0);
    percentageBuffBonusText.Set("+{0}%", param.PlusPercentage);
    unlockRoot.Show(param.IsNotEnough);
    costText.node.Parent()->Show(param.Cost > 0);
    costText.Set("{0}", param.Cost);
    if (TextStatus.size() >= 2) costText.color = TextStatus[param.IsNotEnough ? 0 : 1];
}

// The base name for a wheel's sounds. It is played as it is for the spin, and OnSuccess() appends
// "_success", so Epic gives "ingame_gamble_roulette_hero" and
// "ingame_gamble_roulette_hero_success".
std::string GamblingSpawnSlotView::Sound() const {
    const char* grade = Data.Grade == EUnitGradeType::Rare   ? "rare"
                        : Data.Grade == EUnitGradeType::Epic ? "hero"
                                                             : "legend";
    return fmt::format("ingame_gamble_roulette_{}", grade);
}

Task<> GamblingSpawnSlotView::Turn(const Table::PlayerUnit* won, const Table::PlayerUnit* consolation) {
    SoundController::Play(Sound(), {.Volume = 0.5f});
    // A win goes before a consolation; with neither, the icon keeps its image.
    if (const auto* unit = won ? won : consolation) unitIconImage.Load(unit->IconResoucePath());
    failImageBg.Load(fmt::format("Icon/Battle/Fail_{}", Service<Random>().Range(1, 4)));
    const char* state = won ? "Success" : consolation ? "Relic" : "Failed";
    isRunningGambling = true;
    if (animator) animator->Restart(state);
    // A deadline in case the animation's last event doesn't come. Without an animator the length
    // is 0, so the wait ends as soon as real time moves on.
    RealSeconds end = Loop().RealTime() + RealSeconds(animator ? animator->Length(state) : 0);
    co_await Until([=, this] { return !isRunningGambling || !IsShow() || Loop().RealTime() > end; });
    // The flag is still set only if no event finished the turn. The matching handler then clears
    // it, or the wheel would go on reserving a place on the board.
    if (isRunningGambling) won ? OnSuccess() : consolation ? OnAfterBonus() : OnFailed();
}

void GamblingSpawnSlotView::OnSuccess() {
    isRunningGambling = false;
    SoundController::Play(Sound() + "_success", {.Volume = 0.5f});
    if (Data.Grade == EUnitGradeType::Legend)
        SoundController::Play("ingame_gamble_roulette_legend_success_vox{0}", 1, 4);
}

void GamblingSpawnSlotView::OnFailed() {
    isRunningGambling = false;
    OnBeforeBonus();
}

// Leaves the flag alone, so a consolation counts as running until OnAfterBonus(), while OnFailed()
// clears it first.
void GamblingSpawnSlotView::OnBeforeBonus() {
    SoundController::Play("ingame_gamble_roulette_fail", {.Volume = 0.5f});
    SoundController::Play("ingame_gamble_roulette_fail_vox{0}", 1, 3);
}

void GamblingSpawnSlotView::OnBonus() { SoundController::Play("ingame_gamble_roulette_relicfx", {.Volume = 0.5f}); }

// ---- the popup ------------------------------------------------------------------------------------------------------

GamblingSpawnSlotView* GamblingSpawnPopup::GetSlot(EUnitGradeType grade) const {
    // A grade below Rare gives a negative number that wraps to a huge index, so the one check
    // below rejects grades on both sides.
    auto at = static_cast<size_t>(static_cast<int>(grade) - static_cast<int>(EUnitGradeType::Rare));
    return at < slots.size() ? &slots[at] : nullptr;
}

void GamblingSpawnPopup::OnRefresh(const Param&) {
    const NetPlayer* player = PlayerContainer::LocalPlayer();
    if (!player) return;
    constexpr EUnitGradeType Grades[]{EUnitGradeType::Rare, EUnitGradeType::Epic, EUnitGradeType::Legend};
    slots.Fill(Grades, [&](EUnitGradeType grade) {
        // The difference between the player's own chance and the configured one is drawn as the
        // bonus: 22.5 against 20 shows "20%" and "+2.5%".
        auto plain = *Table::GameConfig::GetSpecialSpawn(grade), own = *player->GetGamblingSpawn(grade);
        return GamblingSpawnSlotParam{.Grade = grade,
                                      .Percentage = plain.Percentage,
                                      .PlusPercentage = own.Percentage - plain.Percentage,
                                      .Cost = own.Cost,
                                      .IsNotEnough = player->SpecialPoint < static_cast<float>(own.Cost),
                                      .OnClick = {this, &GamblingSpawnPopup::OnClickSpawn, grade}};
    });
    gamblingPointText.SetValueEffect(player->SpecialPoint);
    MaxSlot.Show(player->IsFull());
    // The doubled braces survive this formatting: a limit of 20 leaves "{0}/20", and the next line
    // fills in the count.
    popularText.format = fmt::format("{{0}}/{}", player->GetMaxPopluation());
    popularText.Set(player->GetCount());
}

void GamblingSpawnPopup::OnHide() { EventManager::emit(GlobalSignal::Event_Close_GambleSpawnPopup); }

void GamblingSpawnPopup::OnClickSpawn(EUnitGradeType grade) {
    EventManager::emit(GlobalSignal::Event_InGameAnyUI);
    const NetPlayer* player = PlayerContainer::LocalPlayer();
    auto* match = InGameController::Instance();
    if (!player || !match || !match->IsStarted) return;
    // A spinning wheel reserves a place for the unit that it may pay.
    auto reserved = std::ranges::count_if(slots.widgets, &GamblingSpawnSlotView::IsRunningGambling);
    // With a limit of 20, 18 units and one turning wheel leave room, but two turning wheels don't.
    if (!player->IsBoardFull() && player->GetCount() + reserved < player->GetMaxPopluation()) {
        return match->GamblingSpawn(grade);
    }
    popularText.NotEnouphEffect();
    InGameMessage::Show("ingame_message_population_full");
}
