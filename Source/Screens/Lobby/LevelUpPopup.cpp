/*
 * Plays a level-up in two stages that run in one scope. OnOpen sets the gauge before the first
 * particle flies; the layout's animation events then report each arrival through GainExp and call
 * ChangeRoot, which starts the rewards. The scope is ended on reopening and on hiding, so no task
 * of an earlier record goes on.
 */
#include "Screens/Lobby/LevelUpPopup.h"

#include "Data/Tables/Players.h"
#include "Engine/Random.h"
#include "Framework/SoundController.h"
#include "OutGame/OutGameClient.h"
#include "Screens/Lobby/Lobby.h"

REGISTER_SCREEN(LevelUpPopup);

void LevelUpPopup::OnOpen(const Param& param) {
    sequence.End();
    int particles = Service<Random>().Range(LevelUpGauge::MinParticles, static_cast<int>(EXPRoot.size()));
    // With needs of 100 and 200, 60 experience and 6 particles, the gauge starts at 70/100 and the
    // third particle makes it 100/100. The rest fill it to 0.1, 0.2 and 0.3 under the text 60/200.
    steps = LevelUpGauge(Table::UserLevel::GetNeedExp(param.Level - 1), Table::UserLevel::GetNeedExp(param.Level),
                         OutGameClient::Role().exp, particles);
    PreLevelText.Set("{0}", param.Level - 1);
    AfterLevelText.Set("{0}", param.Level);
    ShowGauge();
    rewardItemViews.Fill(param.Rewards, ItemResourceViewParam::FromFixedReward);
    rewardItemRoots.First(0);
    EXPRoot.First(0);
    SoundController::Play("common_ui_levup", {.Volume = 0.5f});
    sequence.Start(FlyParticles(particles));
}

void LevelUpPopup::OnHide() {
    sequence.End();
    EXPRoot.First(0);  // Their events would interrupt the hide animation.
    Lobby::Refresh();  // The level and its rewards.
}

Task<> LevelUpPopup::FlyParticles(int count) {
    for (size_t i = 0; i < static_cast<size_t>(count); ++i) {
        EXPRoot[i].Show();
        EXPRoot[i].Restart("fly");
        EXPRoot[i].Advance(0);
        co_await Delay(RealMs(150));
    }
}

void LevelUpPopup::ShowGauge() {
    gauge.SetAmount(steps.Fill());
    gaugeText.Set("{0}/{1}", steps.Have(), steps.Need());
}

void LevelUpPopup::GainExp() {
    if (steps.GainExp()) animator->Play("Up");
    ShowGauge();
}

void LevelUpPopup::HideExpRoot() {
    // Particles count as arriving in launch order, so the latest has index Arrived() - 1. Before
    // the first arrival that index would wrap around.
    if (steps.Arrived() > 0) EXPRoot[static_cast<size_t>(steps.Arrived() - 1)].Show(false);
}

void LevelUpPopup::ChangeRoot() {
    animator->Play("Change");
    sequence.Start(RevealRewards());
}

Task<> LevelUpPopup::RevealRewards() {
    // Stops at the shorter of the two: a sixth reward has no slot.
    for (size_t i = 0; i < std::min(Data.Rewards.size(), rewardItemRoots.size()); ++i) {
        rewardItemRoots[i].Show();
        rewardItemViews[i].PlayShowAnim();
        co_await Delay(RealSeconds(showItemdelay));
    }
}
