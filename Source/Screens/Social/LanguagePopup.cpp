/*
 * Switches the language, then rebuilds the lobby scene; an index out of range is clamped, so 7
 * becomes 4.
 */
#include "Screens/Social/LanguagePopup.h"

#include "Framework/GameSceneManager.h"
#include "Framework/LocalizationManager.h"

REGISTER_SCREEN(LanguagePopup);

void LanguagePopup::OnClickLanguage(int languageIndex) {
    LocalizationManager::SetLanguage(static_cast<ESupportedLanguage>(std::clamp(languageIndex, 0, 4)));
    GameSceneManager::ClearLoadScene();
    GameSceneManager::ChangeScene(GameSceneType::LobbyScene);
}
