// The offer to renew a subscription that is about to end. The lobby page queues it at most once a day.
#pragma once

#include <string_view>

struct VipRenewalParam {
    bool isVip = false, isVVip = false;  // The subscription on offer.
};

// The preferences in which the popup saves when it was last shown, as Unix seconds in decimal text.
inline constexpr std::string_view VipRenewalShow = "VipRenewalShow";
inline constexpr std::string_view VVipRenewalShow = "VVipRenewalShow";
