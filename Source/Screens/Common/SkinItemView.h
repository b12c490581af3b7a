// The card of a unit's skin or base look: its price, and whether it is owned and equipped.
#pragma once

#include "Framework/Ui/View.h"

namespace Table {
struct UnitSkin;
}

struct SkinItemParam {
    const Table::UnitSkin* TableData = nullptr;  // Null for the base look.
    int unitId = 0;
    Action<> OnClickItem, OnClickBuy;
    bool isOriginSkin = false, isSelect = false;
    bool useHeadIcon = false;  // Uses the small icon.
    bool hasChange = false;    // The unit has a transformed form.
    static SkinItemParam Example();
};

struct SkinPreviewParam {
    int SkinId = 0;  // The skin whose preview is played.

    // The layout of the skin's showcase: a looping scene of 800 x 640. Legend and myth skins have one, and those of
    // offers.
    std::string Showcase() const;
    static SkinPreviewParam Example() { return {15009}; }
};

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
    OPTIONAL_WIDGET(Node, offerRoot);  // Replaces the price of a skin that only comes with a shop offer.
    OPTIONAL_WIDGET(Node, Lock);
    OPTIONAL_WIDGET(Node, UsingTips);
    OPTIONAL_WIDGET(Node, SelectBg);     // Selected and not yet bought.
    OPTIONAL_WIDGET(Node, SelectBgOwn);  // Selected and owned.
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
