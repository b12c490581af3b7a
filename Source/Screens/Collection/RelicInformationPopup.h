// Shows one relic in full and lets the player upgrade it. The relic tab and relic rewards open it by its record:
//     co_await Open(RelicInformationParam{.TableData = relic, .ShowQuickArrows = true});
#pragma once

#include "Framework/Ui/ButtonView.h"
#include "Framework/Ui/GaugeView.h"
#include "Framework/Ui/View.h"
#include "Framework/Ui/Widgets.h"
#include "Screens/Collection/QuickArrows.h"
#include "Screens/Common/Descriptions.h"
#include "Screens/Common/Goods.h"

class RelicInformationPopup final : public Popup<RelicInformationParam> {
  public:
    WIDGET(Node, CloseButtonRoot);  // The relic tutorial points at it.

  private:
    WIDGET(TopGoodsView, topGoodsView);
    WIDGET(Label, titleText);
    WIDGET(Image, iconImage);
    WIDGET(Label, levelText);
    WIDGET(GaugeView, gaugeView);
    WIDGET(Node, upgradeRoot);  // Shown while an upgrade is possible.
    WIDGET(Label, descriptionText);
    WIDGET(Label, description2Text);
    WIDGET(ButtonView, upgradeButton);
    WIDGET(Burst, upgradeEffect);
    WIDGET(QuickArrows, quickArrows);

    void OnRefresh(const Param& param) override;
    void OnOpen(const Param& param) override;
    void ShowRelic(const Table::Relic* relic);
    Task<> OnClickUpgrade();
};
