// The popup that ends every battle: the wave reached, each player's contribution, the rewards and the buttons to leave.
// It lives on the persistent canvas and may still be open in the lobby, so its record refers to no battle object.
#pragma once

#include "Engine/Motion/Skeleton.h"
#include "Framework/Ui/ButtonView.h"
#include "Framework/Ui/GaugeView.h"
#include "Protocol/Battle.h"
#include "Screens/Battle/GameResultRecordPopup.h"
#include "Screens/Battle/GameResultRouletteView.h"
#include "Screens/Battle/TutorialViews.h"
#include "Screens/Common/ItemView.h"
#include "Screens/Common/ProfileView.h"

// Effects on a reward's ItemView: a glow, and a pop when its count changes.
class GameResultReward final : public Component, private Bindings {
  public:
    void SetShow(bool on);
    void SetFxShow(bool on);  // The glow without the multiplier.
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
    std::optional<GDPlayerContext> Player_1, Player_2;  // The local player and the partner.
    bool IsAIPlayer = false;                            // The partner is the computer.
    int gameMode = 0;                                   // The wave group.
    int doubleIndex = 1;                                // An index into GameConfig::BonusRatioValues.
    int Wave = 0;
    float ContributionAmount = 0;  // Negative if unknown.
    bool IsBestWave = false, IsPassBoost = false;
    std::vector<FixedReward> FixedRewards;
    std::array<PlayerRecord, 2> Records;
    std::string Battle;  // Its name on the game server.
    bool IsTutorialA = false, IsTutorialB = false;
    bool HadNewOpponet = false;  // Treats the partner as new, whatever their record says.
    Action<> OnClick;            // Leaves the battle.
    Action<> OnClick2;           // Leaves the battle to play again; the popup stays open.

    bool IsTutorial() const { return IsTutorialA || IsTutorialB; }
    std::string_view LayoutName() const;
    static GameResultParam Example();
};

class GameResultPopup final : public Popup<GameResultParam> {
  public:
    static GameResultPopup& For(const Param& result);  // Returns the popup with the layout for this result.
    bool CanBack() const override { return false; }

  private:
    OPTIONAL_WIDGET(ProfileView, player1_ProfileView);
    OPTIONAL_WIDGET(ProfileView, player2_ProfileView);
    WIDGET(Label, waveText);
    OPTIONAL_WIDGET(Node, bestScoreRoot);
    WIDGET(Node, contributionRoot);  // Shown in two-player battles.
    WIDGET(GaugeView, contributionGauge);
    WIDGET(Label, player1_ContributionPercentageText);
    WIDGET(Label, player2_ContributionPercentageText);
    WIDGETS(Skeleton, skeletonGraphics, 1);
    WIDGET(Node, rewardsRoot);
    WIDGETS(ItemView, itemViews, 5);
    OPTIONAL_WIDGET(Node, rewardsLight);  // Shown when the rewards can be increased.
    WIDGET(Animator, newerTipAnim);       // The tip that a new partner doubles the rewards.
    WIDGET(Animator, DoubleRewardRoot);   // The offer to multiply the rewards for a video.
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
    WIDGET(TutorialBox, tutorialBox);

    void OnLoad() override;
    void OnBeforeShow() override;
    void OnRefresh(const Param& param) override;
    void OnOpen(const Param& param) override;
    void OnHide() override;
    void RefreshRewards();
    void RefreshButtons();
    void ShowContribution(float amount);
    void ShowTutorialBox();
    bool HasNewOpponent() const;
    GameResultReward& Effects(size_t card) const { return itemViews[card].node.GetOrAdd<GameResultReward>(); }

    // Events of the show animation.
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
    void OnClickRecord() { Open(GameResultRecordParam{Data.Records}, *Host()).Detach(); }
    void OnClickReport() { showing.Start(Report()); }
    void OnClickChat();
    void OnClickReward(size_t card);
    void OnClickDoubleReward() { life.Start(ClaimBonus()); }  // Leaving must not lose the bonus.
    Task<> PlayAgain();
    Task<> Report();
    Task<> ClaimBonus();
    Task<> PlayRewardIncrease(std::vector<FixedReward> rewards, float ratio);
    void MuteUntilHidden();

    int tutorial = 0;     // The tutorial stage, from 1.
    bool halved = false;  // Rewards doubled by a new partner still show half their count.
    bool claims = false;  // A video is playing or its bonus was claimed.
    Subscription muted;   // Restores the sound when it ends.
    std::optional<RealSeconds> lastClickTime;
};
