// Handles the game server's pushes for new mail, payments and triggered offers. It queues the offer popups by their
// records in OfferParams.h.
#pragma once

namespace ServerNotifyCenter {
void Initialize();  // Subscribes for the rest of the program.
}
