/*
 * Builds the store's product list from the shop table and answers price questions from the
 * products that the purchasing service holds. Initialize chains the id list and the definitions
 * into the registration. The price functions all rest on GetProduct, so an unknown id ends in
 * their fallback values instead of an error.
 */
#include "OutGame/StoreServices.h"

#include "Data/Tables/Shops.h"
#include "Engine/Format.h"
#include "Engine/Utf8.h"

std::vector<std::string> IAPController::GetPlatformStoreProductIds() {
    std::vector<std::string> ids;
    for (const auto& row : Table::ShopProduct::Items()) {
        if (!row.StoreProductId.empty()) ids.push_back(row.StoreProductId);
    }
    return ids;
}

std::vector<CorvaleProductDefinition> IAPController::GetProductDefinition(const std::vector<std::string>& storeIds) {
    std::vector<CorvaleProductDefinition> products;
    // The shop's id and the store's id are the same text, which lets GetProduct compare a
    // definition's id with a store id.
    for (const auto& id : storeIds) products.push_back({id, id, CorvaleProductType::Consumable});
    return products;
}

Task<> IAPController::Initialize() {
    return Service<CorvalePurchasing>().Initialize(GetProductDefinition(GetPlatformStoreProductIds()));
}

const Table::ShopProduct* IAPController::FindByStoreProductId(std::string_view storeId) {
    return Find(Table::ShopProduct::Items(), &Table::ShopProduct::StoreProductId, storeId);
}

const CorvaleProduct* IAPController::GetProduct(std::string_view storeId) {
    // The parameter is a reference because the returned view points into the product; a view into
    // a copy would dangle.
    auto idOf = [](const CorvaleProduct& product) { return std::string_view(product.definition.id); };
    return Find(Service<CorvalePurchasing>().products, idOf, storeId);
}

float IAPController::GetPrice(std::string_view storeId) {
    const CorvaleProduct* product = GetProduct(storeId);
    return product ? static_cast<float>(product->metadata.localizedPrice) : 0;
}

std::string IAPController::GetCurrencyCode(std::string_view storeId) {
    const CorvaleProduct* product = GetProduct(storeId);
    return product && !product->metadata.isoCurrencyCode.empty() ? product->metadata.isoCurrencyCode : "USD";
}

std::string IAPController::GetPriceText(std::string_view storeId) {
    float price = GetPrice(storeId);
    // A missing product and a price of zero both arrive here as 0, so both read "None".
    return price > 0 ? Format("{0} {1}", GetCurrencyCode(storeId), price) : "None";
}

bool IAPController::IsTestPurchase(const CorvaleProduct& product) {
    return !product.hasReceipt || Utf8::Lower(product.transactionID).contains("test");
}
