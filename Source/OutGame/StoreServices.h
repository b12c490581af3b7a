// What app stores and authorities want of a game. This edition comes from no store: there is nothing to review, and no consent
// to ask for.
#pragma once

#include "Engine/Task.h"

namespace AppReviewController {
inline Task<bool> LaunchReviewFlow() {  // whether a review was shown
    co_await NextFrame();
    co_return false;
}
}  // namespace AppReviewController

namespace UserAgreementController {
inline bool IsGdprRequired() { return false; }
inline Task<bool> IsAuthorizedPlatformLogin() {
    co_await NextFrame();
    co_return true;
}
}  // namespace UserAgreementController
