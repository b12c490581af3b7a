// The top of the battle page: the wave and its timer, the enemy count, the boss timer and the hunt widget.
#pragma once

#include "Framework/Ui/GaugeView.h"
#include "Screens/Battle/Banners.h"
#include "Screens/Battle/MonsterHpGaugeView.h"

struct InGameAlertParam {};
class InGameAlertView final : public ShowEffectView<InGameAlertParam> {  // Layouts: WaveAlertView, BossAlertView.
  public:
    void RefreshAlert(std::string text) { titleText.SetText(std::move(text)); }  // "00:12", "85 / 100"
    void RefreshBossIcon(std::string_view address) { monsterSmallImage.Load(address); }
    Task<> PlayAndHide();  // Dismisses the alert early.

  private:
    OPTIONAL_WIDGET(Label, titleText);
    OPTIONAL_WIDGET(Image, monsterSmallImage);
    VALUE(float, hideDuration, 3);  // In game seconds.
    OPERATION(PlayAndHide);
    void OnOpen(const Param&) override;
};

class InGameEmergencyView final : public AnimationView<> {  // A red glow along the screen edges.
    TRAIT(ActiveWhileVisible());
};

class GameTopDisplayView final : public View<> {
  public:
    void RefreshTimer(float seconds, bool isBossWave);  // Called every frame.
    void ShowBossTimer();
    void HideBossTimer() { life.Start(CloseBossTimer()); }
    void HideEmergency();

  private:
    TRAIT(RefreshOncePerFrame());
    WIDGET(Label, waveText);
    WIDGET(Node, waveTextParent);
    OPTIONAL_WIDGET(Node, beforeWaves);  // Replaces the wave text until the first wave.
    WIDGET(Label, remainingTimeText);
    WIDGET(Label, waveGroupNameText);
    WIDGET(Image, bossIcon);
    WIDGET(Label, enemyCountText);
    WIDGET(Animator, enemyCountAnim);
    WIDGET(GaugeView, enemyCountGauge);
    WIDGET(Node, bossTimeRoot);
    WIDGET(Label, bossTimeText);
    WIDGET(Animator, bossTimeAnim);

    void OnLoad() override;
    void OnRefresh(const Param&) override;
    void RefreshWaveCount();
    void PlayEnemyCountAlert();
    void PlayEnemyCountIdle();
    void RefreshBossTimer(float seconds);
    void Alert(InGameAlertView& alert);
    void ShowEmergency();
    Task<> CloseBossTimer();

    Ref<InGameAlertView> waveAlertView, bossAlertView;
    Ref<InGameEmergencyView> emergencyView;
    RealSeconds lastSinceTime;  // No alert is shown before this time.
    int shownSeconds = -1;
    bool hadRefreshIcon = false;  // The icon of this wave's boss is loaded.
};

class HuntWidgetView final : public View<> {
  public:
    void RefreshHp(int64_t hp, int64_t most) { hpBar.SetHp(hp, most); }
    void RefreshStep();
    void RefreshTimer(float seconds);
    void Success();
    void Clear();

  private:
    TRAIT(ActiveWhileVisible());
    WIDGET(Animator, anim);
    WIDGET(MonsterHpGaugeView, hpBar);
    WIDGET(Label, remainingTimeText);
    WIDGET(Label, bossStepText);
    void OnRefresh(const Param&) override { RefreshStep(); }
};
