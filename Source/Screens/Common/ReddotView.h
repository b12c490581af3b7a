// The red dot on whatever is new or waits for the player, with a number if its layout has a place for one.
//     WIDGET(ReddotView, reddot);      reddot.Show(Reddot::CanNewUnit());      reddot.Refresh({mails.size()});
#pragma once

#include "Framework/Ui/View.h"

struct ReddotParam {
    int Count = 0;
    static ReddotParam Example() { return {3}; }
};

class ReddotView final : public View<ReddotParam> {
    OPTIONAL_WIDGET(Label, countText);
    void OnRefresh(const Param& param) override { countText.Set("{0}", param.Count); }
};
