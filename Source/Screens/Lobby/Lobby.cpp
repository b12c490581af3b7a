/*
 * Forwards requests from other screens to the lobby page that is loaded at that moment. Page()
 * alone reads the current page, and it's asked anew in each call. The getters hand out pointers to
 * views that are members of the page, so they die with it.
 */
#include "Screens/Lobby/Lobby.h"

#include "Screens/Lobby/LobbyPage.h"

// Takes a pointer to a member function, so the null check is written once for the operations
// without parameters.
static void Call(void (LobbyPage::*operation)()) {
    if (LobbyPage* page = Lobby::Page()) (page->*operation)();
}

void Lobby::MoveToShop() { Call(&LobbyPage::MoveToShop); }
void Lobby::MoveToShopTop() { Call(&LobbyPage::MoveToShopTop); }
void Lobby::MoveToGold() { Call(&LobbyPage::MoveToGold); }
void Lobby::MoveToDiamond() { Call(&LobbyPage::MoveToDiamond); }
void Lobby::MoveToFishPool() { Call(&LobbyPage::MoveToFishPool); }

void Lobby::Refresh() { Call(&LobbyPage::Redraw); }
void Lobby::RefreshTab(MainTabIndex tab) {
    // TabView is also null for a shop, unit or relic tab that hasn't been created yet.
    if (ViewBase* view = Page() ? Page()->TabView(tab) : nullptr) view->Redraw();
}
void Lobby::RefreshProfile() { Call(&LobbyPage::RefreshProfile); }
void Lobby::RefreshReddot() { Call(&LobbyPage::RefreshReddot); }
void Lobby::RefreshGameLiveReddot() {
    if (MainTabView* tab = MainTab()) tab->RefreshGameLiveReddot();
}
void Lobby::ToggleMenu() { Call(&LobbyPage::OnClickMenu); }
Task<> Lobby::PushWXGameClubData() {
    if (Page()) co_await Page()->PushWXGameClubData();
}

LobbyPage* Lobby::Page() { return LobbyPage::Current().Get(); }
LobbyTabMenuView* Lobby::TabMenu() { return Page() ? &Page()->tabMenuView : nullptr; }
LobbyProfileView* Lobby::Profile() { return Page() ? &Page()->profileView : nullptr; }
TopGoodsView* Lobby::TopGoods() { return Page() ? &Page()->topGoodsView : nullptr; }
MainTabView* Lobby::MainTab() { return Page() ? &Page()->mainTabView : nullptr; }
