// A badge for something that holds for all units or all monsters: a slow, a bonus, a resistance. Its number counts to
// every new value, and a tap tells what it means. It is hidden while it is refreshed with nothing.
#pragma once

#include "Framework/Ui/ValueTextView.h"
#include "Framework/Ui/View.h"

struct InGameGlobalBuffParam {
    std::string Format = "{0}";  // around the number
    float Value = 0;
    std::string TitleText;
    std::string DescriptionText;  // markup; empty: it tells the value
    Action<> OnClick;             // before it tells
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
    WIDGET(Node, bubble);  // in it, and moved into the screen
    WIDGET(Label, descriptionTitleText);
    WIDGET(Label, descriptionText);
    OPERATION(OnClick);
    void OnRefresh(const Param& param) override;
    void OnClick();

    float oldValue = 0;  // that it shows
};
