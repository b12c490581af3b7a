/*
 * Empties the image cache and at once confirms it with a toast in the player's language.
 */
#include "Screens/Common/CacheHelper.h"

#include "Framework/LocalizationManager.h"
#include "Framework/RemoteImgHelper.h"
#include "Framework/Ui/Toast.h"

void CacheHelper::ClearGameCache() {
    RemoteImgHelper::ClearCache();
    Toast::Show(LocalizationManager::GetText("button_clear_cache_ok"));
}
