// Celebrates a new account level: experience particles fill the gauge, it rolls over, and the rewards appear. The
// animations of its layout drive these steps through the operations below.
#pragma once

#include "Framework/Ui/GaugeView.h"
#include "Framework/Ui/View.h"
#include "OutGame/RewardParams.h"
#include "Screens/Common/ItemView.h"
#include "Screens/Lobby/LevelUpGauge.h"

class LevelUpPopup final : public Popup<LevelUpParam> {
  public:
    WIDGET(Node, btn);  // Closes the popup.

  private:
    void OnOpen(const Param& param) override;
    void OnHide() override;

    Task<> FlyParticles(int count);
    Task<> RevealRewards();
    void ShowGauge();

    void GainExp();  // A particle has arrived.
    void TextScaleAnim() { gaugeAnimator.Restart("Scale"); }
    void HideExpRoot();
    void ChangeRoot();
    OPERATION(GainExp);
    OPERATION(TextScaleAnim);
    OPERATION(HideExpRoot);
    OPERATION(ChangeRoot);

    WIDGET(Label, PreLevelText);
    WIDGET(Label, AfterLevelText);
    WIDGET(GaugeView, gauge);
    WIDGET(Label, gaugeText);
    WIDGET(Animator, gaugeAnimator);
    WIDGETS(Animator, EXPRoot, 8);
    WIDGETS(ItemResourceView, rewardItemViews, 5);
    WIDGETS(Node, rewardItemRoots, 5);
    VALUE(float, showItemdelay, 0.2f);  // In seconds.

    LevelUpGauge steps;
    Scope sequence;  // The tasks of the current record.
};
