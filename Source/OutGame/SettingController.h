// The player's choices on this device: sounds, vibration, how much a battle shows. Each is kept as soon as it is set.
//     if (!SettingController::Kept().IsIgnoreVibe.Get()) Service<Device>().Vibrate(Vibration::Pop);
#pragma once

#include "Framework/LocalizationManager.h"
#include "Framework/PlayerVariable.h"

struct PlayerSettings {
    PlayerVariable<float> EffectVolume{"EffectVolume", 1}, BGMVolume{"BGMVolume", 1};
    PlayerVariable<bool> IsMuteSound{"IsMuteSound"}, IsMuteBGM{"IsMuteBGM"};
    PlayerVariable<bool> IsIgnoreVibe{"IsIgnoreVibe"};
    PlayerVariable<bool> IsIgnoreDamageFont{"IsIgnoreDamageFont"}, IsIgnoreEffect{"IsIgnoreEffect"};  // in battles
    // no highlight on the board; read it with the function below
    PlayerVariable<bool> IsCloseFormation{"isCloseFormation"};
    PlayerVariable<std::string> AppVersion{"AppVersion"}, TableVersion{"TableVersion"};
};

class SettingController {
  public:
    static PlayerSettings& Kept() { return Service<PlayerSettings>(); }
    static bool IsCloseFormation();  // always in a battle that teaches
    static std::string_view GetLanguageCode(ESupportedLanguage language = ESupportedLanguage::ZH_CN);  // "zh-cn"
    static void SupportMail();  // opens a letter with a form to fill in

    // Set the choice and what sounds now; who mutes for a while remembers what to go back to.
    static void TempMuteBGM(bool isMute);
    static void TempMuteSound(bool isMute);

    // Whether the player streams his game; the publisher knows.
    static void UpdateGameLiveInfo();  // asked every 3 seconds at most
    static void OnGameLiveStatusChanged();
};
