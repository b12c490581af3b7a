/*
 * Shows whether a wave pass boost is running and starts one in return for a video. A draw picks
 * one of two faces or hides the button. A tap goes through the checks, the video and the boost
 * request in turn, then redraws this button and the Battle tab.
 */
#include "Screens/Common/WavePassBoosterButtonView.h"

#include "Data/Tables/Progress.h"
#include "OutGame/AdsController.h"
#include "OutGame/Controller/Controller.h"
#include "OutGame/Controller/WavePass.h"
#include "OutGame/OutGameClient.h"
#include "Screens/Lobby/Lobby.h"

REGISTER_SCREEN(WavePassBoosterButtonView);

void WavePassBoosterButtonView::OnRefresh(const Param& param) {
    const GDRole& role = OutGameClient::Role();
    bool boosted = role.IsBoost();
    // Comes before the hiding below, so that the owner hears the state even when the button isn't
    // shown.
    param.OnActive(boosted);
    if (!param.IsCurrentItem || (!boosted && !role.IsWavePassBoostable())) return Show(false);

    const auto& config = Table::WavePassConfig::Get();
    onObj.Show(boosted);
    offObj.Show(!boosted);
    boostTimeText.Set("{0}/{1}", role.wavePass.boostTimes, config.WavePassBoostTimeNew);
    remainAdsCountText.Set("({0}/{1})", config.WavePassAdsCount - role.GetStatisticsByToday(BoostVideos),
                           config.WavePassAdsCount);
}

Task<> WavePassBoosterButtonView::OnClickAd() {
    if (OutGameClient::Role().IsBoost()) co_return Controller::ShowError(EErrorCode::WAVE_PASS_ALREADY_BOOST);
    if (!OutGameClient::Role().IsWavePassBoostable()) co_return;
    // The request follows only a video that reported success.
    if (!co_await Controller::WatchVideo(SAdvertPlacement::WavePassBoost)) co_return;
    if (!co_await Controller::WavePass::WavePassBoost()) co_return;
    Redraw();
    Lobby::RefreshTab(MainTabIndex::Battle);
}
