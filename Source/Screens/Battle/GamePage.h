// The battle page: all UI around the two boards, and the screens that open over it. The match rules reach it through
// ClientScreens; tutorials access it directly.
#pragma once

#include <deque>

#include "Screens/Battle/BattleChat.h"
#include "Screens/Battle/BoardDrag.h"
#include "Screens/Battle/BottomBar.h"
#include "Screens/Battle/TopDisplay.h"

class DungeonPopup;
class InGameMessageView;
class InGameMythicalUnitSpawnPopup;
class InGameUnitInformationView;
class InteractionView;
class TutorialMissionView;

struct GamePageParam {
    Ref<NetPlayer> Player_1, Player_2;  // The local player and the partner.
    bool ShowProfile = true, ShowHuntWidget = true, ShowChallenge = true;
    int TutorialBStep = 0;  // The tutorial stage, from 1; 0 outside tutorials.
};

class GamePage final : public Page<GamePageParam> {
  public:
    WIDGET(GameTopDisplayView, topDisplayView);
    WIDGET(InGameBottomView, inGameBottomView);
    WIDGET(HuntWidgetView, huntWidgetView);
    WIDGET(ButtonView, challengeButton);
    WIDGET(BoardDrag, background);

    static GamePage* Current();   // Null outside a battle.
    Ref<DungeonPopup> HuntPopup;  // Null in a battle without a hunt.
    TutorialMissionView& TutorialMission();
    InGameMythicalUnitSpawnPopup& MythicalUnitSpawnPopup();
    InteractionView& Interaction() { return *interactionView; }

    GamePage();
    bool IsBackable() const override { return false; }

    void RefreshChallenge();
    Task<> HideChallengeButton();
    bool ChallengeButtonShown() const { return !isHideChallenge; }  // Ignores Param::ShowChallenge.
    void RefreshChallengeMonsterTimer(float seconds);

    void RefreshDungeonTimer(float seconds);
    void RefreshHuntHp(int64_t hp, int64_t most);
    void RefreshHuntStep();

    void ShowMessage(const std::string& markup);
    void ShowChatMessage(const NetPlayer& sender, const std::string& message);
    void ShowStall(std::string_view textKey);

    void ShowUnitInformation(BoardCellObject& cell);  // Also shows the cell's action buttons.
    void tryHideInGameUnitInformationView();          // Also hides the action buttons.
    void tryHideInteractionView();

  private:
    TRAIT(RefreshOncePerFrame());
    WIDGET(ProfileView, playerProfile_1);
    WIDGET(ProfileView, playerProfile_2);
    WIDGET(Animator, challengeButtonAnim);
    Image& challengeRewardImage = challengeButton.BindWidget<Image>("rewardImage", "Image");
    OPTIONAL_WIDGET(Label, challengeMonsterTimerText);
    WIDGET(InGameChatGroupView, playerChat_1);
    WIDGET(InGameChatGroupView, playerChat_2);
    WIDGET(Node, messageRoot);
    WIDGET(Node, stallRoot);  // Shown while the battle waits for a connection.
    WIDGET(Label, stallText);

    void OnLoad() override;
    void OnRefresh(const Param& param) override;
    void Release() override;
    OPERATION(OnClickHunt);
    void OnClickHunt();
    void RemoveMessage(Ref<InGameMessageView> line);
    void OnClickChallengeBoss();

    Ref<InteractionView> interactionView;
    Ref<InGameUnitInformationView> unitInformationView;
    bool isHideChallenge = true;
    bool challengeLeaves = false;
    std::deque<Ref<InGameMessageView>> messages;  // The oldest is first.
};
