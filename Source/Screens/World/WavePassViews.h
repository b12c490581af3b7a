// Small views around the wave pass: its entry on the battle tab, the button that boosts it for a video, and the cell of
// the profile popup that shows the player's records on one difficulty.
#pragma once

#include "Framework/TimerInstance.h"
#include "Framework/Ui/GaugeView.h"
#include "Framework/Ui/View.h"

struct WavePassBoosterParam {
    Action<bool> OnActive;  // Receives whether the boost is running, at every draw.
    bool IsCurrentItem = true;
};

// Hides itself when no boost runs and today's videos are used up.
class WavePassBoosterButtonView final : public View<WavePassBoosterParam> {
    TRAIT(ActiveWhileVisible());
    OPTIONAL_WIDGET(Label, boostTimeText);
    OPTIONAL_WIDGET(Label, remainAdsCountText);
    WIDGET(Node, offObj);
    WIDGET(Node, onObj);
    OPERATION(OnClickAd);

    void OnRefresh(const Param& param) override;
    Task<> OnClickAd();
};

struct WavePassButtonParam {
    Action<> OnClick;
};

class WavePassButtonView final : public View<WavePassButtonParam> {
    TRAIT(ActiveWhileVisible());
    WIDGET(Node, boostBg);
    WIDGET(Node, offObj);
    WIDGET(Node, onObj);
    WIDGET(WavePassBoosterButtonView, passBoosterButton);
    WIDGET(Label, waveLevelText);
    WIDGET(GaugeView, gaugeView);
    OPERATION(OnClick);
    TimerInstance seasonTimer;

    void OnLoad() override;
    void OnAfterHide() override { seasonTimer.Stop(); }
    void OnRefresh(const Param&) override;
    void OnClick() { Data.OnClick(); }
    void OnPointsGained();
    void OnSeasonEnd();
    void SetBoostObj(bool boosted);
};

struct WaveGroupParam {
    static constexpr int Empty = -1;
    int WaveGroup = Empty;
};

class WaveGroupView final : public View<WaveGroupParam> {
    WIDGET(Label, groupText);
    WIDGET(Label, clearCount);
    WIDGET(Label, bestWaveText);
    WIDGET(Label, bestScoreText);
    WIDGET(Node, objScore);
    WIDGET(Node, objEmpty);

    void OnRefresh(const Param& param) override;
};
