/*
 * Draws the menu's buttons from the saved settings and changes those settings on a tap. Every
 * switch goes through Flip, which stores the new value, shows a toast and redraws, so the buttons
 * keep no state of their own. The two sound switches also hand the new value to SoundController.
 */
#include "Screens/Battle/InGameMenuView.h"

#include "Battle/ClientSession.h"
#include "Battle/Rules/WaveController.h"
#include "Framework/SoundController.h"
#include "Framework/Ui/Rehearsal.h"
#include "Framework/Ui/Toast.h"
#include "OutGame/SettingController.h"
#include "Screens/Battle/GameResultRecordPopup.h"
#include "Screens/Battle/MissionViews.h"

REGISTER_SCREEN(InGameMenuView);
REGISTER_SCREEN(InGameWaitPopup);
REGISTER_SCREEN(InGameResultWaitPopup);

BATTLE_EXAMPLE(InGameMenuView, Playing) {
    SettingController::Kept().IsMuteBGM.Set(true);
    return {};
}

BATTLE_EXAMPLE(InGameWaitPopup, Paused) { return {30}; }
SCREEN_EXAMPLE(ButtonView, InGameMenuSwitch) { return {.IsLock = true}; }

// Without a WaveController the mode counts as off.
static bool IsLowPerform() { return WaveController::Instance() && WaveController::Instance()->IsLowPerform(); }

void InGameMenuView::OnRefresh(const Param&) {
    using Menu = InGameMenuView;
    const PlayerSettings& settings = SettingController::Kept();
    auto offer = [this](ButtonView& button, const PlayerVariable<bool>& setting, void (Menu::*click)()) {
        button.Refresh({.IsLock = setting.Get(), .OnClick = {this, click}});
    };
    offer(muteSoundButton, settings.IsMuteSound, &Menu::OnClickMuteSound);
    offer(muteBgmButton, settings.IsMuteBGM, &Menu::OnClickMuteBGM);
    offer(damageFontButton, settings.IsIgnoreDamageFont, &Menu::OnClickIgnoreDamageFont);
    offer(effectButton, settings.IsIgnoreEffect, &Menu::OnClickIgnoreEffect);
    offer(formationButton, settings.IsCloseFormation, &Menu::OnClickCloseFormation);
    damageFontForced.Show(IsLowPerform() && !settings.IsIgnoreDamageFont.Get());
    effectForced.Show(IsLowPerform() && !settings.IsIgnoreEffect.Get());
    missionButton.RefreshIf(!ClientSession::IsTutorial(), {.OnClick = {this, &Menu::OnClickMission}});
    recordButton.RefreshIf(!ClientSession::IsTutorial(), {.OnClick = {this, &Menu::OnClickRecord}});
    closeButton.Refresh({.OnClick = {this, &Menu::OnClickClose}});
}

// True means that the feature is off, so the value is stored inverted to what the toast says. For
// "sound", a change from false to true shows setting_tips_sound_close.
bool InGameMenuView::Flip(PlayerVariable<bool>& setting, std::string_view feature) {
    bool off = !setting.Get();
    setting.Set(off);
    Toast::Show(LocalizationManager::GetText(fmt::format("setting_tips_{}_{}", feature, off ? "close" : "open")));
    Redraw();
    return off;
}

void InGameMenuView::FlipDetail(PlayerVariable<bool>& setting, std::string_view feature) {
    // The setting is left untouched here, so the player's own choice still holds when the
    // low-performance mode no longer applies.
    if (IsLowPerform()) return Toast::Show(LocalizationManager::GetText("setting_smooth_tips"));
    Flip(setting, feature);
}

void InGameMenuView::OnClickMuteSound() {
    // Flip returns the value it has just stored, which is true for mute, so the setting and the
    // sound change together.
    SoundController::SetMuteEffectSound(Flip(SettingController::Kept().IsMuteSound, "sound"));
}
void InGameMenuView::OnClickMuteBGM() {
    SoundController::SetMuteBGMSound(Flip(SettingController::Kept().IsMuteBGM, "music"));
}
void InGameMenuView::OnClickIgnoreDamageFont() { FlipDetail(SettingController::Kept().IsIgnoreDamageFont, "damage"); }
void InGameMenuView::OnClickIgnoreEffect() { FlipDetail(SettingController::Kept().IsIgnoreEffect, "visual"); }
// Uses Flip directly, so the low-performance mode doesn't block this switch.
void InGameMenuView::OnClickCloseFormation() { Flip(SettingController::Kept().IsCloseFormation, "seat"); }

void InGameMenuView::OnClickMission() { ToggleShown(Popups().Get<InGameMissionPopup>()); }

void InGameMenuView::OnClickRecord() {
    auto& record = Popups().Get<GameResultRecordPopup>();
    // ToggleShown takes only the popup, so the records must be in its Data before the call.
    record.Data = {PlayerRecord::OfBoth(), true};
    ToggleShown(record);
}
