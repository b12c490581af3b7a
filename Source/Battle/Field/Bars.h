// The small gauges above units: hit points, skill points and remaining time. Units update them every frame.
#pragma once

#include <cstdint>
#include <vector>

#include "Engine/Motion/Tween.h"
#include "Engine/Scene/Node.h"

class Animator;
class Graphic;
class Label;

float HpShare(double hp, double most);  // hp / most, at least 0. It may exceed 1.

class HpBar : public Component {  // Scales its child "fill" from the left edge.
  public:
    struct Authored {};
    void Apply(const Authored&) {}

    float Amount() const { return amount; }
    void Amount(float part);  // 0 to 1
    // Tweens to the target.
    Tween SetGauge(float target, GameSeconds duration, double delay = 0, Ease ease = DefaultEase);
    void OnCreate() override;

  protected:
    virtual float Shown(float part) const { return part; }
    Node* fill = nullptr;

  private:
    float amount = 1;
    float shown = -1;
};

class MonsterHpBar final : public HpBar {  // Also shows the number if it has a child "hpText".
  public:
    struct Authored {
        std::vector<Color> colors;  // The fill colours, from empty to full.
    };
    void Apply(const Authored& values) { colors = values.colors; }

    void SetHp(double hp, double most);
    void SetHpEffect(int64_t hp, int64_t most);  // Like SetHp, but never raises the bar.
    void OnCreate() override;

  private:
    std::vector<Color> colors;
    Graphic* hpRenderer = nullptr;
    Label* hpText = nullptr;
};

class SpBar final : public HpBar {  // Fills in discrete steps.
  public:
    static constexpr int Steps = 16;
    void PlayActive();  // Plays the animator state "Active", if any, when the unit spends its points.

  private:
    float Shown(float part) const override;
};
