// The two subscriptions side by side. The special shop centre embeds the popup as a page.
#pragma once

#include "Engine/DateTime.h"
#include "Framework/Ui/ButtonView.h"
#include "Screens/Common/ItemView.h"

namespace Table {
struct ShopProduct;
}

struct ShopVIPProductParam {
    const Table::ShopProduct* TableData = nullptr;
    static ShopVIPProductParam Example();
};

// One subscription: on sale, running, or in its last days and on sale again with bonus days.
class ShopVIPProductView final : public View<ShopVIPProductParam> {
  public:
    bool CanRenewal() const;

  private:
    WIDGET(Label, titleText);
    WIDGET(Image, iconImage);
    WIDGETS(ItemView, itemViews, 3);           // The immediate rewards.
    WIDGETS(ItemView, subscribeItemViews, 3);  // The daily rewards.
    WIDGET(Label, durationText);
    WIDGET(ButtonView, buyButton);
    WIDGET(Node, buyButtonRoot);
    WIDGET(Node, remainingTimeRoot);
    OPTIONAL_WIDGET(Label, remainingTimeText);
    WIDGET(Node, renewalTagObj);
    WIDGET(Label, renewalTagText);
    WIDGET(Label, renewalText);
    WIDGET(Animator, vipAnimator);

    void OnRefresh(const Param& param) override;
    void OnOpen(const Param&) override { showing.Start(Tick()); }
    Task<> Tick();
    bool HasProduct() const;
    TimeSpan RemainTime() const;
    void DrawState();
    Task<> OnClickBuy();
};

struct ShopVIPParam {};

class ShopVIPPopup final : public Popup<ShopVIPParam> {
  public:
    void OnLoad() override { Redraw(); }
    void OnCurrent();  // Redraws and reports the impression. The host calls it when this page comes into view.

  private:
    WIDGET(ShopVIPProductView, vipProductView);
    WIDGET(ShopVIPProductView, vvipProductView);
    OPERATION(OnCurrent);

    void OnRefresh(const Param&) override;
    void OnAfterShow() override { OnCurrent(); }
};
