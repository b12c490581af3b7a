// The title page: the logo, the start-up progress and, after a minute, a button that clears the cache. When loading
// ends, the gate (LoadingPageIntro) closes over it and reopens in the lobby or the first battle.
#pragma once

#include "Framework/Ui/GaugeView.h"
#include "Framework/Ui/View.h"
#include "Platform/Account.h"

struct IntroParam {
    Action<PlatformType> OnClick;  // For a layout with login buttons; ours has none.
};

class IntroPage final : public Page<IntroParam> {
  public:
    bool IsBackable() const override { return false; }
    void SetGaugeAmount(float newAmount, float duration);
    void AnimStart() { showing.Start(HandOver()); }  // Continues once the gauge is full.

  private:
    WIDGET(GaugeView, gaugeView);
    WIDGETS(Node, steps, 4);
    WIDGET(Animator, waitText);  // Appears when the gauge has stood still for two seconds.
    WIDGET(Node, cacheBtn);
    OPERATION(OnClearCache);
    OPERATION(OnClickGuest);
    OPERATION(OnClickGoogle);
    OPERATION(OnClickApple);
    VALUE(float, countdownTime, 60);  // Seconds until the cache button appears.

    void OnShow() override;
    void OnUpdate() override;
    void OnClearCache();
    void OnClickGuest() { Data.OnClick(PlatformType::Guest); }
    void OnClickGoogle() { Data.OnClick(PlatformType::Google); }
    void OnClickApple() { Data.OnClick(PlatformType::Apple); }
    Task<> HandOver();
};
