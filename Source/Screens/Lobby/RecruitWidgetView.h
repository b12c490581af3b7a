// The battle tab's entry to the recruit show. Its gauge counts the player's scrolls, and gained scrolls fly to it.
#pragma once

#include "Framework/Ui/GaugeView.h"
#include "Framework/Ui/View.h"

struct RecruitWidgetParam {};

class RecruitWidgetView final : public View<RecruitWidgetParam> {
  public:
    OPERATION(OnClickButton);
    Task<> OnClickButton();  // Opens the show behind the curtain.

  private:
    void OnLoad() override;
    void OnRefresh(const Param&) override;
    void RefreshScroll();
    Task<> OpenPage();

    TRAIT(ActiveWhileVisible());
    WIDGET(Node, iconRoot);
    WIDGET(GaugeView, scrollCountGauge);
    WIDGET(Node, reddot);
};
