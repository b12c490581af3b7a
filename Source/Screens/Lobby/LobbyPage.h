// The root page of the lobby scene: the top bar, the tab bar, the five tabs and the difficulty switch. It also queues
// the lobby's own offers and logs in again after the daily reset. Only the scene and the tutorials need this header;
// other screens use Lobby.h.
#pragma once

#include "Engine/Motion/Animator.h"
#include "Screens/Common/Goods.h"
#include "Screens/Common/LobbyProfileView.h"
#include "Screens/Lobby/LobbyTabMenuView.h"
#include "Screens/Lobby/MainTabView.h"
#include "Screens/Lobby/SocialTabView.h"

struct LobbyParam {
    MainTabIndex CurrentTabIndex = MainTabIndex::Battle;
};

class LobbyPage final : public Page<LobbyParam> {
  public:
    static Ref<LobbyPage>& Current();  // Null outside the lobby.

    WIDGET(TopGoodsView, topGoodsView);
    WIDGET(LobbyProfileView, profileView);
    WIDGET(LobbyTabMenuView, tabMenuView);
    WIDGET(MainTabView, mainTabView);
    WIDGET(SocialTabView, socialTabView);

    // These tabs are null until they are first needed. A new tab is hidden until it becomes the current one.
    Ref<ViewBase> shopTabView, unitTabView, relicTabView;
    void tryCrete_AsyncTabView(MainTabIndex index);  // Does nothing for the other two.
    ViewBase* TabView(MainTabIndex index);           // Null if it has not been created.

    // Lobby.h describes these.
    void MoveToShop() { TryMoveToShop(); }
    void MoveToShopTop();
    void MoveToGold();
    void MoveToDiamond();
    void MoveToFishPool();
    void RefreshProfile() { profileView.Refresh({}); }
    void RefreshReddot();
    void OnClickMenu();
    Task<> PushWXGameClubData();

    Task<> RefreshPlayerData();  // Logs in again silently and redraws all screens.
    void LockForTutorial();      // Hides the battle tab's entries and the shop, unit and relic tabs.

    bool IsBackable() const override { return false; }  // Except while the benefit slider is out.
    void Back() override { mainTabView.HideBenifitSlider(); }

  private:
    void OnLoad() override;
    void OnShow() override;
    void OnHide() override;
    void OnRefresh(const Param& param) override;

    void ChangeTab(MainTabIndex index);
    void RefreshTabViews(MainTabIndex current);
    bool TryMoveToShop();

    void RegisterGoods();
    void RefreshTopGoods();
    void RefreshDifficulty();
    Task<> ShowDifficultyTip(Ref<Animator> tip);
    Task<> FollowDays();
    void CheckClock(int64_t serverTime);
    void ShowNewDay();
    Task<> RefreshData();
    void OnRecordReloaded();
    Task<> KeepScreenOn();

    OPERATION(OnClickProfile);
    Task<> OnClickProfile();
    OPERATION(HandleChangeMode);
    void HandleChangeMode();

    WIDGET(Node, Contents);        // The parent of the tabs.
    WIDGET(Node, difficultyRoot);  // Shown with the battle tab.
    WIDGET(Node, commonDifficultArrow);
    WIDGET(Node, commonDifficultBg);
    WIDGET(Node, hardDifficultBg);
    WIDGET(Animator, commonDifficultTip);
    WIDGET(Animator, hardDifficultTip);
    Scope difficultyTip;
    int64_t shownDay = 0;       // The last reset of the record that the screens show.
    bool isClockWrong = false;  // The last message came with another time than this client's.
};
