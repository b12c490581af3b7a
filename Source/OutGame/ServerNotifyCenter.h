// Handles the game server's pushes for new mail, payments and triggered offers. The records below open the offer
// popups.
#pragma once

struct ShopNewPresentParam {  // A time-limited package.
    int productId = 0;
    bool showBg = false;
};
struct SkinOnlyPresentParam {  // A time-limited skin.
    int productId = 0;
};

namespace ServerNotifyCenter {
void Initialize();  // Subscribes for the rest of the program.
}
