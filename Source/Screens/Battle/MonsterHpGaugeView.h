// The hit points of the hunted monster on a screen: a gauge whose colour follows what is left of them.
// In a layout: {"use": "UI/Kit/MonsterHpGaugeView"}.
#pragma once

#include "Engine/Ui/Image.h"
#include "Framework/Ui/GaugeView.h"

class MonsterHpGaugeView final : public Component, private Bindings {
  public:
    struct Authored {
        std::vector<Color> colors;
    };  // from empty to full
    void Apply(const Authored& values) { colors = values.colors; }

    void SetHp(int64_t hp, int64_t most);
    void SetStr(std::string text) { hpText.SetText(std::move(text)); }  // in place of the number

  private:
    WIDGET(GaugeView, hpBar);
    WIDGET(Image, fill);
    OPTIONAL_WIDGET(Label, hpText);
    std::vector<Color> colors;
};
