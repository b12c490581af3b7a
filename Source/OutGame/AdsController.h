// Plays rewarded videos for every feature that offers one.
//     AdResult watched = co_await AdsController::LoadAndShowRewardVideo(SAdvertPlacement::Stamina);
//     if (!watched.Success) Toast::Show(LocalizationManager::GetText(watched.ErrorText()));
#pragma once

#include <string>

#include "Platform/DeveloperServices.h"

enum class EAdResult { SUCCESS, ADS_NOT_INITIALIZED, ADS_NO_ADS, ADS_NOT_FINISHED, ERROR };

struct AdResult {
    bool Success = false;
    EAdResult ErrorCode{};
    std::string ErrorText() const;  // The text key of the message for the player.
};

namespace SAdvertPlacement {  // Used for analytics only; all placements play the same kind of video.
inline constexpr auto None = "None", Stamina = "Stamina", DailyShopReset = "DailyShopReset", FreeGold = "FreeGold",
                      FreeDiamondByDailyShop = "FreeDiamondByDailyShop", FreeRelicBox = "FreeRelicBox",
                      DailyLuck = "DailyLuck", WavePassBoost = "WavePassBoost", GameResultBonus = "GameResultBonus";
}

namespace AdsController {
// Blocks input until the video ends. It succeeds immediately for a player with VVIP.
Task<AdResult> LoadAndShowRewardVideo(std::string advertPlacement);
inline Task<bool> LoadInterstital() { return InNextFrame(false); }  // This edition has no interstitials.
}  // namespace AdsController
