// The page on which scrolls become units. Each day some runners race past a grandmother and her trap; those that reach
// the finish join the player, and if enough do, another day follows for free. RecruitShow.h has the rules.
#pragma once

#include "Engine/Motion/Skeleton.h"
#include "Framework/Ui/ButtonView.h"
#include "Framework/Ui/LoopScrollView.h"
#include "Framework/Ui/Widgets.h"
#include "Screens/Common/ItemView.h"
#include "Screens/Shop/RecruitShow.h"

class RecruitUnit;

class RecruitItemResourceLoopContainer final : public LoopScrollView<ItemResourceView> {};

class RecruitGivePage final : public Page<RecruitShow> {
  public:
    WIDGET(ButtonView, recruitButton);
    WIDGET(ButtonView, freeButton);
    WIDGET(Node, hideButton);

  private:
    using Phase = RecruitShow::Phase;

    void OnBeforeShow() override;
    void OnRefresh(const Param& show) override;
    void RefreshRecruitButton();
    void OnOpen(const Param&) override { EnterPhase(); }
    void OnBeforeHide() override;
    void OnAfterHide() override;
    bool CanBack() const override;
    void Back() override { ClosePageWithCurtain().Detach(); }
    Task<> PresentRewards();

    void EnterPhase();  // Plays what happens once when a phase begins.
    void Say(std::string_view key, int value = 0);
    Animator& DayAnimator(int day) const;
    Task<> OfferFreeDay();
    Task<> BeginAgain();

    Task<> OnBuyRecruit(int count);
    void StartDays(int day);
    Task<> RunDays(std::vector<RecruitReward> rewards);
    void PlayMusic();
    std::vector<Ref<RecruitUnit>> SpawnUnits(const std::vector<RecruitReward>& rewards);
    void SpringTrap();
    void AddReward(const RecruitReward& reward);
    std::string TrapAnimation(std::string_view step) const;

    OPERATION(OnClickSkip);
    OPERATION(ClosePageWithCurtain);
    OPERATION(OnClickProbility);
    OPERATION(OnResult);
    void OnClickFree() { StartDays(Data.CurrentDays); }
    void OnClickSkip();
    Task<> ClosePageWithCurtain();
    Task<> OnClickProbility();
    Task<> OnResult();  // Sums up the recruit in popups, and returns to the beginning.

    TRAIT(ActiveWhileVisible());
    WIDGET(Skeleton, grandma);
    WIDGETS(Animator, recruitAnims, 5);
    WIDGET(Animator, doorAnim);
    WIDGET(Animator, dialogAnim);
    WIDGET(Label, dialogText);
    WIDGET(Animator, freeTitleAnim);
    WIDGET(Animator, freeCountAnim);
    WIDGET(Label, freeCountText);
    WIDGET(Node, freeSuccessText);
    WIDGET(Label, freeDescriptionText);
    WIDGET(Burst, arriveEffect);
    WIDGET(Node, descriptionRoot);
    WIDGET(Label, descriptionText);
    WIDGET(Label, itemCountText);
    WIDGET(RecruitItemResourceLoopContainer, itemContainer);
    WIDGET(ButtonView, recruitManyButton);
    WIDGET(Node, recruitReddot);
    WIDGET(Node, recruitManyReddot);
    WIDGET(Node, probabilityButton);
    WIDGET(Node, skipButton);

    // These share the runners' space. The runners' lanes are spread over the height of the spawn area.
    WIDGET(Node, unitRoot);
    WIDGET(Node, spawnArea);
    WIDGET(Node, destination);
    WIDGETS(Node, traps, 3);

    VALUE(RecruitTiming, timing);
    VALUE(std::vector<float>, fakeTrapRatio, {3, 5, 5});
    VALUE(float, freeDelay, 0.5f);  // Seconds until the free button appears.
    VALUE(float, endDelay, 2);      // Seconds from the end back to the beginning.

    std::vector<FixedReward> giveRewards;  // All that was won in this showing; it is presented when the page closes.
    std::vector<int> mythsBefore;          // The myth units owned before the first of those.
    int currentFakeIndex = 1;              // The trap of the day, from 1.
    bool isFreeOffered = false;
    Scope phase;  // Ends with the phase. For a day it returns the runners and restores the music.
};
