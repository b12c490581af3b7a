// The red dot that marks something new or claimable. It shows a count if its layout has a label for it.
//     WIDGET(ReddotView, reddot);      reddot.Show(Reddot::CanNewUnit());      reddot.Refresh({mails.size()});
#pragma once

#include "Framework/Ui/View.h"

struct ReddotParam {
    int Count = 0;
    static ReddotParam Example() { return {3}; }
};

class ReddotView final : public View<ReddotParam> {
  public:
    void Apply(const Json& values);

  private:
    OPTIONAL_WIDGET(Label, countText);
    VALUE(int, reddotType);  // An EReddot; see ReddotRegistry.h.
    void OnRefresh(const Param& param) override { countText.Set("{0}", param.Count); }
};
