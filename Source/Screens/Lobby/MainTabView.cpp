#include "Screens/Lobby/MainTabView.h"

#include "OutGame/Controller/Reddot.h"
#include "OutGame/OutGameClient.h"
#include "Screens/Lobby/Lobby.h"

REGISTER_SCREEN(MainTabView);

void MainTabView::ShowEntries(bool on) {
    ShowPass = ShowRecruit = ShowQuest = ShowDailyLuck = ShowProduct = ShowMenu = ShowGameCircle = ShowLive = on;
}

void MainTabView::OnRefresh(const Param&) {
    bestWaveText.Set("{0}", OutGameClient::Role().GetWaveGroup().bestWave);
    menuButton.RefreshIf(ShowMenu, {.OnClick = Lobby::ToggleMenu});
    menuReddot.Parent()->Show(ShowMenu);
    Controller::Reddot::Refresh();
}
