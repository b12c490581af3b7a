// Advertises the bonus for the first purchase with money. Before that purchase it leads to the shop, afterwards it
// offers the claim.
#pragma once

struct FirstPurchaseParam {
    using Result = bool;  // True if the bonus was claimed.
};
