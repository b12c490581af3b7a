// The card of a unit's skin, or of its own look: what it costs, whether the player has it and whether the unit wears
// it.
#pragma once

#include "Framework/Ui/View.h"

namespace Table {
struct UnitSkin;
}

struct SkinItemParam {
    const Table::UnitSkin* TableData = nullptr;  // none: the unit's own look
    int unitId = 0;                              // who wears it
    Action<> OnClickItem, OnClickBuy;
    bool isOriginSkin = false, isSelect = false;
    bool useHeadIcon = false;  // the small picture
    bool hasChange = false;    // the unit has another form
    static SkinItemParam Example();
};

struct SkinPreviewParam {
    int SkinId = 0;
};  // opens the film of a skin

class SkinItemView final : public View<SkinItemParam> {
  public:
    void OnRefresh(const Param& param) override;

  private:
    OPTIONAL_WIDGET(Image, bgImage);
    OPTIONAL_WIDGET(Image, iconImage);
    OPTIONAL_WIDGET(Label, nameText);
    OPTIONAL_WIDGET(Node, priceRoot);
    OPTIONAL_WIDGET(Label, priceText);
    OPTIONAL_WIDGET(Image, priceIcon);
    OPTIONAL_WIDGET(Node, Lock);
    OPTIONAL_WIDGET(Node, UsingTips);
    OPTIONAL_WIDGET(Node, SelectBg);     // chosen, and to be bought
    OPTIONAL_WIDGET(Node, SelectBgOwn);  // chosen
    OPTIONAL_WIDGET(Node, redDot);
    OPTIONAL_WIDGET(Node, videoButton);
    OPTIONAL_WIDGET(Node, buyButton);
    const Ref<Animator> animator = node.GetBelow<Animator>();
    OPERATION(OnClickItem);
    OPERATION(OnClickBuy);
    OPERATION(OnClickVideoAsync);
    void OnClickItem() { Data.OnClickItem(); }
    void OnClickBuy() { Data.OnClickBuy(); }
    Task<> OnClickVideoAsync();
};
