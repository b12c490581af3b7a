// The wheel that multiplies a battle's rewards after a video. It is a show: the server has chosen where it stops.
// It spins as soon as it is shown, and hides by itself.
#pragma once

#include "Engine/Motion/Curve.h"
#include "Framework/Ui/View.h"

int BonusesLeftToday();
std::string BonusesLeftText();  // "2/5"

struct RouletteItemParam {
    float Ratio = 0;  // so much more: 1 doubles
    static RouletteItemParam Example() { return {1.5f}; }
};
class RouletteItemView final : public View<RouletteItemParam> {  // a sector
  public:
    Task<> Select();

  private:
    WIDGET(Label, ratioText);
    OPTIONAL_WIDGET(Node, selectEffect);
    VALUE(float, eftDuration, 1);  // seconds
    void OnRefresh(const Param& param) override { ratioText.Set("x{0}", param.Ratio + 1); }
};

struct GameResultRouletteParam {
    int PickIndex = 0;  // into the ratios
    std::vector<float> RatioList;
    Action<> OnSpinComplete;  // it stands
    Action<> OnComplete;      // and has shown where
    static GameResultRouletteParam Example();
};
class GameResultRouletteView final : public AnimationView<GameResultRouletteParam> {
  public:
    float StopAngle() const;  // in degrees

  private:
    TRAIT(ActiveWhileVisible());
    OPTIONAL_WIDGET(Label, BonusesText);
    WIDGET(Node, rouletteTrans);
    WIDGETS(RouletteItemView, rouletteItemViews, 6);
    VALUE(float, spinDuration, 3);               // seconds
    VALUE(float, endAniTime, 0.8f);              // before its end, when the animator is told "IsSpinEnd"
    VALUE(float, rotateSpeed, 2);                // turns for each of its seconds
    VALUE(float, initialSoundThreshold, 0.02f);  // parts of the whole way between two ticks
    VALUE(float, finalSoundThreshold, 0.04f);
    VALUE(Curve, spinningCurve);

    void OnRefresh(const Param& param) override;
    void OnShow() override { showing.Start(Spin()); }
    void ShowSound() override;
    void HideSound() override;
    Task<> Spin();
    Task<> Turn();
};
