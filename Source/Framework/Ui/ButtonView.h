// The standard button: a title, a price and a locked state. Refresh(std::nullopt) hides it.
//     upgradeButton.Refresh({.ItemParam_1 = ItemParam{101, 0, price}, .OnClick = {this, &UnitView::OnUpgrade}});
// What a record leaves empty stays as the layout has it. Other looks: "Image": {"picture": "UI/Button/yellow"}.
#pragma once

#include "Framework/ItemParam.h"
#include "Framework/Ui/View.h"

struct ButtonParam {
    bool IsLock = false, IsOn = false;
    std::optional<bool> IsNotEnough;  // Colours the price.
    std::string TitleText, IconSpritePath, CountText;
    std::optional<ItemParam> ItemParam_1, ItemParam_2;
    Action<> OnClick;
    std::optional<bool> UseColockLock;  // Greys the button while it is locked.
    static ButtonParam Example() { return {.TitleText = "升级", .IconSpritePath = "Icon/Coin", .CountText = "800"}; }
};

class ButtonView final : public View<ButtonParam> {
  public:
    void SetDiscardClickOnce() { discardClick = true; }  // Ignores the next tap.
    void OnRefresh(const Param& param) override;

  private:
    TRAIT(ActiveWhileVisible());
    OPTIONAL_WIDGET(Node, lockPanel);
    OPTIONAL_WIDGET(Node, onObject);
    OPTIONAL_WIDGET(Label, titleText);
    OPTIONAL_WIDGET(Image, iconImage);
    OPTIONAL_WIDGET(Label, countText);
    OPTIONAL_WIDGET(Image, itemImage_1);
    OPTIONAL_WIDGET(Label, itemText_1);
    OPTIONAL_WIDGET(Image, itemImage_2);
    OPTIONAL_WIDGET(Label, itemText_2);
    VALUE(Color, notEnoughColor, {1, 0, 0, 1});
    const Color startCountColor = countText.color, startColor1 = itemText_1.color, startColor2 = itemText_2.color;
    bool discardClick = false;

    OPERATION(OnClickEvent);
    void OnClickEvent() {
        if (!std::exchange(discardClick, false)) Data.OnClick();
    }
};
