// What the client does when the game server tells of new mail, of a payment, or of an offer that has come up. The
// records open the popups of those offers.
#pragma once

struct ShopNewPresentParam {  // a package for a limited time
    int productId = 0;
    bool showBg = false;
};
struct SkinOnlyPresentParam {  // a skin for a limited time
    int productId = 0;
};

namespace ServerNotifyCenter {
void Initialize();  // for as long as the program runs
}
