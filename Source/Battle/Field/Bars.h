// The small gauges above units: hit points, skill points, the time that is left. Units set them every frame.
#pragma once

#include <cstdint>
#include <vector>

#include "Engine/Motion/Tween.h"
#include "Engine/Scene/Node.h"

class Animator;
class Graphic;
class Label;

float HpShare(double hp, double most);  // 0 when nothing is left; may be above 1

class HpBar : public Component {  // its child "fill" grows from the left
  public:
    struct Authored {};
    void Apply(const Authored&) {}

    float Amount() const { return amount; }
    void Amount(float part);                                                                        // 0 to 1
    Tween SetGauge(float target, GameSeconds duration, double delay = 0, Ease ease = DefaultEase);  // glides there
    void OnCreate() override;

  protected:
    virtual float Shown(float part) const { return part; }
    Node* fill = nullptr;

  private:
    float amount = 1;
    float shown = -1;
};

class MonsterHpBar final : public HpBar {  // with a child "hpText" it tells the number, too
  public:
    struct Authored {
        std::vector<Color> colors;
    };  // of the fill, from empty to full
    void Apply(const Authored& values) { colors = values.colors; }

    void SetHp(double hp, double most);
    void SetHpEffect(int64_t hp, int64_t most);  // only ever lowers it
    void OnCreate() override;

  private:
    std::vector<Color> colors;
    Graphic* hpRenderer = nullptr;
    Label* hpText = nullptr;
};

class SpBar final : public HpBar {  // fills in steps
  public:
    static constexpr int Steps = 16;
    void PlayActive();  // the unit spends them: the state "Active" of its animator, if it has one

  private:
    float Shown(float part) const override;
};
