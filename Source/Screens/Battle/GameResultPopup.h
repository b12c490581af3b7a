// Closes every battle: how far it went, who did how much, what the player gets, and where he may go from here. It
// stands on the persistent canvas, and may still be open in the lobby: its record holds nothing of the battle itself.
#pragma once

#include "Engine/Motion/Skeleton.h"
#include "Framework/Ui/ButtonView.h"
#include "Framework/Ui/GaugeView.h"
#include "Protocol/Battle.h"
#include "Screens/Battle/GameResultRouletteView.h"
#include "Screens/Battle/Neighbours.h"
#include "Screens/Battle/ScreenOf.h"
#include "Screens/Common/ItemView.h"
#include "Screens/Common/ProfileView.h"

// Beside the ItemView of a reward: it lights up, and its number jumps to another one.
class GameResultReward final : public Component, private Bindings {
  public:
    void SetShow(bool on);
    void SetFxShow(bool on);  // without the factor
    Task<> PlayPopNumAnim(int finalNum);

  private:
    WIDGET(Animator, animaRoot);
    WIDGET(Node, fxRoot);
    WIDGET(Node, fxBurstRoot);
    WIDGET(Node, multiText);
    WIDGET(Label, countText);
};

struct GameResultParam {
    bool IsClear = false;
    std::optional<GDPlayerContext> Player_1, Player_2;  // the one before the screen, and the other one
    bool IsAIPlayer = false;                            // the other one
    int gameMode = 0;                                   // the wave group
    int doubleIndex = 1;                                // into GameConfig::BonusRatioValues
    int Wave = 0;
    float ContributionAmount = 0;  // below 0: unknown
    bool IsBestWave = false, IsPassBoost = false;
    std::vector<FixedReward> FixedRewards;
    bool IsTutorialA = false, IsTutorialB = false;
    bool HadNewOpponet = false;  // whatever the other player's record says
    Action<> OnClick;            // leaves the battle
    Action<> OnClick2;           // the same for another one: the popup stays

    bool IsTutorial() const { return IsTutorialA || IsTutorialB; }
    std::string_view LayoutName() const;
    static GameResultParam Example();
};

class GameResultPopup final : public Popup<GameResultParam> {
  public:
    static GameResultPopup& For(const Param& result);  // with the layout for it
    bool CanBack() const override { return false; }

  private:
    OPTIONAL_WIDGET(ProfileView, player1_ProfileView);
    OPTIONAL_WIDGET(ProfileView, player2_ProfileView);
    WIDGET(Label, waveText);
    OPTIONAL_WIDGET(Node, bestScoreRoot);
    WIDGET(Node, contributionRoot);  // between two players
    WIDGET(GaugeView, contributionGauge);
    WIDGET(Label, player1_ContributionPercentageText);
    WIDGET(Label, player2_ContributionPercentageText);
    WIDGETS(Skeleton, skeletonGraphics, 1);
    WIDGET(Node, rewardsRoot);
    WIDGETS(ItemView, itemViews, 5);
    OPTIONAL_WIDGET(Node, rewardsLight);  // there is a way to more of them
    WIDGET(Animator, newerTipAnim);       // a newcomer doubles them
    WIDGET(Animator, DoubleRewardRoot);   // the offer to multiply them
    WIDGET(ButtonView, doubleRewardButton);
    OPTIONAL_WIDGET(Label, doubleRewardText);
    WIDGET(GameResultRouletteView, gameResultRouletteView);
    WIDGET(Node, lowerBar);
    WIDGET(ButtonView, continueButton);
    WIDGET(ButtonView, closeButton);
    WIDGET(ButtonView, againButton);
    WIDGET(ButtonView, recordButton);
    WIDGET(ButtonView, reportButton);
    OPTIONAL_WIDGET(Node, chatRoot);

    void OnLoad() override;
    void OnBeforeShow() override;
    void OnRefresh(const Param& param) override;
    void OnOpen(const Param& param) override;
    void OnHide() override;
    void Release() override;
    void RefreshRewards();
    void RefreshButtons();
    void ShowContribution(float amount);
    void ShowTutorialBox();
    bool HasNewOpponent() const;
    GameResultReward& Effects(size_t card) const { return *itemViews[card].node.Get<GameResultReward>(); }

    // The animation that shows it calls these.
    OPERATION(OnPlayResultSound);
    OPERATION(PlaySkeleton);
    OPERATION(OnNewerBgShow1);
    OPERATION(OnNewerTipShow);
    void OnPlayResultSound();
    void PlaySkeleton();
    void OnNewerBgShow1();
    void OnNewerTipShow();

    OPERATION(OnClickChat);
    void OnClickButton();
    void OnClickButtonAgain() { showing.Start(PlayAgain()); }
    void OnClickRecord() { recordPopup.Show(); }
    void OnClickReport() { showing.Start(Report()); }
    void OnClickChat();
    void OnClickReward(size_t card);
    void OnClickDoubleReward() { showing.Start(ClaimBonus()); }
    Task<> PlayAgain();
    Task<> Report();
    Task<> ClaimBonus();
    Task<> PlayRewardIncrease(std::vector<FixedReward> rewards, float ratio);
    void MuteUntilHidden();

    ScreenOf<GameResultRecordParam> recordPopup{OnCanvas::Persistent};
    ScreenOf<MatchingParam> matchingPopup{OnCanvas::Persistent};
    ScreenOf<ReportParam> reportPopup{OnCanvas::Persistent};
    ScreenOf<TutorialBoxParam> tutorialBox{"tutorialBox"};

    int tutorial = 0;     // of the tutorial in stages, from 1
    bool halved = false;  // what a newcomer doubles hasn't jumped yet
    bool claims = false;  // a video runs, or has paid
    Subscription muted;   // gives the player his sounds back
    std::optional<RealSeconds> lastClickTime;
};
