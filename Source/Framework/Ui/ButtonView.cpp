#include "Framework/Ui/ButtonView.h"

#include "Framework/Extensions.h"

REGISTER_SCREEN(ButtonView);

void ButtonView::OnRefresh(const Param& param) {
    auto setText = [](Label& label, const std::string& text) {
        if (text.empty()) return;
        label.Show();
        label.SetText(text);
    };
    auto load = [](Image& image, const std::string& address) {
        if (address.empty()) return;
        image.Show();
        image.Load(address);
    };
    auto setCost = [&](Label& label, const std::string& text, const Color& color) {
        setText(label, text);
        if (param.IsNotEnough && !text.empty()) label.color = *param.IsNotEnough ? notEnoughColor : color;
    };
    auto setItem = [&](const std::optional<ItemParam>& item, Image& image, Label& label, const Color& color) {
        if (!item) return;
        load(image, item->IconPath());
        setCost(label, item->CountText(), color);
    };

    lockPanel.Show(param.IsLock);
    onObject.Show(param.IsOn);
    if (param.UseColockLock.value_or(false)) {
        for (Image* image : {node.Get<Image>(), &iconImage, &itemImage_1, &itemImage_2}) {
            if (image) image->color = param.IsLock ? ColorConstants::GrayColor : ColorConstants::WhiteColor;
        }
    }
    setText(titleText, param.TitleText);
    load(iconImage, param.IconSpritePath);
    setCost(countText, param.CountText, startCountColor);
    setItem(param.ItemParam_1, itemImage_1, itemText_1, startColor1);
    setItem(param.ItemParam_2, itemImage_2, itemText_2, startColor2);
}
