// Closes every battle: how far it went, who did how much, and what the player gets. It stands on the persistent canvas, as the
// battle's own screens go with it.
#pragma once

#include "Battle/Rules/InGameController.h"
#include "Framework/Ui/ButtonView.h"
#include "Framework/Ui/GaugeView.h"
#include "Screens/Common/ItemView.h"
#include "Screens/Common/ProfileView.h"

class GameResultPopup final : public Popup<GameResult> {  // a cleared road has a layout of its own
  public:
    static Task<> Show(GameResult result);  // until the player leaves it
    bool CanBack() const override { return false; }

  private:
    WIDGET(ProfileView, player1_ProfileView);
    WIDGET(ProfileView, player2_ProfileView);
    WIDGET(Label, waveText);
    OPTIONAL_WIDGET(Node, bestScoreRoot);
    WIDGET(Node, contributionRoot);
    WIDGET(GaugeView, contributionGauge);
    WIDGET(Label, player1_ContributionPercentageText);
    WIDGET(Label, player2_ContributionPercentageText);
    WIDGETS(ItemView, itemViews, 5);
    WIDGET(ButtonView, continueButton);
    OPTIONAL_WIDGET(Node, newerTip);  // a friend's first battle doubles the gold

    void OnRefresh(const Param& param) override;
    void OnOpen(const Param& param) override;
    void OnBeforeShow() override;
    void ShowContribution(float amount);
    bool HasNewOpponent() const;
    Task<> PlayBonus();
    void OnClickButton() { Hide(); }
    OPERATION(OnPlayResultSound);
    void OnPlayResultSound();
};
