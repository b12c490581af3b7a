// Lists the chance of each relic in a relic box. The shop's relic box section opens it:
//     co_await Open(RelicProbilityParam{});
#pragma once

#include "Framework/Ui/View.h"

namespace Table {
struct Relic;
}

struct RelicProbilityItemParam {
    const Table::Relic* TableData = nullptr;
    float Percentage = 0;
    static RelicProbilityItemParam Example();
};

class RelicProbilityItemView final : public View<RelicProbilityItemParam> {
    WIDGET(Image, iconImage);
    WIDGET(Label, nameText);
    WIDGET(Label, chanceText);
    void OnRefresh(const Param& param) override;
};

struct RelicProbilityParam {};

class RelicProbilityPopup final : public Popup<RelicProbilityParam> {
    WIDGET(Node, rowRoot);
    WidgetList<RelicProbilityItemView> rows;
    void OnRefresh(const Param& param) override;
};
