// The cards of the shop tab. A card draws one product from the live player record and passes taps to its section.
#pragma once

#include "Framework/Ui/ButtonView.h"
#include "Framework/Ui/Widgets.h"
#include "Screens/Common/ItemView.h"

namespace Table {
struct ShopProduct;
}

struct ShopProductParam {
    const Table::ShopProduct* TableData = nullptr;
    Action<int> OnClick;  // Receives the product id.
    static ShopProductParam Example();
};

// Gold, myth points or diamonds. Of its four buttons it shows the one for the product's pay type.
class ShopProductView : public View<ShopProductParam> {
  public:
    void OnRefresh(const Param& param) override;

  protected:
    OPTIONAL_WIDGET(Image, iconImage);
    WIDGET(Label, countText);

  private:
    OPTIONAL_WIDGET(Label, titleText);
    OPTIONAL_WIDGET(ButtonView, buyButton);
    OPTIONAL_WIDGET(ButtonView, cashButton);
    OPTIONAL_WIDGET(ButtonView, freeButton);
    OPTIONAL_WIDGET(ButtonView, adsButton);
    OPERATION(OnClick);
    void OnClick();
};

// The daily gift, or a slot of the daily shop with its own reward and discount.
class ShopDailyProductView final : public ShopProductView {
    OPTIONAL_WIDGET(ItemResourceView, itemView);
    WIDGET(Node, discountRoot);
    WIDGET(Label, discountText);
    WIDGET(Node, completedRoot);

    void OnRefresh(const Param& param) override;
};

struct ShopBoxProductParam {
    const Table::ShopProduct* TableData = nullptr;     // The box for keys.
    const Table::ShopProduct* AdsTableData = nullptr;  // The box for a video; may be null.
    bool IsKey = false;                                // Shows the key button.
    Action<int> OnClick;                               // Receives the product id.
    static ShopBoxProductParam Example();
};

// The relic box's two buttons, and the time until the next free box.
class ShopBoxProductView final : public View<ShopBoxProductParam> {
  public:
    WIDGET(ButtonView, keyButton);  // The relic tutorial points at it.

  private:
    WIDGET(ButtonView, adsButton);
    OPTIONAL_WIDGET(CountDown, cooltimeText);

    void OnRefresh(const Param& param) override;
    void OnClickKey();
    void OnClickAds();
};
