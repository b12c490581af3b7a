// A unit's wardrobe, in which the player previews, buys and wears its skins; the confirmation of a purchase; and the
// popup that plays a skin's showcase.
//     co_await Open(SkinChangeParam{unit.Id});
#pragma once

#include "Framework/Ui/ButtonView.h"
#include "Screens/Common/Goods.h"
#include "Screens/Common/SkinItemView.h"

struct SkinChangeParam {
    int PlayerUnitId = 0;
};

class SkinChangePopup final : public Popup<SkinChangeParam> {
    using Skin = const Table::UnitSkin*;  // Null for the base look.

    WIDGET(ObjectSlot, SkinSpawnRoot);
    WIDGET(Node, skinRoot);
    WIDGET(ButtonView, ChangeButton);
    WidgetList<SkinItemView> SkinItems;
    Skin selected = nullptr;

    std::vector<Skin> Looks() const;  // The base look, then the unit's skins.
    Skin Worn() const;
    int IdOf(Skin skin) const;

    void OnRefresh(const Param& param) override;
    void OnOpen(const Param& param) override;
    void OnHide() override { SkinSpawnRoot.Load({}); }
    void Select(Skin skin);
    void Reselect();

    Task<> OnClickChange();
    Task<> OnClickBuy(Skin skin);
    Task<> BuySkin(Skin skin);
};

struct SkinBuyCheckParam {
    const Table::UnitSkin* TableData = nullptr;
    Action<> OnClickBuy;  // The popup closes without waiting for it.
    static SkinBuyCheckParam Example();
};

class SkinBuyCheckPopup final : public Popup<SkinBuyCheckParam> {
    WIDGET(TopGoodsView, topGoodsView);
    WIDGET(SkinItemView, skinItemView);
    WIDGET(Label, priceText);
    WIDGET(Image, priceIcon);
    WIDGET(ButtonView, buyButton);

    void OnRefresh(const Param& param) override;
    void OnClickBuy();
};

class SkinPreviewPopup final : public Popup<SkinPreviewParam> {
    WIDGET(Node, SkinSpawnRoot);
    void OnOpen(const Param& param) override;
    void OnAfterHide() override { SkinSpawnRoot.DestroyChildren(); }
};
