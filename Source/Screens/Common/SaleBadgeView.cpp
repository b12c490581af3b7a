/*
 * Fills two labels from one shop row: a percentage, and the localized word for a discount or for
 * extra value.
 */
#include "Screens/Common/SaleBadgeView.h"

#include "Data/Tables/Shops.h"

REGISTER_SCREEN(SaleBadgeView);

SaleBadgeParam SaleBadgeParam::Example() {
    auto sale = std::ranges::find(Table::ShopProduct::Items(), true, &Table::ShopProduct::ShowSale);
    return {.TableData = sale == Table::ShopProduct::Items().end() ? nullptr : &*sale};
}

void SaleBadgeView::OnRefresh(const Param& param) {
    const auto* product = param.TableData;
    // Sale is printed as it stands, while Efficient is a ratio: 0.25 becomes "25%".
    foldValueText.Set("{0:0.#}%", !product ? 0 : product->ShowSale ? product->Sale : product->Efficient * 100);
    foldTypeText.SetText(
        product ? LocalizationManager::GetText(product->ShowSale ? "package_discount" : "package_fodvalue") : "");
}
