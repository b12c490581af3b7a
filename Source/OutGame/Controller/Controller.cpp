/*
 * Tells the player in a toast why an action or a video failed; error codes up to LOADUSER_FAILED
 * go to GameErrorHandler instead.
 */
#include "OutGame/Controller/Controller.h"

#include "Framework/Ui/Toast.h"
#include "OutGame/AdsController.h"
#include "OutGame/GameErrorHandler.h"

void Controller::ShowError(std::string_view error) { Toast::Show(error); }

void Controller::ShowError(EErrorCode errorCode) {
    if (errorCode <= EErrorCode::LOADUSER_FAILED) return GameErrorHandler::ShowServerNetworkErrorAndIntro();
    std::string name(EnumName(errorCode));
    // A code without a name is looked up by its number: an unnamed 4321 would use the text
    // "errorcode_4321".
    if (name.empty()) name = std::to_string(static_cast<int>(errorCode));
    Toast::Show(LocalizationManager::GetText("errorcode_" + name));
}

Task<bool> Controller::WatchVideo(std::string placement) {
    AdResult watched = co_await AdsController::LoadAndShowRewardVideo(std::move(placement));
    if (!watched.Success) Toast::Show(LocalizationManager::GetText(watched.ErrorText()));
    co_return watched.Success;
}
