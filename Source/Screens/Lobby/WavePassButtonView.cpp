/*
 * Draws the pass level and its points from the player's record and keeps them current. OnLoad
 * registers the button as the target for pass points, whose arrival also redraws the wave pass
 * screen. Each refresh starts the season timer, which stops on hiding, and the booster button
 * reports its state to SetBoostObj.
 */
#include "Screens/Lobby/WavePassButtonView.h"

#include "Data/Tables/Progress.h"
#include "Framework/Ui/Rehearsal.h"
#include "OutGame/OutGameClient.h"
#include "Protocol/Commands.h"
#include "Rpc/Sender.h"
#include "Screens/Activities/WavePassPage.h"
#include "Screens/Common/Goods.h"
#include "Screens/Common/ScreenOf.h"

REGISTER_SCREEN(WavePassButtonView);

void WavePassButtonView::OnLoad() {
    GoodsController::SetTarget(ItemType::PassPoint, node, {this, &WavePassButtonView::OnPointsGained});
}

void WavePassButtonView::OnPointsGained() {
    Redraw();
    ScreenOf<WavePassParam>().Redraw();
}

void WavePassButtonView::OnSeasonEnd() {
    Send(Role_Ping{}).Detach();  // The server mails what was paid for and not claimed.
    Redraw();
    EventManager::emit(GlobalSignal::Event_Refresh_Main_Reddot);
}

void WavePassButtonView::OnRefresh(const Param&) {
    constexpr float LeastAmount = 0.1f;
    seasonTimer.Start([] { return &OutGameClient::Role().wavePass; }, {}, {this, &WavePassButtonView::OnSeasonEnd});
    const GDWavePass& pass = OutGameClient::Role().wavePass;
    // At the top level the gauge is full, whatever the points.
    bool full = pass.wavePassLevel >= Table::WavePass::GetMaxLevel();
    // At least 1, so that a need of 0 can't divide by zero.
    int need = std::max(1, Table::WavePass::GetNeedPassPoint(pass.wavePassLevel));
    float amount = full ? 1 : static_cast<float>(pass.wavePassPoint) / static_cast<float>(need);
    // The gauge doesn't fall below a tenth: 5 of 100 points would be 0.05 and are drawn as 0.1.
    gaugeView.SetAmount(std::max(LeastAmount, amount));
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
    role.SetStatisticsToday(WavePassBoosterButtonView::BoostVideos, 1);
    role.wavePass.wavePassLevel = 24;
    role.wavePass.boostTimes = 4;
    return {};
}
