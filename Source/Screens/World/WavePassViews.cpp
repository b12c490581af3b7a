/*
 * Draws the entry to the wave pass with its booster button, and the records of one difficulty,
 * from the role that OutGameClient holds. Each refresh of the entry restarts the season timer and
 * refreshes the button, which reports back through OnActive whether a boost runs. Gained points,
 * the season's end and a completed boost each lead to another redraw.
 */
#include "Screens/World/WavePassViews.h"

#include "Data/Tables/Progress.h"
#include "Framework/Ui/Rehearsal.h"
#include "OutGame/AdsController.h"
#include "OutGame/Controller/Controller.h"
#include "OutGame/Controller/WavePass.h"
#include "OutGame/OutGameClient.h"
#include "Screens/Common/Goods.h"
#include "Screens/Common/ScreenOf.h"
#include "Screens/Lobby/Lobby.h"
#include "Screens/Lobby/MainTabView.h"
#include "Screens/World/WavePassPage.h"

REGISTER_SCREEN(WavePassBoosterButtonView);
REGISTER_SCREEN(WavePassButtonView);
REGISTER_SCREEN(WaveGroupView);

namespace {
constexpr auto BoostVideos = "wave_pass_ads";  // The statistic that counts today's boosts.
}

// ---- the booster ----------------------------------------------------------------------------------------------------

void WavePassBoosterButtonView::OnRefresh(const Param& param) {
    const GDRole& role = OutGameClient::Role();
    bool boosted = role.IsBoost();
    // Comes before the early return, because the entry needs the state even when this button hides
    // itself.
    param.OnActive(boosted);
    if (!param.IsCurrentItem || (!boosted && !role.IsWavePassBoostable())) return Show(false);

    const auto& config = Table::WavePassConfig::Get();
    onObj.Show(boosted);
    offObj.Show(!boosted);
    // boostTimes is what is left, since each boosted battle takes one off.
    boostTimeText.Set("{0}/{1}", role.wavePass.boostTimes, config.WavePassBoostTimeNew);
    // After 1 of 3 videos today this reads (2/3).
    remainAdsCountText.Set("({0}/{1})", config.WavePassAdsCount - role.GetStatisticsByToday(BoostVideos),
                           config.WavePassAdsCount);
}

Task<> WavePassBoosterButtonView::OnClickAd() {
    // Both conditions are checked before the video, so that nobody watches one for a boost that
    // can't be had.
    if (OutGameClient::Role().IsBoost()) co_return Controller::ShowError(EErrorCode::WAVE_PASS_ALREADY_BOOST);
    if (!OutGameClient::Role().IsWavePassBoostable()) co_return;
    if (!co_await Controller::WatchVideo(SAdvertPlacement::WavePassBoost)) co_return;
    if (!co_await Controller::WavePass::WavePassBoost()) co_return;
    Redraw();
    if (MainTabView* tab = Lobby::MainTab()) tab->Redraw();
}

// ---- the entry ------------------------------------------------------------------------------------------------------

void WavePassButtonView::OnLoad() {
    GoodsController::SetTarget(ItemType::PassPoint, node, {this, &WavePassButtonView::OnPointsGained});
}

void WavePassButtonView::OnPointsGained() {
    Redraw();
    ScreenOf<WavePassParam>().Redraw();
}

void WavePassButtonView::OnSeasonEnd() {
    // The redraw starts the timer again, now for the pass that the role holds.
    Redraw();
    EventManager::emit(GlobalSignal::Event_Refresh_Main_Reddot);
}

void WavePassButtonView::OnRefresh(const Param&) {
    constexpr float LeastAmount = 0.1f;
    // Given a function, the timer can look the pass up in the current role instead of keeping a
    // pointer to an older one.
    seasonTimer.Start([] { return &OutGameClient::Role().wavePass; }, {}, {this, &WavePassButtonView::OnSeasonEnd});
    const GDWavePass& pass = OutGameClient::Role().wavePass;
    // Keeps the division below from a zero when the table asks for no points.
    int need = std::max(1, Table::WavePass::GetNeedPassPoint(pass.wavePassLevel));
    // 90 of 200 points fill 0.45, while 5 of 200 would give 0.025 and are drawn as 0.1.
    gaugeView.SetAmount(std::max(LeastAmount, static_cast<float>(pass.wavePassPoint) / static_cast<float>(need)));
    waveLevelText.Set("{0}", pass.wavePassLevel);
    passBoosterButton.Refresh({.OnActive = {this, &WavePassButtonView::SetBoostObj}});
}

void WavePassButtonView::SetBoostObj(bool boosted) {
    boostBg.Show(boosted);
    onObj.Show(boosted);
    offObj.Show(!boosted);
}

SCREEN_EXAMPLE(WavePassButtonView, Plain) {
    OutGameClient::Role().wavePass.wavePassLevel = 7;
    OutGameClient::Role().wavePass.wavePassPoint = 90;
    return {};
}
SCREEN_EXAMPLE(WavePassButtonView, Boosted) {
    GDRole& role = OutGameClient::Role();
    role.SetStatisticsToday(BoostVideos, 1);
    role.wavePass.wavePassLevel = 24;
    role.wavePass.boostTimes = 4;
    return {};
}

// ---- the records of a difficulty ------------------------------------------------------------------------------------

void WaveGroupView::OnRefresh(const Param& param) {
    bool empty = param.WaveGroup == Param::Empty;
    objEmpty.Show(empty);
    objScore.Show(!empty);
    if (empty) return;
    GDWaveGroupItem record = OutGameClient::Role().GetOrNewWaveGroup(param.WaveGroup);
    // Group 1 takes its name from the text lobby_road_1.
    groupText.Say(fmt::format("lobby_road_{}", param.WaveGroup));
    clearCount.Set("{0}", record.clearCount);
    bestWaveText.Set("{0}", record.bestWave);
    bestScoreText.Set("{0}", record.bestScore);
}

SCREEN_EXAMPLE(WaveGroupView, Played) { return {1}; }
// WaveGroup defaults to Empty, so only objEmpty shows.
SCREEN_EXAMPLE(WaveGroupView, Empty) { return {}; }
