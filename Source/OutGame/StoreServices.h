// App store and consent services. This edition is not sold through a store: purchases go through the publisher, and
// there is no review prompt or consent form. Each call reports that one frame later.
#pragma once

#include "Platform/DeveloperServices.h"

namespace IAPController {
std::vector<CorvaleProductDefinition> GetProductDefinition();  // The shop's products as a store lists them.
}

namespace AppReviewController {
inline Task<bool> LaunchReviewFlow() { return InNextFrame(false); }  // True if a review prompt was shown.
}  // namespace AppReviewController

namespace UserAgreementController {
inline bool IsGdprRequired() { return false; }
inline Task<bool> TryShowUmp() { return InNextFrame(false); }  // True if the consent form was shown.
inline Task<bool> TryShowAtt() { return InNextFrame(false); }  // True if the tracking prompt was shown.
inline Task<bool> IsAuthorizedPlatformLogin() { return InNextFrame(true); }
}  // namespace UserAgreementController
