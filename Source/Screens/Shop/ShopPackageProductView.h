// The card of one package, in the shop tab and in offer popups. Unlike the other cards it buys by itself, and it hides
// itself when it is sold out or its time is over.
#pragma once

#include "OutGame/OfferParams.h"
#include "Screens/Shop/PackageOffer.h"

struct ShopPackageProductParam {
    std::string TitleText;  // By default the product's name.
    const Table::ShopProduct* TableData = nullptr;
    DateTime EndDate;  // A date in the past starts no countdown.
    bool IsClickEffect = false;
    ProductAction OnClickBuy;  // Called after every attempt to buy, unless the player declined it.
    ProductAction OnExpired;   // Called whenever the card has finished hiding.
    static ShopPackageProductParam Example();
};

class ShopPackageProductView : public View<ShopPackageProductParam> {
  public:
    void OnRefresh(const Param& param) override;
    void OnAfterHide() override { Data.OnExpired(Data.TableData); }
    virtual bool CanBuyProduct(int productId) const;

  private:
    TRAIT(ActiveWhileVisible());
    PackageOffer offer{*this};
    OPTIONAL_WIDGET(Label, titleText);
    OPTIONAL_WIDGET(Image, iconImage);
    OPTIONAL_WIDGET(Label, buyCountText);
    OPTIONAL_WIDGET(Node, clickEffectRoot);
    OPERATION(OnClickBuy);
    Task<> OnClickBuy();
};

// The card of a triggered package, which can be bought only while the player's trigger lasts. No layout uses it.
class ShopTriggerPacakageView final : public ShopPackageProductView {
  public:
    bool CanBuyProduct(int productId) const override;
};
