// The lobby's battle tab, the player's home screen. It is transparent, so that the wave road shows through: the battle
// buttons are at the bottom, the offers on the left and the activities on the right.
#pragma once

#include "Framework/TimerInstance.h"
#include "Framework/Ui/ButtonView.h"
#include "Framework/Ui/Widgets.h"
#include "OutGame/ReddotTable.h"
#include "Screens/Lobby/RecruitWidgetView.h"
#include "Screens/Lobby/WavePassButtonView.h"
#include "Screens/Lobby/WeeklyMythWidgetButtonView.h"

class WaveRoad;
class WaveRoadHolder;

struct MainTabParam {};

class MainTabView final : public View<MainTabParam> {
  public:
    MainTabView();

    // The entries that the player may see. Changes are visible at the next draw.
    bool ShowPass = true, ShowRecruit = true, ShowQuest = true, ShowCustom = true, ShowDailyLuck = true;
    bool ShowProduct = true, ShowMenu = true, ShowGameCircle = true, ShowLive = true;
    void ShowEntries(bool on);  // Sets all flags except ShowCustom, for beginners and tutorials.

    // The widgets that tutorials point at.
    WIDGET(ButtonView, quickButton);
    WIDGET(ButtonView, customButton);  // Starts a practice battle.
    WIDGET(WavePassButtonView, passButton);
    WIDGET(ButtonView, vipButton);
    WIDGET(ButtonView, menuButton);
    WIDGET(Node, layoutGroup);  // The column of offers.
    WIDGET(Node, menuReddot);   // The page switches it.
    WIDGET(RecruitWidgetView, recruitWidgetView);

    WaveRoad* Road() const;  // Null if the current wave group has none.
    void RefreshWaveRoad();  // Also while the tab is hidden.
    void MoveLobbyPlayer();  // Starts the avatar's entry walk.
    void OpenRecruit() { recruitWidgetView.OnClickButton().Detach(); }

    void RefreshReddot();
    void RefreshPassButton();
    void RefreshGameLiveReddot();

    // ---- the chat
    void ShowChatRoomBtn();
    void RefreshCharRoomReddot();
    // Completes when the chat room closes, or at once if it is open. The arguments advertise a friend room.
    Task<> OnClickChatRoomButton(int countDown, std::string roomCode);
    bool NavToPrivateChat(int64_t roleId);  // False if the chat isn't available.
    void HideBenifitSlider();

  private:
    void OnLoad() override;
    void OnAfterHide() override;
    void OnRefresh(const Param&) override;

    void RefreshOffers();
    void RefreshActivities();
    void RefreshShareToNewReddot();
    void RefreshTimer();
    void WatchOutsideSlider(bool on);  // A tap outside it or the back key closes it.
    bool IsChatAvailable() const;
    bool ShowsGameCircle() const;

    void OnClickCoOp();
    void OnClickSingle();
    void OnClickMatching();
    void OnClickTutorial();
    OPERATION(OnClickSingle);
    OPERATION(OnClickMatching);
    OPERATION(OnClickTutorial);

    template <class Record>
    Task<> OpenThenRedraw();
    Task<> OnClickShopCenter();
    Task<> OnClickFirstPurchase();
    Task<> OnClickSpecialShop();
    Task<> OnClickWavePass();
    Task<> OnClickChat() { return OnClickChatRoomButton(0, {}); }
    void OnClickGameBenefit();

    TRAIT(ActiveWhileVisible());
    WIDGET(Label, bestWaveText);
    WIDGET(ButtonView, firstPurchaseButton);
    WIDGET(ButtonView, triggerShopButton);
    WIDGET(WeeklyMythWidgetButtonView, weeklyMythButton);
    WIDGET(ButtonView, dailyLuckButton);
    WIDGET(ButtonView, questButton);
    WIDGET(ButtonView, gameBenefitButton);
    WIDGET(ButtonView, gameLiveButton);
    WIDGET(ButtonView, chatRoomButton);  // The grey face of the chat button, which ChatRoomButton covers once it works.
    WIDGET(ButtonView, ChatRoomButton);
    WIDGET(SlideComponent, benifitSlider);
    WIDGET(Node, benifitSliderBg);
    WIDGET(ButtonView, shareCircleButton);
    WIDGET(ButtonView, shareGiftButton);
    OPTIONAL_WIDGET(Node, shareToNewComplete);

    // These are inside their buttons, so that they move and hide with them.
    Label& DailyLuckTime;
    Label& TimeLimitPresentTime;
    const ReddotTable reddots;

    WaveRoadHolder& roadHolder;
    TimerInstance dayTimer, triggerTimer, growingTimer;
};
