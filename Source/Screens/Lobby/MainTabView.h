// The lobby's battle tab, the player's home screen. It is transparent, so that the wave road shows through.
#pragma once

#include "Framework/Ui/ButtonView.h"

struct MainTabParam {};

class MainTabView final : public View<MainTabParam> {
  public:
    // The entries that the player may see. Changes are visible at the next draw.
    bool ShowPass = true, ShowRecruit = true, ShowQuest = true, ShowCustom = true, ShowDailyLuck = true;
    bool ShowProduct = true, ShowMenu = true, ShowGameCircle = true, ShowLive = true;
    void ShowEntries(bool on);  // Sets all flags except ShowCustom, for beginners and tutorials.

    WIDGET(ButtonView, menuButton);
    WIDGET(Node, menuReddot);  // The page switches it.

    // The tab has no wave road and no recruit widget yet, so these do nothing.
    Task<> RefreshWaveRoad() { co_return; }  // Builds the road of the current wave group.
    void MoveLobbyPlayer() {}                // Starts the avatar's walk.
    void OpenRecruit() {}                    // Acts like a tap on the recruit widget.

  private:
    void OnRefresh(const Param&) override;

    TRAIT(ActiveWhileVisible());
    WIDGET(Label, bestWaveText);
};
