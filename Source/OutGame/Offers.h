// The limited offers that are open to the player now. The battle tab, the offer popups and the red dots all ask here.
//     if (const Table::ShopProduct* skin = Offers::SkinOffer()) rest.Start(Offers::EndDate(*skin), ...);
#pragma once

#include <vector>

#include "Engine/DateTime.h"

namespace Table {
struct ShopProduct;
}

namespace Offers {

bool IsSkin(int productId);  // A triggered offer is either a skin offer or a package.

// The triggered packages that have not expired and can be bought, in the order of the player's record.
std::vector<const Table::ShopProduct*> LiveTriggers();
const Table::ShopProduct* SkinOffer();   // The first skin offer that can be bought, or null.
const Table::ShopProduct* WeeklyMyth();  // Null if there is none, or it is bought, or its countdown has run out.

DateTime EndDate(const Table::ShopProduct& offer);  // For any of the three kinds.
bool IsOpenEnded(DateTime end);                     // It is over a year away, so no countdown is shown.

// A package or skin offer has a red dot until the player has looked at it. The mark arrives with the server's reply.
bool IsSeen(const Table::ShopProduct& offer);
void MarkSeen(const Table::ShopProduct& offer);

}  // namespace Offers
