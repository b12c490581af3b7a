/*
 * Turns a fraction into a gauge's fill and text, at once or through a tween that calls the virtual
 * SetAmount() with each value.
 */
#include "Framework/Ui/GaugeView.h"

#include <cmath>

REGISTER_COMPONENT(GaugeView);
REGISTER_COMPONENT(GaugeViewLoading);

void GaugeView::SetAmount(float value) {
    amount = value;
    float shown = authored.isLoop ? std::fmod(value, 1.0f) : value;
    if (authored.isSpecial && shown != 0) shown = std::max(shown, 0.1f);
    gauge.Set(shown, 1);
    if (authored.isPercentValue) label.Set("{0:0.#####}%", shown * 100);
}

void GaugeViewLoading::SetAmount(float value) {
    authored.isPercentValue = true;
    GaugeView::SetAmount(authored.isSpecial && value == 0 ? 0.1f : value);
    // Restores the real amount, as the base may have stored 0.1 for 0; SetGage() starts its tween
    // from here.
    amount = value;
}

Tween GaugeView::SetGage(float target, Pace time, Ease ease, bool isRound) {
    Tween::KillAll(*this);
    return Tween::Number(
               this, amount, target, time,
               [this, isRound](float value) { SetAmount(isRound ? std::nearbyint(value * 100) / 100 : value); })
        .Ease(ease);
}
