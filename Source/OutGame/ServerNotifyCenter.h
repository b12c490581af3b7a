// Handles the game server's pushes for new mail, payments, level-ups and triggered offers. It queues the popups by
// their records in OfferParams.h and RewardParams.h.
#pragma once

namespace ServerNotifyCenter {
void Initialize();    // Subscribes for the rest of the program.
void QueueLevelUp();  // Call it on entering the lobby, in case the player has not seen their last level-up yet.
}  // namespace ServerNotifyCenter
