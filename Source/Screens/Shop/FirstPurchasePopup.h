// The bonus for the first purchase with money.
#pragma once

struct FirstPurchaseParam {
    using Result = bool;  // True if the bonus was claimed.
};
