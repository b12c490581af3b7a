/*
 * Plays a rewarded video and reduces the publisher's callbacks, timeouts and exceptions to one
 * AdResult. Input is blocked while Watch preloads the video, shows it and waits for the first
 * callback. An exception on the way is logged and shown to the player, and the caller still gets a
 * result.
 */
#include "OutGame/AdsController.h"

#include "Framework/Ui/Blocker.h"
#include "Framework/Ui/SystemPopup.h"
#include "OutGame/EventLogger.h"
#include "OutGame/GameErrorHandler.h"
#include "OutGame/OutGameClient.h"
#include "Platform/Platform.h"

// ADS_NO_ADS, for example, gives "errorcode_ADS_NO_ADS".
std::string AdResult::ErrorText() const { return fmt::format("errorcode_{}", EnumName(ErrorCode)); }

// It uses the persistent canvas so as to be above the result popup. There it must not replace an error dialog.
static Task<> ShowNoAdsPopup(std::string message) {
    co_await Until([] { return !GameErrorHandler::IsAsking(); });
    co_await SystemPopup::OkWait("popup_system_title", message, true);
}

static Task<AdResult> Watch(std::string placement) {
    constexpr const char* Unit = "qpmr_ad";
    constexpr RealSeconds LongestLoad(30), LongestVideo(300);  // Timeouts for a silent publisher.
    // Returns before AdClick, so no ad event is logged. The omitted ErrorCode is zero, which is
    // SUCCESS.
    if (OutGameClient::Role().HasVVIP()) co_return AdResult{true};
    EventLogger::AdClick(placement);
    // Its code follows the progress, so that the popup can tell a failed preload from a failed
    // show. The caller gets ADS_NO_ADS for both.
    AdResult failed{false, EAdResult::ADS_NOT_INITIALIZED};
    try {
        co_await Limit(Platform::PreloadRewardedVideoAd({Unit}), LongestLoad);
        failed.ErrorCode = EAdResult::ADS_NO_ADS;
        Completion<EAdResult> outcome;
        // Holds its own copy of the outcome, since a callback may still arrive after this
        // coroutine has ended.
        auto end = [outcome](void (*report)(), EAdResult result) {  // The first result wins.
            report();
            outcome.Set(result);
        };
        Platform::ShowRewardedVideoAd({
            .id = Unit,
            .onFail = [end](Vemmel::Error) { end(EventLogger::Ad_Fail, EAdResult::ADS_NO_ADS); },
            .onFinishClose = [end] { end(EventLogger::Ad_Finish_Close, EAdResult::SUCCESS); },
            .onQuitClose = [end] { end(EventLogger::Ad_Not_Finish, EAdResult::ADS_NOT_FINISHED); },
        });
        // The limited task returns no value, so the next line waits again to read the result.
        co_await Limit(Start([=]() -> Task<> { co_await outcome.Wait(); }), LongestVideo);
        EAdResult code = co_await outcome.Wait();
        EventLogger::Ad_Success();  // A video was offered, whatever the outcome.
        co_return AdResult{code == EAdResult::SUCCESS, code};
    } catch (const std::exception& error) {
        Log::Error("no video: {}", error.what());
        // Detached, so that the caller and the input blocker don't wait for the player to close
        // the popup.
        ShowNoAdsPopup(failed.ErrorText()).Detach();
        co_return AdResult{false, EAdResult::ADS_NO_ADS};
    }
}

Task<AdResult> AdsController::LoadAndShowRewardVideo(std::string advertPlacement) {
    return Blocker::Block(Watch(std::move(advertPlacement)), false);
}
