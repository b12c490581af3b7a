// Asks the player to confirm a price in gold or diamonds. It buys nothing itself, and stays open until its opener hides
// it, so that a refused purchase can be tried again.
#pragma once

#include "Framework/Ui/ButtonView.h"
#include "Screens/Common/Goods.h"
#include "Screens/Common/ItemView.h"

struct BuyCheckParam {
    ::FixedReward FixedReward;  // What is bought.
    int CostId = 0;             // The currency.
    int CostPrice = 0;
    Action<> OnClickBuy;
    static BuyCheckParam Example() { return {{ItemParam::Unit, 3001, 4}, 101, 400, {}}; }
};

class BuyCheckPopup final : public Popup<BuyCheckParam> {
    WIDGET(TopGoodsView, topGoodsView);
    WIDGET(ItemResourceView, itemView);
    WIDGET(Label, nameText);
    WIDGET(ButtonView, buttonView);

    void OnRefresh(const Param& param) override;
};
