// The standard button: a title, a price and a locked state. Refresh(std::nullopt) hides it.
//     upgradeButton.Refresh({.ItemParam_1 = ItemParam{101, 0, price}, .OnClick = {this, &UnitView::OnUpgrade}});
// Parts that the record leaves empty show the layout's text or icon, or are hidden if it has none.
// Other colours: "Image": {"picture": "UI/Button/yellow"}.
#pragma once

#include "Framework/ItemParam.h"
#include "Framework/Ui/View.h"

struct ButtonParam {
    bool IsLock = false, IsOn = false;
    std::optional<bool> IsNotEnough;  // Colours the price.
    std::string TitleText, IconSpritePath, CountText;
    std::optional<ItemParam> ItemParam_1, ItemParam_2;
    Action<> OnClick;
    std::optional<bool> UseColockLock;  // Also greys the images of a locked button.
    bool Spends = false;                // Ignores a hurried tap that was meant for what was there before.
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
    // A label or an image with the content that the layout gave it.
    struct TextPart {
        Label& label;
        std::string text = label.Text();
        bool markup = label.HasMarkup();
        Color color = label.color;
        void Draw(const std::string& given, const Color* tint = nullptr) const;
    };
    struct IconPart {
        Image& image;
        std::shared_ptr<Picture> picture = image.picture;
        void Draw(const std::string& address) const;
    };
    struct Parts {
        TextPart title, count, price1, price2;
        IconPart icon, priceIcon1, priceIcon2;
    };
    // Captured at the first refresh: a layout's "changes" are applied after the constructor has run.
    std::optional<Parts> parts;
    bool discardClick = false;

    OPERATION(OnClickEvent);
    void OnClickEvent();
};
