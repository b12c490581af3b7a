#include "Framework/Ui/ButtonView.h"

#include "Framework/Extensions.h"

REGISTER_SCREEN(ButtonView);

void ButtonView::OnRefresh(const Param& param) {
    auto setText = [](Label& label, const std::string& text) {
        if (!text.empty()) label.Show(), label.SetText(text);
    };
    auto load = [](Image& image, const std::string& address) {
        if (!address.empty()) image.Show(), image.Load(address);
    };
    auto setCost = [&](Label& label, const std::string& text, const Color& color) {
        setText(label, text);
        if (param.IsNotEnough && !text.empty()) label.color = *param.IsNotEnough ? notEnoughColor : color;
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
    if (const auto& item = param.ItemParam_1) load(itemImage_1, item->IconPath()), setCost(itemText_1, item->CountText(), startColor1);
    if (const auto& item = param.ItemParam_2) load(itemImage_2, item->IconPath()), setCost(itemText_2, item->CountText(), startColor2);
}
