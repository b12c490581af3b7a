// The lobby's shop tab. The page creates it on first use; other screens reach it through Lobby.h.
#pragma once

#include "Framework/Ui/View.h"

struct ShopTabParam {};

class ShopTabView final : public View<ShopTabParam> {
  public:
    // These scroll to a section. The tab has no sections yet, so they do nothing.
    void MoveToTop() {}
    void MoveToGold() {}
    void MoveToDiamond() {}
    void MoveToFishPool() {}  // The relic boxes.

  private:
    TRAIT(ActiveWhileVisible());
};
