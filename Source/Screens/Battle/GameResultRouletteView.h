// The wheel that multiplies a battle's rewards after a video. The server has already chosen where it stops. It spins as
// soon as it is shown and hides itself.
#pragma once

#include "Engine/Motion/Curve.h"
#include "Framework/Ui/View.h"

int BonusesLeftToday();
std::string BonusesLeftText();  // "2/5"

struct RouletteItemParam {
    float Ratio = 0;  // The extra share: 1 doubles the rewards.
    static RouletteItemParam Example() { return {1.5f}; }
};
class RouletteItemView final : public View<RouletteItemParam> {  // One sector of the wheel.
  public:
    Task<> Select();

  private:
    WIDGET(Label, ratioText);
    OPTIONAL_WIDGET(Node, selectEffect);
    VALUE(float, eftDuration, 1);  // In seconds.
    void OnRefresh(const Param& param) override { ratioText.Set("x{0}", param.Ratio + 1); }
};

struct GameResultRouletteParam {
    int PickIndex = 0;  // An index into RatioList.
    std::vector<float> RatioList;
    Action<> OnSpinComplete;  // Called when the wheel stops.
    Action<> OnComplete;      // Called after the winning sector was highlighted.
    static GameResultRouletteParam Example();
};
class GameResultRouletteView final : public AnimationView<GameResultRouletteParam> {
  public:
    float StopAngle() const;  // In degrees.

  private:
    TRAIT(ActiveWhileVisible());
    OPTIONAL_WIDGET(Label, BonusesText);
    WIDGET(Node, rouletteTrans);
    WIDGETS(RouletteItemView, rouletteItemViews, 6);
    VALUE(float, spinDuration, 3);               // In seconds.
    VALUE(float, endAniTime, 0.8f);              // Seconds before the stop at which "IsSpinEnd" is set.
    VALUE(float, rotateSpeed, 2);                // Revolutions per second.
    VALUE(float, initialSoundThreshold, 0.02f);  // The fraction of the spin between two tick sounds.
    VALUE(float, finalSoundThreshold, 0.04f);
    VALUE(Curve, spinningCurve);

    void OnRefresh(const Param& param) override;
    void OnShow() override { showing.Start(Spin()); }
    void ShowSound() override;
    void HideSound() override;
    Task<> Spin();
    Task<> Turn();
};
