// The HP gauge of the hunt monster. Its colour follows the remaining HP.
// In a layout: {"use": "UI/Kit/MonsterHpGaugeView"}.
#pragma once

#include "Engine/Ui/Image.h"
#include "Framework/Ui/GaugeView.h"

class MonsterHpGaugeView final : public Component, private Bindings {
  public:
    struct Authored {
        std::vector<Color> colors;  // From empty to full.
    };
    void Apply(const Authored& values) { colors = values.colors; }

    void SetHp(int64_t hp, int64_t most);
    void SetStr(std::string text) { hpText.SetText(std::move(text)); }  // Replaces the number.

  private:
    WIDGET(GaugeView, hpBar);
    WIDGET(Image, fill);
    OPTIONAL_WIDGET(Label, hpText);
    std::vector<Color> colors;
};
