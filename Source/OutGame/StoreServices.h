// App store and consent services. This edition is not sold through a store: purchases go through the publisher, and
// there is no review prompt or consent form. Each call reports that one frame later.
#pragma once

#include "Platform/DeveloperServices.h"

namespace Table {
struct ShopProduct;
}

namespace IAPController {
std::vector<std::string> GetPlatformStoreProductIds();
std::vector<CorvaleProductDefinition> GetProductDefinition();  // The shop's products as a store lists them.
const Table::ShopProduct* FindByStoreProductId(std::string_view storeId);

const CorvaleProduct* GetProduct(std::string_view storeId);  // Null if the store doesn't sell it.
float GetPrice(std::string_view storeId);                    // In the store's currency; 0 without a product.
std::string GetCurrencyCode(std::string_view storeId);       // "USD" without a product.
std::string GetPriceText(std::string_view storeId);          // "EUR 0.99"; "None" without a price.
bool IsTestPurchase(const CorvaleProduct& product);
inline int GetPlatformIndex() { return 0; }  // 1 would be iOS.
// The server delivers paid orders, so a store purchase has nothing left to grant or confirm.
inline Task<bool> PurchaseGiveRewardAndConfirm(const CorvaleProduct&) { return InNextFrame(true); }
inline Task<bool> CheckRewareded(const CorvaleProduct&) { co_return true; }
}  // namespace IAPController

namespace AppReviewController {
inline Task<bool> LaunchReviewFlow() { return InNextFrame(false); }  // True if a review prompt was shown.
}  // namespace AppReviewController

namespace UserAgreementController {
inline bool IsGdprRequired() { return false; }
inline Task<bool> TryShowUmp() { return InNextFrame(false); }  // True if the consent form was shown.
inline Task<bool> TryShowAtt() { return InNextFrame(false); }  // True if the tracking prompt was shown.
inline Task<bool> IsAuthorizedPlatformLogin() { return InNextFrame(true); }
}  // namespace UserAgreementController
