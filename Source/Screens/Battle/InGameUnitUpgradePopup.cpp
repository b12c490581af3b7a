/*
 * Takes a snapshot of an upgrade's level, cost and balance, from which both the buttons and the
 * click handlers decide. OnRefresh draws the snapshots; a click takes a fresh one, stops at the
 * maximum or on a short balance, and otherwise upgrades the NetPlayer and lets Celebrate animate
 * and redraw. The attack banner is given the level from before the upgrade, while the odds bubble
 * reads the player after it.
 */
#include "Screens/Battle/InGameUnitUpgradePopup.h"

#include <numeric>

#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/UnitSpawnHelper.h"
#include "Framework/Signals.h"
#include "Framework/SoundController.h"
#include "Framework/Ui/Rehearsal.h"
#include "Screens/Common/GlobalSpriteConfig.h"

REGISTER_SCREEN(InGameUpgradeView);
REGISTER_COMPONENT(InGameSpawnPercentageView);
REGISTER_SCREEN(InGameUnitUpgradePopup);

BATTLE_EXAMPLE(InGameUnitUpgradePopup, Playing) { return {}; }

using Table::GameConfig;

namespace {

constexpr int SpecialGroup = 2;  // The group that is paid with special points.
constexpr EUnitGradeType GradeOfGroup[]{EUnitGradeType::Common, EUnitGradeType::Epic, EUnitGradeType::Legend};

// Holds plain copies, so it keeps the old level and balance after the player has been upgraded.
// Each decision needs a new one.
struct Upgrade {
    int level = 0;
    bool isMax = false;
    float cost = 0, balance = 0;

    bool IsPossible() const { return !isMax && balance >= cost; }
    // The title names the level on offer: at level 2 it is Lv.3. At the maximum, max replaces both
    // texts, and the button is locked without being marked as too expensive.
    ButtonParam Button(std::string_view max, Action<> onClick) const {
        return {.IsLock = !IsPossible(),
                .IsNotEnough = !isMax && balance < cost,
                .TitleText = isMax ? fmt::format("Lv.{}", max) : Format("Lv.{0}", level + 1),
                .CountText = isMax ? std::string(max) : Format("{0}", cost),
                .OnClick = std::move(onClick)};
    }
};

// The group must be a valid index of the player's attack levels. It also picks the balance: group
// 2 is measured against SpecialPoint, the others against Point.
Upgrade AttackUpgrade(const NetPlayer& player, int group) {
    int level = player.AttackDamageUpgradeLevels[static_cast<size_t>(group)];
    return {level, GameConfig::GetMaxAttackDamageUpgrade(group) <= static_cast<float>(level),
            GameConfig::GetAttackDamageUpgradeNeedCost(group, level),
            group == SpecialGroup ? player.SpecialPoint.Get() : player.Point.Get()};
}

Upgrade SpawnUpgrade(const NetPlayer& player) {
    int level = player.SpawnUpgradeLevel;
    return {level, level >= GameConfig::GetSpawnLevelMax(), GameConfig::GetSpawnUpgradeNeedCost(level), player.Point};
}

}  // namespace

void InGameUpgradeView::OnRefresh(const Param& param) {
    auto name = [](std::string_view grade) {
        return LocalizationManager::GetText(fmt::format("grade_{}_with_color", grade));
    };
    std::string grades = param.GradeType < EUnitGradeType::Epic    ? name("common") + "&amp;" + name("rare")
                         : param.GradeType == EUnitGradeType::Epic ? name("epic")
                                                                   : name("legend") + "&amp;" + name("myth");
    gradeText.SetText(LocalizationManager::GetText("grade_attack_with_color", grades), true);

    float perLevel = GameConfig::Get().GradePlusAttack.at(static_cast<size_t>(param.GradeType));
    // Level is the one before the upgrade, so the +1 gives the new total and not the step. A table
    // value of 0.125 at Level 2 gives 0.125 * 100 * 3 = 37.5, which is shown as 37.
    float bonus = std::floor(perLevel * 100 * static_cast<float>(param.Level + 1));
    if (param.GradeType < EUnitGradeType::Epic) return percentageText.Say("grade_plus_attack_dec_1");
    const char* key = param.Level > 0 ? "grade_plus_attack_dec_2" : "grade_plus_attack_dec_3";
    percentageText.SetText(LocalizationManager::GetText(key, bonus) + "%", true);
}

void InGameSpawnPercentageView::OnRefresh(const Param&) {
    const NetPlayer* player = PlayerContainer::LocalPlayer();
    if (!player) return;
    std::vector<float> weights = UnitSpawnHelper::SpawnRates(*player);
    float sum = std::accumulate(weights.begin(), weights.end(), 0.0f);
    int grade = 0;
    // A weight's position becomes its grade by counting the calls, so the weights must run from
    // the lowest grade up and the labels must be filled in that order.
    percentageTexts.Fill(weights, [&](Label& text, float weight) {
        text.Say("popup_spawn_percentage_" + GradeName(static_cast<EUnitGradeType>(grade++)),
                 FormatNumber(Share(weight, sum) * 100, "0.##"));
    });
}

void InGameUnitUpgradePopup::OnShow() {
    spawnPercentageView.Show(false);
    // This popup's own attack upgrades emit the same signal, so they close the odds bubble too.
    showing.Listen(EventManager::Of(GlobalSignal::Event_InGameAnyUI),
                   {this, &InGameUnitUpgradePopup::HidePercentageDetail});
}

void InGameUnitUpgradePopup::OnRefresh(const Param&) {
    const NetPlayer* player = PlayerContainer::LocalPlayer();
    if (!player) return;
    for (size_t i = 0; i < attackUpgradeButtons.size(); ++i) {
        int group = static_cast<int>(i);
        Upgrade upgrade = AttackUpgrade(*player, group);
        attackUpgradeAnims[i].Set("canUpgrade", upgrade.IsPossible());
        attackUpgradeButtons[i].Refresh(
            upgrade.Button("MAX", {this, &InGameUnitUpgradePopup::OnClickAttackDamage, group}));
    }
    Upgrade summon = SpawnUpgrade(*player);
    spawnAnim.Set("canUpgrade", summon.IsPossible());
    spawnButton.Refresh(summon.Button("Max", {this, &InGameUnitUpgradePopup::OnClickSpawnLevel}));
    pointText.Set(player->Point);
    specialPointText.Set(player->SpecialPoint);
}

void InGameUnitUpgradePopup::OnClickAttackDamage(int group) {
    EventManager::emit(GlobalSignal::Event_InGameAnyUI);
    NetPlayer* player = PlayerContainer::LocalPlayer();
    if (!player) return;
    // Read again at the click, because the balance may have changed since the button was drawn.
    Upgrade upgrade = AttackUpgrade(*player, group);
    if (upgrade.isMax) return;
    if (!upgrade.IsPossible()) return (group == SpecialGroup ? specialPointText : pointText).NotEnouphEffect();
    Banner<InGameUpgradeView>().Play({GradeOfGroup[group], upgrade.level});
    player->UpgradeAttackDamage(group);
    Celebrate(attackUpgradeAnims[static_cast<size_t>(group)], "ingame_ui_reinforce_units");
}

void InGameUnitUpgradePopup::OnClickSpawnLevel() {
    NetPlayer* player = PlayerContainer::LocalPlayer();
    if (!player || SpawnUpgrade(*player).isMax) return;
    if (!SpawnUpgrade(*player).IsPossible()) return pointText.NotEnouphEffect();
    player->UpgradeSpawnLevel();
    // Must follow the upgrade, since the bubble computes its odds from the player's current state.
    ShowPercentageDetail();
    Celebrate(spawnAnim, "ingame_ui_reinforce_summon");
}

// Both callers change the player first, so the redraw picks up the new level, cost and balance.
void InGameUnitUpgradePopup::Celebrate(Animator& card, std::string_view sound) {
    card.Restart("Upgrade");
    SoundController::Play(sound, {.Volume = 0.5f});
    Redraw();
    Screens().RefreshButtons();
}

void InGameUnitUpgradePopup::ShowPercentageDetail() {
    // Ends the countdown of an earlier call. Without this, a second upgrade 2 seconds after the
    // first would lose its bubble after 1 second instead of 3.
    oddsShown.End();
    spawnPercentageView.Show();
    oddsShown.Start([this]() -> Task<> {
        co_await Delay(GameMs(3000));
        HidePercentageDetail();
    });
}
