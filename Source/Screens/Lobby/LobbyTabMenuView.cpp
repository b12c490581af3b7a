/*
 * Draws the lobby's tab bar and passes taps on to the page. A tap changes the current index in the
 * bar's own record and then calls the page's OnClick, while OnRefresh() turns the index into
 * widths, animator states and locks. ShowTabButtons is shared by the drawing and the red dots, so
 * a hidden tab shows no dot either.
 */
#include "Screens/Lobby/LobbyTabMenuView.h"

#include "Framework/Signals.h"
#include "Framework/Ui/Toast.h"
#include "OutGame/Controller/Reddot.h"
#include "OutGame/LobbyPopupScheduler.h"
#include "Screens/Common/ScreenOf.h"
#include "Screens/Social/ChatRoomView.h"

REGISTER_SCREEN(LobbyTabMenuView);

using Controller::Reddot;
using enum MainTabIndex;

// A tab shows one mark at most; "new" wins over "can be upgraded".
static bool ShowNewUnitNoti() { return Reddot::CanNewUnit() || Reddot::CanNewUnitSkin(); }
static bool ShowUpgradeUnitNoti() { return !ShowNewUnitNoti() && Reddot::CanUpgardeUnit(); }
static bool ShowNewRelicNoti() { return Reddot::CanNewRelic(); }
static bool ShowUpgradeRelicNoti() { return !ShowNewRelicNoti() && Reddot::CanUpgardeRelic(); }

// The small size is read here, before OnLoad() widens a tab, and all later sizes derive from it.
// Reading it from a node after that could pick up a widened or half-animated size.
LobbyTabMenuView::LobbyTabMenuView()
    : smallSizeDelta(tabButtonRoots[0].node.Size()),
      dots{{unitLevelUp, ShowUpgradeUnitNoti, [this] { return IsTabShown(Unit); }},
           {unitReddotNew, ShowNewUnitNoti, [this] { return IsTabShown(Unit); }},
           {relicLevelUp, ShowUpgradeRelicNoti, [this] { return IsTabShown(Relic); }},
           {relicReddotNew, ShowNewRelicNoti, [this] { return IsTabShown(Relic); }},
           {shopReddotNew, Reddot::CanShop, [this] { return IsTabShown(Shop); }}} {}

void LobbyTabMenuView::OnLoad() {
    // The battle tab starts wide, matching the default index, so that the first draw has no
    // widening to play.
    for (size_t i = 0; i < tabButtonRoots.size(); ++i)
        tabButtonRoots[i].node.SetSize(SizeOf(static_cast<MainTabIndex>(i) == Battle));
    life.Listen(EventManager::Of(GlobalSignal::Event_Refresh_Lobby_Tab_Reddot),
                {this, &LobbyTabMenuView::RefreshReddot});
}

Vec2 LobbyTabMenuView::SizeOf(bool open) const {
    return open ? smallSizeDelta * Vec2(expendSizeMultiplyX, expendSizeMultiplyY) : smallSizeDelta;
}

void LobbyTabMenuView::OnRefresh(const Param& param) {
    // Ends the tweens of the previous draw first. Otherwise, after two quick taps, two of them
    // would set the size of the same node.
    resizing.End();
    for (size_t i = 0; i < tabButtons.size(); ++i) {
        auto index = static_cast<MainTabIndex>(i);
        bool open = index == param.CurrentTabIndex;
        Animator& root = tabButtonRoots[i];
        root.Set("Open", open);
        Tween::Size(root.node, SizeOf(open), RealSeconds(duration)).During(resizing);
        tabButtons[i].Refresh({.IsLock = !IsTabShown(index), .OnClick = {this, &LobbyTabMenuView::OnClickTab, index}});
        // A hidden tab leaves its empty tray in the row, where its unlock banner flies to.
        tabButtons[i].node.GetOrAdd<TransparencyGroup>().hidden = !IsTabShown(index);
    }
}

void LobbyTabMenuView::ShowTabs(Unlocked tabs) {
    // Listed in the order of MainTabIndex. The last tab isn't part of Unlocked and keeps its
    // present state.
    ShowTabButtons = {tabs.shop, tabs.unit, true, tabs.relic, IsTabShown(Notyet)};
}

void LobbyTabMenuView::OnClickTab(MainTabIndex index) {
    // Stands before the check for the current tab, so a tap on the open battle tab also runs the
    // queue.
    if (index == Battle) LobbyPopupScheduler::Instance().RunQueue().Detach();
    if (index == Notyet) return Toast::Show(LocalizationManager::GetText("toast_comming_soon"));
    ScreenOf<ChatRoomParam>().Hide();  // It would cover the tab.
    if (index == Data.CurrentTabIndex) return;
    Edit([index](Param& param) { param.CurrentTabIndex = index; });
    Action<MainTabIndex>(Data.OnClick)(index);  // A copy, because the page replaces the record.
}

Node* LobbyTabMenuView::GetButtonRoot(MainTabIndex index) const {
    auto i = static_cast<size_t>(index);
    return i < tabButtonRoots.size() ? &tabButtonRoots[i].node : nullptr;
}

ButtonView* LobbyTabMenuView::GetButtonView(MainTabIndex index) const {
    auto i = static_cast<size_t>(index);
    return i < tabButtons.size() ? &tabButtons[i] : nullptr;
}
