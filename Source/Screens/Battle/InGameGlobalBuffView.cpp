/*
 * Fills the badge and its tooltip from the param, and animates the number only when it differs
 * from the one last shown. Hiding forgets that number.
 */
#include "Screens/Battle/InGameGlobalBuffView.h"

#include "Framework/LocalizationManager.h"
#include "Screens/Common/Descriptions.h"

REGISTER_SCREEN(InGameGlobalBuffView);

void InGameGlobalBuffView::OnRefresh(const Param& param) {
    descriptionTitleText.SetText(param.TitleText);
    std::string text = param.DescriptionText;  // It can change while the value stays, as defence differs per wave.
    if (text.empty()) {
        text = LocalizationManager::GetText("ingame_globalbuff_slow_percentage", Format(param.Format, param.Value));
    }
    descriptionText.SetText(text, true);
    // The texts above are refreshed even when the number stays; only the animation is skipped.
    if (std::abs(param.Value - oldValue) < 1e-6f) return;

    valueText.format = param.Format;
    if (param.Value > oldValue) {
        // From 0 to 25 plays "Show", from 25 to 40 plays "Up"; a fall plays neither.
        animator.Restart(oldValue > 0 ? "Up" : "Show");
        valueText.Play(param.Value);
    } else {
        valueText.SetValueEffect(param.Value);
    }
    oldValue = param.Value;
}

void InGameGlobalBuffView::SetVisible(bool on) {
    View::SetVisible(on);
    if (on) return;
    oldValue = 0;
    HideDescription();
}

void InGameGlobalBuffView::OnClick() {
    Data.OnClick();
    descriptionRoot.Show();
    PlaceInView(bubble, descriptionRoot.WorldCenter(), {0, 0});
}
