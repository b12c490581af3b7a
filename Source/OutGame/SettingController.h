// The player's options on this device: sound, vibration and battle detail. Each is saved as soon as it is set.
//     if (!SettingController::Kept().IsIgnoreVibe.Get()) Service<Device>().Vibrate(Vibration::Pop);
#pragma once

#include "Framework/LocalizationManager.h"
#include "Framework/PlayerVariable.h"

struct PlayerSettings {
    PlayerVariable<float> EffectVolume{"EffectVolume", 1}, BGMVolume{"BGMVolume", 1};
    PlayerVariable<bool> IsMuteSound{"IsMuteSound"}, IsMuteBGM{"IsMuteBGM"};
    PlayerVariable<bool> IsIgnoreVibe{"IsIgnoreVibe"};
    PlayerVariable<bool> IsIgnoreDamageFont{"IsIgnoreDamageFont"}, IsIgnoreEffect{"IsIgnoreEffect"};  // In battles.
    // Hides the formation hints on the board. Read it through SettingController::IsCloseFormation().
    PlayerVariable<bool> IsCloseFormation{"isCloseFormation"};
    PlayerVariable<std::string> AppVersion{"AppVersion"}, TableVersion{"TableVersion"};
};

class SettingController {
  public:
    static PlayerSettings& Kept() { return Service<PlayerSettings>(); }
    static bool IsCloseFormation();  // Always true in a tutorial.
    static std::string_view GetLanguageCode(ESupportedLanguage language = ESupportedLanguage::ZH_CN);  // "zh-cn"
    static std::string VersionStr() { return {}; }  // This edition shows its version in the screen's corner instead.
    static void SupportMail();                      // Opens the mail app with a support form.

    // These save the option and apply it to what is playing. SoundController::Silence() mutes without saving.
    static void TempMuteBGM(bool isMute);
    static void TempMuteSound(bool isMute);

    // Live-streaming status, which comes from the publisher.
    static void UpdateGameLiveInfo();  // Throttled to one request every 3 seconds.
    static void OnGameLiveStatusChanged();
};
