// App store and consent services. This edition is not sold through a store: purchases go through the publisher, and
// there is no review prompt or consent form. Each call reports that one frame later.
#pragma once

#include "Platform/DeveloperServices.h"

namespace Table {
struct ShopProduct;
}

namespace IAPController {
std::vector<std::string> GetPlatformStoreProductIds();
std::vector<CorvaleProductDefinition> GetProductDefinition(const std::vector<std::string>& storeIds);
Task<> Initialize();  // Registers the shop's products with the store. The start-up doesn't wait for it.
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

// Consent to the use of the player's data. A false answer means that no form was shown.
namespace UserAgreementController {
inline Task<> InitializeUserAgreement() { co_await NextFrame(); }
inline bool IsGdprRequired() { return false; }
inline Task<bool> TryShowUmp() { return InNextFrame(false); }  // The general consent form.
inline Task<> ShowUmp() { co_await NextFrame(); }
inline Task<bool> TryShowAtt() { return InNextFrame(false); }    // The device's prompt for tracking.
inline Task<> TryShowCorvaleConsent() { co_await NextFrame(); }  // The studio's own form.
inline Task<> ShowCorvaleConsent() { co_await NextFrame(); }
inline Task<bool> IsAuthorizedPlatformLogin() { return InNextFrame(true); }
}  // namespace UserAgreementController

namespace ThirdPartyController {
// Starts the services that need the player's consent. The ads need no start of their own.
inline Task<> InitializeThirdParty() { return UserAgreementController::InitializeUserAgreement(); }
}  // namespace ThirdPartyController
