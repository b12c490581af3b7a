// The button that boosts the wave pass for a video.
#pragma once

#include "Framework/Ui/View.h"

struct WavePassBoosterParam {
    Action<bool> OnActive;  // Receives whether the boost is running, at every draw.
    bool IsCurrentItem = true;
};

// Hides itself when no boost runs and none can be started.
class WavePassBoosterButtonView final : public View<WavePassBoosterParam> {
  public:
    static constexpr auto BoostVideos = "wave_pass_ads";  // The statistic that counts today's boosts.

  private:
    TRAIT(ActiveWhileVisible());
    OPTIONAL_WIDGET(Label, boostTimeText);
    OPTIONAL_WIDGET(Label, remainAdsCountText);
    WIDGET(Node, offObj);
    WIDGET(Node, onObj);
    OPERATION(OnClickAd);

    void OnRefresh(const Param& param) override;
    Task<> OnClickAd();
};
