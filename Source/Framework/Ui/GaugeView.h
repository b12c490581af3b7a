// A gauge with a text that can tween to a new value: {"use": "UI/Kit/GaugeView"}. Amounts are fractions; 1 is full.
//     exp.Set(have, need);     exp.SetGage(0.8f, RealMs(200));
#pragma once

#include "Engine/Motion/Tween.h"
#include "Engine/Ui/Label.h"
#include "Engine/Ui/Slider.h"
#include "Framework/Ui/Bindings.h"

class GaugeView : public Component, private Bindings {
  public:
    struct Authored {
        bool isLoop = false;          // 2.25 is shown as 0.25.
        bool isSpecial = false;       // A non-zero amount fills at least a tenth.
        bool isPercentValue = false;  // The text shows the amount: "45.6%".
    };
    void Apply(const Authored& values) { authored = values; }

    float Amount() const { return amount; }
    virtual void SetAmount(float value);
    const std::string& Text() const { return label.Text(); }
    void SetText(std::string text) { label.SetText(std::move(text)); }

    // Shows `have` out of `need`. The gauge is empty if `need` isn't positive.
    template <class N, class M>
        requires std::is_arithmetic_v<N> && std::is_arithmetic_v<M>
    void Set(N have, M need, std::string_view pattern = "{0}/{1}") {
        SetAmount(need > 0 ? static_cast<float>(have) / static_cast<float>(need) : 0);
        label.Set(pattern, have, need);
    }
    void SetMax() { Set(1, 1, "Max"); }

    // Replaces the running tween, which then never completes. `isRound` rounds to hundredths.
    Tween SetGage(float target, Pace time, Ease ease = DefaultEase, bool isRound = false);

  protected:
    Gauge& gauge = node.GetOrAdd<Gauge>();
    OPTIONAL_WIDGET(Label, label);
    Authored authored;
    float amount = 0;
};

// A progress bar for loading. It always shows a percentage; with `isSpecial` it starts at a tenth.
class GaugeViewLoading final : public GaugeView {
  public:
    void SetAmount(float value) override;
};
