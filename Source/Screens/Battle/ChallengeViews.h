// The screens for monsters that the local player calls: the next challenge boss with its reward and time limit, a
// button for one challenge step, the notice of points won, and the list of bonus monsters.
#pragma once

#include "Data/Tables/Monsters.h"
#include "Framework/Ui/ButtonView.h"

struct ChallengeBossDetailParam {
    int TableDatId = 0;  // A row of the match's wave group.
};
class ChallengeBossDetailPopup final : public Popup<ChallengeBossDetailParam> {
    WIDGET(Image, iconImage);
    WIDGET(Label, nameText);
    WIDGET(Label, descriptionText);
    WIDGET(Node, specialPointRoot);
    WIDGET(Label, specialPointText);
    WIDGET(Node, unitRoot);
    WIDGET(Image, unitGradeImage);
    WIDGET(Label, unitText);
    WIDGET(Label, remainTimeText);
    WIDGET(ButtonView, startButton);
    WIDGET(Label, buttonRemainTimeText);
    void OnRefresh(const Param& param) override;
    void RefreshButton(float seconds);  // Until the challenge is ready.
    void OnClick();
};

struct ChallengeBossButtonParam {  // No screen has this button; GamePage has one for the next step.
    int Step = 0;
    Action<> OnClick;
};
class ChallengeBossButtonView final : public View<ChallengeBossButtonParam> {
  public:
    void RefreshTimer(bool isRunning, float seconds);  // Unlocks the button if neither is set.

  private:
    WIDGET(Image, iconImage);
    WIDGET(Node, lockRoot);
    WIDGET(Node, runningRoot);
    WIDGET(Label, remainTimeText);
    void OnRefresh(const Param& param) override;
    OPERATION(OnClick);
    void OnClick() { Data.OnClick(); }
};

struct InGameChallengePointRewardParam {  // No screen opens this notice.
    int Count = 0;
};
class InGameChallengePointRewardPopup final : public Popup<InGameChallengePointRewardParam> {
  public:
    bool CanBack() const override { return false; }

  private:
    WIDGET(Label, countText);
    VALUE(float, hideDuration, 2);  // In real seconds.
    void OnRefresh(const Param& param) override { countText.Say("mission_reward_format", param.Count); }
    void OnOpen(const Param&) override;
};

struct BonusMonsterSlotParam {
    const Table::BonusMonster* TableData = nullptr;
};
class BonusMonsterSlotView final : public View<BonusMonsterSlotParam> {
    TRAIT(ActiveWhileVisible());
    WIDGET(Image, iconImage);
    WIDGET(Label, nameText);
    WIDGET(Label, pointText);
    WIDGET(Label, specialPointText);
    void OnRefresh(const Param& param) override;
};

// Only a list: the rules have no summon for these monsters. No screen opens it.
class BonusMonsterSpawnPopup final : public Popup<> {
    WIDGETS(BonusMonsterSlotView, bonusMonsterSlots, 4);
    void OnRefresh(const Param&) override;
};
