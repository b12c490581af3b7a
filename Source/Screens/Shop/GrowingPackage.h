// A chain of free and paid products that the player takes one after the other within a limited time. The special shop
// centre embeds it as a page. It emits Event_BuyLinkPackage when the last step is taken or the time is over.
#pragma once

#include "Engine/Ui/ScrollArea.h"
#include "Framework/Ui/Widgets.h"
#include "OutGame/OfferParams.h"
#include "Screens/Common/ItemView.h"

struct GrowingItemParam {
    const Table::ShopProduct* shopProduct = nullptr;
    bool isFirst = false;  // It is the step that can be taken now.
    Action<> OnClick;
    static GrowingItemParam Example();
};

class GrowingItemView final : public View<GrowingItemParam> {
  public:
    bool CanBuyProduct() const;  // False once the step has been taken.
    Task<> finishAnim();
    Task<> UnLock();

  private:
    OPTIONAL_WIDGET(Image, bgImage);
    OPTIONAL_WIDGET(Image, BgShy);              // Pulses on the current step.
    VALUE(std::vector<std::string>, bgSource);  // The backgrounds of a free and of a paid step.
    WIDGET(ItemResourceView, itemResourceView);
    OPTIONAL_WIDGET(Label, PriceText);
    WIDGET(Node, CompleteRoot);
    WIDGET(Node, LockRoot);
    OPERATION(OnClickEvent);

    void OnRefresh(const Param& param) override;
    void OnClickEvent() { Data.OnClick(); }
};

struct GrowingPackageParam {
    ProductAction OnClickBuy;  // Called after a tap on the current step, whether it was bought or not.
};

class GrowingPackage final : public Popup<GrowingPackageParam> {
  public:
    static constexpr int ShopId = 1000;
    static bool IsOnOffer();  // The player has steps and time left.

    void OnLoad() override;  // Redraws and scrolls to the current step. The host may call it at any time.
    void resetRect();        // Jumps to the top.

  private:
    WIDGETS(GrowingItemView, itemViews, 10);
    WIDGETS(Node, arrowItems, 9);  // Between neighbouring steps.
    WIDGET(ScrollArea, scrollRect);
    OPTIONAL_WIDGET(CountDown, remainingTimeText);
    OPTIONAL_WIDGET(Node, activeBg);      // The highlight of the current step.
    OPTIONAL_WIDGET(Node, ClickBlocker);  // Swallows taps while the progress plays.
    VALUE(float, tweenDuration, 0.3f);
    VALUE(Curve, tweenCurve);
    OPERATION(OnCurrent);
    int highlighted = 0;
    Scope progress;

    void OnRefresh(const Param&) override;
    void OnOpen(const Param&) override;
    void OnCurrent() { OnLoad(); }
    void ShowCurrentStep();
    Task<> OnClickBuy(int step);
    void detectState();
    Task<> PlayProgress(int step);
    Task<> MoveScroll(int step);
    GrowingItemView* CardOf(int step) const;
};
