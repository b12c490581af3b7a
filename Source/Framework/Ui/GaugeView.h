// A gauge with a text, which can glide to its next value: {"use": "UI/Kit/GaugeView"}. Amounts are parts of the whole.
//     exp.Set(have / need, "{0} / {1}", have, need);     exp.SetGage(0.8f, RealMs(200));
#pragma once

#include "Engine/Motion/Tween.h"
#include "Engine/Ui/Label.h"
#include "Engine/Ui/Slider.h"
#include "Framework/Ui/Bindings.h"

class GaugeView : public Component, private Bindings {
  public:
    struct Authored {
        bool isLoop = false;          // 2.25 is shown as 0.25
        bool isSpecial = false;       // whatever isn't 0 is shown as a tenth at least
        bool isPercentValue = false;  // its text is the amount: "45.6%"
    };
    void Apply(const Authored& values) { authored = values; }

    float Amount() const { return amount; }
    virtual void SetAmount(float value);
    const std::string& Text() const { return label.Text(); }
    template <class... A>
    void Set(float value, std::string_view text, const A&... values) {
        SetAmount(value);
        label.Set(text, values...);
    }

    // In place of the one before, which then is never done. `isRound`: by hundredths.
    Tween SetGage(float target, Pace time, Ease ease = DefaultEase, bool isRound = false);

  protected:
    Gauge& gauge = node.GetOrAdd<Gauge>();
    OPTIONAL_WIDGET(Label, label);
    Authored authored;
    float amount = 0;
};

// For what is being loaded: it always tells its per cent, and when it is special it shows a tenth from the start.
class GaugeViewLoading final : public GaugeView {
  public:
    void SetAmount(float value) override;
};
