// The title: the game's name, how far the start-up is, and after a minute a way to clear what may be broken. When
// everything is loaded, the gate closes over it, and opens in the lobby or in the first battle.
#pragma once

#include "Framework/Ui/GaugeView.h"
#include "Framework/Ui/View.h"
#include "Platform/Account.h"

struct IntroParam {
    Action<PlatformType> OnClick;
};  // for a layout with login buttons; ours needs none

class IntroPage final : public Page<IntroParam> {
  public:
    bool IsBackable() const override { return false; }
    void SetGaugeAmount(float newAmount, float duration);
    void AnimStart() { showing.Start(HandOver()); }  // once the gauge is full

  private:
    WIDGET(GaugeView, gaugeView);
    WIDGETS(Node, steps, 4);
    WIDGET(Node, cacheBtn);
    OPERATION(OnClearCache);
    OPERATION(OnClickGuest);
    OPERATION(OnClickGoogle);
    OPERATION(OnClickApple);
    VALUE(float, countdownTime, 60);  // seconds until that button appears

    void OnShow() override;
    void OnUpdate() override;
    void OnClearCache();
    void OnClickGuest() { Data.OnClick(PlatformType::Guest); }
    void OnClickGoogle() { Data.OnClick(PlatformType::Google); }
    void OnClickApple() { Data.OnClick(PlatformType::Apple); }
    Task<> HandOver();
};

namespace CacheHelper {
void ClearGameCache();  // pictures from the web, which come again when they are needed
}
