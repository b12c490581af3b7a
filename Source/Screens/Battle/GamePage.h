// The page of a battle: everything around the two boards. The rules reach it through ClientScreens, tutorials by themselves.
#pragma once

#include "Screens/Battle/BoardDrag.h"
#include "Screens/Battle/BottomBar.h"
#include "Screens/Battle/TopDisplay.h"

struct GamePageParam {
    bool ShowProfile = true, ShowHuntWidget = true, ShowChallenge = true;
    int TutorialBStep = 0;  // of a battle that teaches, from 1
};

class GamePage final : public Page<GamePageParam> {
  public:
    WIDGET(GameTopDisplayView, topDisplayView);
    WIDGET(InGameBottomView, inGameBottomView);
    WIDGET(HuntWidgetView, huntWidgetView);
    WIDGET(BoardDrag, background);

    bool IsBackable() const override { return false; }
    void ShowMessage(const std::string& markup);
    void RefreshChallenge();
    Task<> HideChallengeButton();
    bool ChallengeButtonShown() const { return challengeButton.IsShow(); }

  private:
    TRAIT(RefreshOncePerFrame());
    WIDGET(ProfileView, playerProfile_1);
    WIDGET(ProfileView, playerProfile_2);
    WIDGET(ButtonView, challengeButton);
    WIDGET(Node, messageRoot);

    void OnRefresh(const Param& param) override;
    void OnClickChallengeBoss();

    bool isHideChallenge = false;
    std::deque<Ref<Node>> messages;  // the oldest first
};
