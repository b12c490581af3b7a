// The popups that show and change the difficulty, which is the player's wave group.
#include "Screens/Lobby/ChangeModePopup.h"

#include "Framework/Ui/ButtonView.h"
#include "Framework/Ui/Rehearsal.h"
#include "OutGame/Controller/Controller.h"
#include "OutGame/Controller/Reddot.h"
#include "OutGame/Controller/User.h"
#include "OutGame/OutGameClient.h"

static constexpr int HellIndex = 2;  // A difficulty's index is its wave group minus 1. Hell is only announced.

static int CurrentIndex() { return OutGameClient::Role().currentWaveGroup - 1; }

static std::string DifficultyTitle() {
    // The text keys count from 1 and the index from 0: wave group 2 has index 1 and reads mode_2.
    // The clamp keeps the key within mode_1 to mode_3, so a group of 0, with index -1, still reads
    // mode_1.
    std::string name = LocalizationManager::GetText(Format("mode_{0}", std::clamp(CurrentIndex(), 0, HellIndex) + 1));
    return LocalizationManager::GetText("mode_difficulty", name);
}

// ---- the choice between normal and hard -----------------------------------------------------------------------------

struct CooperationModeParam {};

class CooperationModePopup final : public Popup<CooperationModeParam> {
    WIDGET(Label, titleText);
    WIDGETS(Node, currentTip, 3);
    OPERATION(HandleItemClick);

    void OnRefresh(const Param&) override {
        titleText.SetText(DifficultyTitle());
        currentTip.Only(CurrentIndex());
    }

    // Both refusals leave the popup open for another choice. Only an accepted one hides it, and
    // that happens before the request, so the popup doesn't stay up while the change is awaited.
    Task<> HandleItemClick(int index) {
        if (index == CurrentIndex()) co_return Controller::ShowError(LocalizationManager::GetText("mode_same"));
        if (index == HellIndex) co_return Controller::ShowError(LocalizationManager::GetText("mode_coming_update"));
        Hide();
        // Turns the index back into a wave group: item 1 asks for group 2.
        co_await Controller::User::ChangeWaveGroup(index + 1);
    }
};
REGISTER_SCREEN(CooperationModePopup);

// ---- the choice of the game mode ------------------------------------------------------------------------------------

class ChangeModePopup final : public Popup<ChangeModeParam> {
    WIDGET(Label, difficultText);
    OPERATION(HandleCooperationClick);
    OPERATION(HandleBattleClick);

    void OnRefresh(const Param&) override { difficultText.SetText(DifficultyTitle()); }
    void HandleBattleClick() { Controller::ShowError(LocalizationManager::GetText("mode_coming_update")); }

    void HandleCooperationClick() {
        // Detach lets the handler go on to Hide at once, without waiting for the task of the popup
        // it has just opened.
        Open(CooperationModeParam{}).Detach();
        Hide();
    }
};
REGISTER_SCREEN(ChangeModePopup);

// ---- a selector with tabs, and the notice of a flight; the lobby uses neither ---------------------------------------

struct ModeSelectParam {
    int CurrentModeIndex = 0;

    int ToWaveGroup() const { return CurrentModeIndex + 1; }
    // The move is open only for a tab other than the current difficulty, and only while
    // isActiveDeror is set. With the flag set and wave group 1, tab 0 is locked and tab 1 is open.
    bool IsLock() const { return CurrentModeIndex == CurrentIndex() || !OutGameClient::Role().isActiveDeror; }
};

class ModeSelectPopup final : public Popup<ModeSelectParam> {
    WIDGETS(Node, modeSprites, 3);
    WIDGET(Label, modeDescription);
    WIDGET(ButtonView, moveButton);
    WIDGET(Node, redDot);
    WIDGET(Node, currentModeText);
    WIDGETS(Node, tabOnButton, 3);
    OPERATION(OnClickTab);

    void OnRefresh(const Param& param) override {
        modeSprites.Only(param.CurrentModeIndex);
        tabOnButton.Only(param.CurrentModeIndex);  // It covers the tab's unselected face.
        modeDescription.Say(Format("mode_difficulty_info_{0}", param.CurrentModeIndex));
        // The wave group is bound into the handler at this draw, so a tap moves to the difficulty
        // that was on show. The text below takes the opposite side of the same test.
        moveButton.RefreshIf(!param.IsLock(), {.OnClick = {this, &ModeSelectPopup::OnClickMove, param.ToWaveGroup()}});
        currentModeText.Show(param.IsLock());
        // Asks about the group of the viewed tab, not the one the player is in.
        redDot.Show(Controller::Reddot::CanWaveRoad(param.ToWaveGroup()));
    }

    // Choosing a tab changes only what the popup shows; the player's wave group stays as it is
    // until OnClickMove. A tap on hell leaves the selected tab alone.
    void OnClickTab(int index) {
        if (index == HellIndex) return Controller::ShowError(LocalizationManager::GetText("toast_comming_soon"));
        Edit([index](Param& param) { param.CurrentModeIndex = index; });
    }

    Task<> OnClickMove(int waveGroup) {
        Hide();
        co_await Controller::User::ChangeWaveGroup(waveGroup);
    }
};
REGISTER_SCREEN(ModeSelectPopup);

SCREEN_EXAMPLE(ModeSelectPopup, Current) { return {}; }
SCREEN_EXAMPLE(ModeSelectPopup, Hard) {
    // IsLock holds without this flag, and the example would then show the locked state.
    OutGameClient::Role().isActiveDeror = true;
    return {.CurrentModeIndex = 1};
}

struct AirplaneMoveModeParam {
    int MoveWaveGroup = 1;
};

// Declares no operation and refuses to go back, so closing it is left to the code that opened it.
class AirplaneMoveModePopup final : public Popup<AirplaneMoveModeParam> {
    WIDGET(Label, titleText);

    bool CanBack() const override { return false; }
    void OnRefresh(const Param& param) override {
        titleText.Say(Format("wavegroup_move_title_{0}", param.MoveWaveGroup));
    }
};
REGISTER_SCREEN(AirplaneMoveModePopup);
