// The top of the battle page: the wave and when the next one comes, how many enemies live, the boss that must fall in time, and
// the hunt.
#pragma once

#include "Framework/Ui/GaugeView.h"
#include "Screens/Battle/Banners.h"

struct InGameAlertParam { std::string Text; };  // "00:12", "85 / 100"
class InGameAlertView final : public ShowEffectView<InGameAlertParam> {  // the layouts WaveAlertView and BossAlertView
    OPTIONAL_WIDGET(Label, titleText);
    OPTIONAL_WIDGET(Image, monsterSmallImage);
    void OnRefresh(const Param& param) override { titleText.SetText(param.Text); }

  public:
    void RefreshBossIcon(std::string_view address) { monsterSmallImage.Load(address); }
};

class InGameEmergencyView final : public AnimationView<> {  // the screen's edges glow red
    TRAIT(ActiveWhileVisible());
};

class GameTopDisplayView final : public View<> {
  public:
    void RefreshTimer(float seconds, bool isBossWave);  // every frame
    void ShowBossTimer();
    void HideBossTimer() { showing.Start(CloseBossTimer()); }
    void HideEmergency();

  private:
    TRAIT(RefreshOncePerFrame());
    WIDGET(Label, waveText);
    WIDGET(Label, remainingTimeText);
    WIDGET(Label, waveGroupNameText);
    WIDGET(Image, bossIcon);
    WIDGET(Label, enemyCountText);
    WIDGET(Animator, enemyCountAnim);
    WIDGET(GaugeView, enemyCountGauge);
    WIDGET(Node, bossTimeRoot);
    WIDGET(Label, bossTimeText);
    WIDGET(Animator, bossTimeAnim);

    void OnRefresh(const Param&) override;
    void RefreshWaveCount();
    void Alert(std::string_view view, std::string text);
    void ShowEmergency();
    Task<> CloseBossTimer();

    RealSeconds lastSinceTime;  // no other alert before that
    int shownSeconds = -1, shownBoss = 0;
};

class HuntWidgetView final : public View<> {
  public:
    void RefreshHp(int64_t hp, int64_t most);
    void RefreshStep();
    void RefreshTimer(float seconds);
    void Success();
    void Clear();

  private:
    WIDGET(Animator, anim);
    WIDGET(GaugeView, hpBar);
    WIDGET(Image, hpRenderer);
    WIDGET(Label, remainingTimeText);
    WIDGET(Label, bossStepText);
    VALUE(std::vector<Color>, colors);  // of the hit points, from none to all
    void OnRefresh(const Param&) override { RefreshStep(); }
};
