// A badge for an effect on all units or all monsters: a slow, a bonus or a resistance. Its number counts to each new
// value, and a tap shows a tooltip. Refresh(std::nullopt) hides it.
#pragma once

#include "Framework/Ui/ValueTextView.h"
#include "Framework/Ui/View.h"

struct InGameGlobalBuffParam {
    std::string Format = "{0}";  // The pattern around the number.
    float Value = 0;
    std::string TitleText;
    std::string DescriptionText;  // Markup. If empty, the tooltip shows the value.
    Action<> OnClick;             // Called before the tooltip opens.
    static InGameGlobalBuffParam Example() { return {.Format = "{0}%", .Value = 25, .TitleText = "全体攻击力"}; }
};

class InGameGlobalBuffView final : public View<InGameGlobalBuffParam> {
  public:
    void HideDescription() { descriptionRoot.Show(false); }
    void SetVisible(bool on) override;

  private:
    TRAIT(ActiveWhileVisible());
    WIDGET(ValueTextView, valueText);
    WIDGET(Animator, animator);
    WIDGET(Node, descriptionRoot);
    WIDGET(Node, bubble);  // Inside descriptionRoot; moved to stay on screen.
    WIDGET(Label, descriptionTitleText);
    WIDGET(Label, descriptionText);
    OPERATION(OnClick);
    void OnRefresh(const Param& param) override;
    void OnClick();

    float oldValue = 0;  // The value being shown.
};
