// The battle's menu, with the saved switches and the buttons to the missions and the record; and the popups that are
// shown while the partner has paused the battle, and while its result is on its way to the game server.
#pragma once

#include "Framework/PlayerVariable.h"
#include "Framework/Ui/ButtonView.h"

class InGameMenuView final : public Popup<> {
  public:
    WIDGET(ButtonView, missionButton);

  private:
    // A locked button shows that its feature is switched off.
    WIDGET(ButtonView, muteSoundButton);
    WIDGET(ButtonView, muteBgmButton);
    WIDGET(ButtonView, damageFontButton);
    WIDGET(ButtonView, effectButton);
    WIDGET(ButtonView, formationButton);
    WIDGET(ButtonView, recordButton);
    WIDGET(ButtonView, closeButton);
    // Shown when only the low-performance mode has switched the feature off.
    Node& damageFontForced = damageFontButton.BindWidget<Node>("forced", "Node");
    Node& effectForced = effectButton.BindWidget<Node>("forced", "Node");

    void OnRefresh(const Param&) override;
    bool Flip(PlayerVariable<bool>& setting, std::string_view feature);  // Returns the new value.
    void FlipDetail(PlayerVariable<bool>& setting, std::string_view feature);
    void OnClickMuteSound();
    void OnClickMuteBGM();
    void OnClickIgnoreDamageFont();
    void OnClickIgnoreEffect();
    void OnClickCloseFormation();
    void OnClickMission();
    void OnClickRecord();
    void OnClickClose() { Hide(); }
};

// Counts down while the other player pauses the battle. No screen lets them pause.
struct InGameWaitParam {
    float LeftTime = 0;  // In seconds.
};
class InGameWaitPopup final : public Popup<InGameWaitParam> {
  public:
    bool CanBack() const override { return false; }

  private:
    WIDGET(Label, countDownText);
    void OnRefresh(const Param& param) override { countDownText.Set("{0:0}", param.LeftTime); }
};

class InGameResultWaitPopup final : public Popup<> {
    TRAIT(ActiveWhileVisible());
    bool IsBackable() const override { return false; }  // The back key offers to quit, as during the battle.
};
