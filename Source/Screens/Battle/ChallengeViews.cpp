/*
 * Fills the challenge and bonus monster screens from table rows. The detail popup and the button
 * look up a challenge row in the current wave group, the popup by id and the button by step. A tap
 * in the detail popup asks InGameController for the monster and then has the battle screens hide
 * the challenge button. The point notice closes itself by a timer, and the bonus list makes one
 * slot per table row.
 */
#include "Screens/Battle/ChallengeViews.h"

#include "Battle/ClientSession.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Engine/Numbers.h"
#include "Framework/Ui/Rehearsal.h"
#include "Screens/Battle/Banners.h"
#include "Screens/Common/GlobalSpriteConfig.h"

REGISTER_SCREEN(ChallengeBossDetailPopup);
REGISTER_SCREEN(ChallengeBossButtonView);
REGISTER_SCREEN(InGameChallengePointRewardPopup);
REGISTER_COMPONENT(BonusMonsterSlotView);
REGISTER_SCREEN(BonusMonsterSpawnPopup);

BATTLE_EXAMPLE(ChallengeBossDetailPopup, Points) { return {201}; }
BATTLE_EXAMPLE(ChallengeBossDetailPopup, Unit) { return {203}; }
BATTLE_EXAMPLE(InGameChallengePointRewardPopup, Won) { return {3}; }
BATTLE_EXAMPLE(BonusMonsterSpawnPopup, Playing) { return {}; }
BATTLE_EXAMPLE(ChallengeBossButtonView, Locked) { return {.Step = 1}; }

void ChallengeBossDetailPopup::OnRefresh(const Param& param) {
    const auto* row = Table::ChallengeMonster::GetByGroupAndId(ClientSession::WaveGroup(), param.TableDatId);
    if (!row) return Hide();
    const Table::Monster& monster = *row->MonsterTableData();
    iconImage.Load(row->IconResourceName);
    // Step counts from zero, so a row with Step 0 is shown as Lv.1.
    nameText.Set("Lv.{0} {1}", row->Step + 1, LocalizationManager::GetText(monster.Name));
    descriptionText.Say(monster.Description);
    remainTimeText.SetText(ClockText(row->Duration));
    const NetPlayer* player = PlayerContainer::LocalPlayer();
    RefreshButton(player ? player->GetChallengeCooltime() : 0);

    int reward = row->Parameters.empty() ? 0 : ToWhole<int>(row->Parameters[0]);  // The points, or the unit's grade.
    // A reward type other than SpecialPoint takes the unit branch. With a first parameter of 3, a
    // point reward prints 3, while a unit reward loads random_unit_3 and names the grade whose
    // value is 3.
    bool paysPoints = row->RewardType == EChallengeReward::SpecialPoint;
    specialPointRoot.Show(paysPoints);
    unitRoot.Show(!paysPoints);
    if (paysPoints) return specialPointText.Set("{0}", reward);
    unitGradeImage.Load(fmt::format("Icon/Item/random_unit_{}", reward));
    std::string grade = LocalizationManager::GetText("unit_grade_" + GradeName(static_cast<EUnitGradeType>(reward)));
    bool isRandom = row->RewardType == EChallengeReward::RandomUnit;
    unitText.Say(isRandom ? "ingame_challenge_random" : "ingame_challenge_choice", grade);
}

void ChallengeBossDetailPopup::RefreshButton(float seconds) {
    startButton.Refresh({.OnClick = {this, &ChallengeBossDetailPopup::OnClick}});
    // Zero hides the time. OnRefresh also passes zero when there is no local player.
    buttonRemainTimeText.Show(seconds > 0);
    buttonRemainTimeText.SetText(ClockText(seconds));
}

void ChallengeBossDetailPopup::OnClick() {
    auto* match = InGameController::Instance();
    // If either condition fails, the popup stays open and nothing is summoned.
    if (!IsRunning() || !match) return;
    Hide();
    match->ChallengeMonsterSpawn();
    Screens().HideChallengeButton();
}

void ChallengeBossButtonView::OnRefresh(const Param& param) {
    const auto* row = Table::ChallengeMonster::Get(ClientSession::WaveGroup(), param.Step);
    iconImage.Load(row ? row->IconResourceName : "");
    // A refresh locks the button again, so RefreshTimer has to follow before it can open.
    lockRoot.Show();
}

void ChallengeBossButtonView::RefreshTimer(bool isRunning, float seconds) {
    // With (false, 12) the button is locked and shows a clock; with (true, 0) it is locked and
    // marked as running, without a time.
    lockRoot.Show(isRunning || seconds > 0);
    runningRoot.Show(isRunning);
    remainTimeText.SetText(seconds > 0 ? ClockText(seconds) : "");
}

void InGameChallengePointRewardPopup::OnOpen(const Param&) {
    showing.Start([this]() -> Task<> {
        co_await Delay(RealSeconds(hideDuration));
        Hide();
    });
}

void BonusMonsterSlotView::OnRefresh(const Param& param) {
    const Table::Monster& monster = *Table::Monster::Get(param.TableData->MonsterId);
    iconImage.Load(monster.IconProfilePath());
    nameText.Say(monster.Name);
    pointText.Set("{0}", param.TableData->GivePoint);
    specialPointText.Set("{0}", param.TableData->GiveSpecialPoint);
}

void BonusMonsterSpawnPopup::OnRefresh(const Param&) {
    // The param keeps the address of its row, so the lambda must take the row by reference. A copy
    // would be gone before the slot reads it.
    bonusMonsterSlots.Fill(Table::BonusMonster::Items(),
                           [](const Table::BonusMonster& row) { return BonusMonsterSlotParam{&row}; });
}
