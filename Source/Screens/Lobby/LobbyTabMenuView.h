// The lobby's bottom tab bar. It widens the open tab, hides locked tabs and shows their red dots; the page swaps the
// tab views. The page, the lobby scene and the tutorials decide which tabs are unlocked.
#pragma once

#include <array>

#include "Framework/Ui/ButtonView.h"
#include "OutGame/ReddotTable.h"
#include "Screens/Lobby/Lobby.h"

struct LobbyTabMenuParam {
    MainTabIndex CurrentTabIndex = MainTabIndex::Battle;
    Action<MainTabIndex> OnClick;
};

class LobbyTabMenuView final : public View<LobbyTabMenuParam> {
  public:
    LobbyTabMenuView();

    // By MainTabIndex; false hides and locks the tab. Changes are visible at the next draw.
    std::array<bool, 5> ShowTabButtons{true, true, true, true, true};
    struct Unlocked {
        bool shop = true, unit = true, relic = true;
    };
    void ShowTabs(Unlocked tabs);  // Sets ShowTabButtons. The battle tab is always unlocked.
    bool IsTabShown(MainTabIndex index) const { return ShowTabButtons.at(static_cast<size_t>(index)); }

    void OnClickTab(MainTabIndex index);  // It also opens a locked tab.
    void RefreshReddot() { dots.Refresh(); }
    void MuteAllReddot() { dots.Mute(); }  // Until the next RefreshReddot().

    // For tutorials and flying currencies. Null if the index is out of range.
    Node* GetButtonRoot(MainTabIndex index) const;
    ButtonView* GetButtonView(MainTabIndex index) const;

  private:
    void OnLoad() override;
    void OnRefresh(const Param& param) override;
    Vec2 SizeOf(bool open) const;

    WIDGETS(Animator, tabButtonRoots, 5);  // Each has the parameter "Open".
    WIDGETS(ButtonView, tabButtons, 5);
    WIDGET(Node, shopReddotNew);
    WIDGET(Node, unitLevelUp);
    WIDGET(Node, unitReddotNew);
    WIDGET(Node, relicLevelUp);
    WIDGET(Node, relicReddotNew);
    VALUE(float, expendSizeMultiplyX, 1.61f);
    VALUE(float, expendSizeMultiplyY, 1.09f);
    VALUE(float, duration, 0.3f);  // Of the widening, in seconds.
    const Vec2 smallSizeDelta;
    const ReddotTable dots;
    Scope resizing;
};
