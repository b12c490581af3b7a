/*
 * Draws a button from its record and passes clicks on to the record's action. Each text or icon is
 * drawn by a part that remembers the layout's own content and uses it where the record gives none.
 */
#include "Framework/Ui/ButtonView.h"

#include "Engine/Ui/LastTap.h"
#include "Framework/Extensions.h"

REGISTER_SCREEN(ButtonView);

void ButtonView::TextPart::Draw(const std::string& given, const Color* tint) const {
    label.Show(!given.empty() || !text.empty());
    if (given.empty())
        label.SetText(text, markup);
    else
        label.SetText(given);
    // Without a tint the layout's colour returns, so a price doesn't stay red from an earlier
    // refresh.
    label.color = tint ? *tint : color;
}

void ButtonView::IconPart::Draw(const std::string& address) const {
    image.Show(!address.empty() || picture);
    if (address.empty())
        image.picture = picture;
    else
        image.Load(address);
}

void ButtonView::OnRefresh(const Param& param) {
    lockPanel.Show(param.IsLock);
    onObject.Show(param.IsOn);
    if (param.UseColockLock.value_or(false)) {
        for (Image* image : {node.Get<Image>(), &iconImage, &itemImage_1, &itemImage_2}) {
            if (image) image->color = param.IsLock ? ColorConstants::GrayColor : ColorConstants::WhiteColor;
        }
    }
    // Captured before the first Draw(); later, drawn content would be taken for the layout's own.
    // The order must match the fields of Parts.
    if (!parts)
        parts.emplace(
            Parts{{titleText}, {countText}, {itemText_1}, {itemText_2}, {iconImage}, {itemImage_1}, {itemImage_2}});
    const auto& [title, count, price1, price2, icon, priceIcon1, priceIcon2] = *parts;
    const Color* tint = param.IsNotEnough.value_or(false) ? &notEnoughColor : nullptr;
    title.Draw(param.TitleText);
    icon.Draw(param.IconSpritePath);
    count.Draw(param.CountText, tint);
    priceIcon1.Draw(param.ItemParam_1 ? param.ItemParam_1->IconPath() : "");
    price1.Draw(param.ItemParam_1 ? param.ItemParam_1->CountText() : "", tint);
    priceIcon2.Draw(param.ItemParam_2 ? param.ItemParam_2->IconPath() : "");
    price2.Draw(param.ItemParam_2 ? param.ItemParam_2->CountText() : "", tint);
}

void ButtonView::OnClickEvent() {
    // Returns before the flag below is read, so a stray tap doesn't use up SetDiscardClickOnce().
    if (Data.Spends && Service<LastTap>().IsStray()) return;
    if (!std::exchange(discardClick, false)) Data.OnClick();
}
