#include "OutGame/StoreServices.h"

#include "Data/Tables/Shops.h"

std::vector<CorvaleProductDefinition> IAPController::GetProductDefinition() {
    std::vector<CorvaleProductDefinition> products;
    for (const auto& row : Table::ShopProduct::Items()) {
        const std::string& id = row.StoreProductId;
        if (!id.empty()) products.push_back({id, id, CorvaleProductType::Consumable});
    }
    return products;
}
