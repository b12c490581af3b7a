// What app stores and authorities want of a game. This edition comes from no store: its products are paid at the
// publisher, there is nothing to review, and no consent to ask for. Each says so, a frame later.
#pragma once

#include "Platform/DeveloperServices.h"

namespace IAPController {
std::vector<CorvaleProductDefinition> GetProductDefinition();  // what a store would be told of the shop
}

namespace AppReviewController {
inline Task<bool> LaunchReviewFlow() { return InNextFrame(false); }  // whether a review was shown
}  // namespace AppReviewController

namespace UserAgreementController {
inline bool IsGdprRequired() { return false; }
inline Task<bool> TryShowUmp() { return InNextFrame(false); }  // whether the form of consent was shown
inline Task<bool> TryShowAtt() { return InNextFrame(false); }  // or the question about tracking
inline Task<bool> IsAuthorizedPlatformLogin() { return InNextFrame(true); }
}  // namespace UserAgreementController
