// The battle tab's entry to the wave pass, with its level, its points and the button that boosts it.
#pragma once

#include "Framework/TimerInstance.h"
#include "Framework/Ui/GaugeView.h"
#include "Screens/Common/WavePassBoosterButtonView.h"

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
