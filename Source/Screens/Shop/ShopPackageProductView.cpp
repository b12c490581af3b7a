/*
 * Draws the card of one package and carries out its purchase. OnRefresh fills the card and starts
 * the countdown that hides it; OnClickBuy hands the purchase to PackageOffer and reports the
 * outcome to the card's owner. The purchase asks the virtual CanBuyProduct, which lets the
 * triggered card add its own condition. A separate component loads a card's background.
 */
#include "Screens/Shop/ShopPackageProductView.h"

#include "Data/Tables/Shops.h"
#include "OutGame/OutGameClient.h"

REGISTER_SCREEN(ShopPackageProductView);
REGISTER_SCREEN(ShopTriggerPacakageView);

ShopPackageProductParam ShopPackageProductParam::Example() {
    return {.TableData = Table::ShopConfig::StepPackages().back(),
            .EndDate = ResetCalculator::Now().AddDays(2),
            .IsClickEffect = true};
}

void ShopPackageProductView::OnRefresh(const Param& param) {
    if (!param.TableData) return Show(false);
    const Table::ShopProduct& product = *param.TableData;
    titleText.SetText(param.TitleText.empty() ? LocalizationManager::GetText(product.Name) : param.TitleText);
    iconImage.Load(product.IconResourcePath());
    offer.Draw(product);
    offer.remainingTimeText.Start(param.EndDate, [this] { Hide(); });
    clickEffectRoot.Show(param.IsClickEffect);
    // With two of three purchases left the label ends in 2/3.
    buyCountText.Set("{0}{1}/{2}", LocalizationManager::GetText("shop_buylimit"), PackageOffer::PurchasesLeft(product),
                     OutGameClient::Role().GetBuyLimit(product.Id));
}

bool ShopPackageProductView::CanBuyProduct(int productId) const {
    return OutGameClient::Role().CanBuyProduct(productId);
}

Task<> ShopPackageProductView::OnClickBuy() {
    using enum PackageOffer::Outcome;
    // Remembered before the wait, because the card may be refreshed with another product
    // meanwhile.
    const Table::ShopProduct* product = Data.TableData;
    // The card may be gone by the time it is asked; that counts as not being able to buy.
    auto outcome =
        co_await PackageOffer::Buy(*product, [self = Ref(this)](int id) { return self && self->CanBuyProduct(id); });
    // Hides the card only if it still shows the product that sold out.
    if (outcome == SoldOut && Data.TableData == product) Hide();
    if (outcome != Declined) Data.OnClickBuy(product);
}

bool ShopTriggerPacakageView::CanBuyProduct(int productId) const {
    const GDShopTriggerItem* trigger = OutGameClient::Role().GetShopTriggerItem(productId);
    // A trigger that is missing or over refuses first; the usual check of the product still
    // applies after it.
    return trigger && trigger->CanShowTrigger() && ShopPackageProductView::CanBuyProduct(productId);
}

namespace {
// Gives a package card its background: "ShopPackageBg": {"reference": "UI/Card/blue"}, beside the Image.
class ShopPackageBg final : public Component {
  public:
    struct Authored {
        std::string reference;
    };
    // Only stores the reference; the image is loaded in OnStart.
    void Apply(const Authored& authored) { reference = authored.reference; }
    void OnStart() override {
        if (reference.empty())
            Log::Error("no m_PackBgReference set for {}", node.name);
        else
            node.GetOrAdd<Image>().Load(reference);
    }

  private:
    std::string reference;
};
REGISTER_COMPONENT(ShopPackageBg);
}  // namespace
