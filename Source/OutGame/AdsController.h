// Rewarded videos: every feature that gives something for watching one asks here.
//     AdResult watched = co_await AdsController::LoadAndShowRewardVideo(SAdvertPlacement::Stamina);
//     if (!watched.Success) Toast::Show(LocalizationManager::GetText(watched.ErrorText()));
#pragma once

#include <string>

#include "Engine/Task.h"

enum class EAdResult { SUCCESS, ADS_NOT_INITIALIZED, ADS_NO_ADS, ADS_NOT_FINISHED, ERROR };

struct AdResult {
    bool Success = false;
    EAdResult ErrorCode{};
    std::string ErrorText() const;  // the key of what to tell the player
};

namespace SAdvertPlacement {  // for the reports; there is one kind of video
inline constexpr auto None = "None", Stamina = "Stamina", DailyShopReset = "DailyShopReset", FreeGold = "FreeGold",
                      FreeDiamondByDailyShop = "FreeDiamondByDailyShop", FreeRelicBox = "FreeRelicBox",
                      DailyLuck = "DailyLuck", WavePassBoost = "WavePassBoost", GameResultBonus = "GameResultBonus";
}

namespace AdsController {
// Blocks the input meanwhile. Whoever has bought VVIP needn't watch.
Task<AdResult> LoadAndShowRewardVideo(std::string advertPlacement);
}  // namespace AdsController
