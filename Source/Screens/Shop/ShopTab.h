// What other screens may ask of the lobby's shop tab, without including it. Until the tab is first opened, every call
// does nothing.
#pragma once

namespace ShopTab {

// These scroll to a section. Lobby.h has functions that open the tab first.
void MoveToTop();
void MoveToGold();
void MoveToDiamond();
void MoveToFishPool();  // The relic boxes.

void BuyRelicBox(int productId);

}  // namespace ShopTab
