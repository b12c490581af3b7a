// The battle tab's button for the weekly myth package and the skin offer.
#pragma once

#include "Framework/TimerInstance.h"
#include "Framework/Ui/View.h"

namespace Table {
struct ShopProduct;
}

struct WeeklyMythWidgetButtonParam {
    const Table::ShopProduct* TableData = nullptr;  // The weekly package; null if it is not on offer.
    Action<> OnClick;
    int skinId = -1;  // The offered skin; below 1 for none.

    static WeeklyMythWidgetButtonParam OfCurrentOffers(Action<> onClick);
};

// Advertises either offer or both, and counts down to the one that ends first.
class WeeklyMythWidgetButtonView final : public View<WeeklyMythWidgetButtonParam> {
    TRAIT(ActiveWhileVisible());
    WIDGET(Image, mythImage);
    WIDGET(Image, skinImage);  // Beside the myth, when both are on offer.
    WIDGET(Image, DecorationImage);
    WIDGET(Label, remainingTimeText);
    WIDGET(Animator, animator);
    OPTIONAL_WIDGET(Node, reddot);
    OPERATION(OnClick);
    TimerInstance Timer;

    void OnRefresh(const Param& param) override;
    void OnAfterHide() override { Timer.Stop(); }
    void OnClick() { Data.OnClick(); }
    void RefreshTimer();
    void DrawTime();
    void OnTimeUp();
};
