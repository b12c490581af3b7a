// What other screens may ask of the lobby page, without including it. Outside the lobby every call does nothing, and
// every getter returns null.
//     Lobby::MoveToGold();
//     Lobby::RefreshTab(MainTabIndex::Shop);
#pragma once

#include "Engine/Task.h"

class LobbyPage;
class LobbyProfileView;
class LobbyTabMenuView;
class MainTabView;
class TopGoodsView;

enum class MainTabIndex { Shop, Unit, Battle, Relic, Notyet };  // In the order of the tab bar; the last is social.

namespace Lobby {

// These close all popups and open the shop tab. While the shop is locked they show a toast instead.
void MoveToShop();  // Keeps the scroll position.
void MoveToShopTop();
void MoveToGold();
void MoveToDiamond();
void MoveToFishPool();  // The relic boxes.

void Refresh();                     // Redraws the top bar, the tab bar and the current tab.
void RefreshTab(MainTabIndex tab);  // Redraws it if it is shown.
void RefreshProfile();
void RefreshReddot();          // The menu button's dot. Controller::Reddot::Refresh() repaints those of the tab bar.
void RefreshGameLiveReddot();  // On the battle tab's entry to the live streams.
void ToggleMenu();
Task<> PushWXGameClubData();  // Reports the game club's quests to the server.

// Don't keep these pointers across an await; a Ref is safe.
LobbyPage* Page();
LobbyTabMenuView* TabMenu();
LobbyProfileView* Profile();
TopGoodsView* TopGoods();
MainTabView* MainTab();

}  // namespace Lobby
