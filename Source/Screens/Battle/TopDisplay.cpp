/*
 * Turns the state of the match and wave controllers into the texts, gauges and animations at the
 * top of the battle. OnRefresh draws the wave and the enemy count, while RefreshTimer drives the
 * clock and, on boss waves, the boss timer. Both can end in Alert, which holds one pause for the
 * wave alert and the boss alert together, and both use the same emergency glow. The hunt widget is
 * separate and reads its progress from the hunt tables.
 */
#include "Screens/Battle/TopDisplay.h"

#include "Battle/ClientSession.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/MonsterContainer.h"
#include "Battle/Rules/WaveController.h"
#include "Data/Tables/Waves.h"
#include "Engine/Numbers.h"
#include "Framework/Signals.h"
#include "Framework/Ui/Rehearsal.h"
#include "Screens/Battle/GamePage.h"

REGISTER_SCREEN(InGameAlertView);
REGISTER_SCREEN(InGameEmergencyView);
REGISTER_SCREEN(GameTopDisplayView);
REGISTER_SCREEN(HuntWidgetView);

BATTLE_EXAMPLE(GameTopDisplayView, Playing) { return {}; }
BATTLE_EXAMPLE(HuntWidgetView, Playing) {
    auto& widget = Banner<HuntWidgetView>();
    widget.RefreshTimer(1274);
    widget.RefreshHp(6200, 10000);
    return {};
}
SCREEN_EXAMPLE(InGameAlertView, WaveAlertView) {
    Banner<InGameAlertView>("WaveAlertView").RefreshAlert("85 / 100");
    return {};
}
SCREEN_EXAMPLE(InGameAlertView, BossAlertView) {
    auto& alert = Banner<InGameAlertView>("BossAlertView");
    alert.RefreshAlert(ClockText(28));
    alert.RefreshBossIcon(Table::Monster::Get(Table::Wave::GetWave(1, 10)->BossMonsterId)->IconProfilePath());
    return {};
}

constexpr RealSeconds AlertPause{30};  // The minimum time between two alerts.
constexpr float BossAlertSeconds = 30, QuickKillSeconds = 5;

// ---- alerts ---------------------------------------------------------------------------------------------------------

void InGameAlertView::OnOpen(const Param&) {
    // A trigger left over from an earlier dismissal could otherwise start the hide animation on
    // this opening.
    if (animator) animator->ResetTrigger("Hide");
}

Task<> InGameAlertView::PlayAndHide() {
    if (!IsShow()) co_return;
    if (animator) animator->SetTrigger("Hide");
    // The view stays shown for hideDuration so that the animation triggered above can play before
    // Hide.
    co_await showing.During(Delay(GameSeconds(hideDuration)));
    Hide();
}

// A request during the pause or before the match has started is dropped, not queued. The callers
// ask again on later refreshes, so a condition that lasts raises the alert again. An alert at real
// time 100 blocks both kinds up to and including 130. The pause is in real time, so the game speed
// doesn't change it.
void GameTopDisplayView::Alert(InGameAlertView& alert) {
    if (Loop().RealTime() <= lastSinceTime || !InGameController::Instance()->IsStarted) return;
    lastSinceTime = Loop().RealTime() + AlertPause;
    PlayAlone(alert, {}).Detach();
}

void GameTopDisplayView::ShowEmergency() {
    if (!emergencyView->IsShow()) emergencyView->Show();
}

void GameTopDisplayView::HideEmergency() {
    // This method is public and may be called before OnLoad has set the view.
    if (emergencyView) emergencyView->Hide();
}

// ---- waves and enemies ----------------------------------------------------------------------------------------------

void GameTopDisplayView::OnLoad() {
    waveAlertView = Banner<InGameAlertView>("WaveAlertView");
    bossAlertView = Banner<InGameAlertView>("BossAlertView");
    emergencyView = Banner<InGameEmergencyView>();
}

void GameTopDisplayView::OnRefresh(const Param&) {
    if (!InGameController::IsValid() || !WaveController::IsValid()) return;
    const auto* page = node.GetAbove<GamePage>();
    bool tutorial = page && page->Data.TutorialBStep > 0;
    std::string name = tutorial ? "tutorialb_code_1" : fmt::format("wavegroup_name_{}", ClientSession::WaveGroup());
    waveGroupNameText.Say(name);
    if (WaveController::Instance()->GetWaveCnt() != 0) return RefreshWaveCount();

    // Without a wave there is nothing to count. The first 0 is literal text and {0} is the limit,
    // so a limit of 100 gives "0 / 100".
    enemyCountText.Set("0 / {0}", InGameController::Instance()->DeadCount());
    enemyCountGauge.SetAmount(0);
    enemyCountGauge.Show();
    if (auto* animator = enemyCountGauge.node.Get<Animator>()) animator->Play("Show");
}

void GameTopDisplayView::RefreshWaveCount() {
    const auto& match = *InGameController::Instance();
    const auto& waves = *WaveController::Instance();
    int wave = std::max(waves.GetWaveCnt(), 1);
    if (ClientSession::IsTutorialB()) {
        int last = Table::Wave::GetMaxWave(match.WaveGroupTable().Id);
        waveText.Say("tutorialb_top_flag", wave, last);
    } else {
        waveText.Say("wave_number", wave);
    }

    // DeadCount serves as the enemy limit here: it is the right-hand number of the text and the
    // full amount of the gauge.
    int limit = match.DeadCount();
    // After the end the count is pinned to the limit, such as "100 / 100", except on a boss wave.
    // The early return leaves the gauge, the glow and the alerts as they were.
    if (match.IsEnd) {
        if (!waves.IsBossWave()) enemyCountText.Set("{0} / {0}", limit);
        return;
    }
    int alive = Controllers::GetOrNew<MonsterContainer>().GetWaveCount();
    enemyCountText.Set("{0} / {1}", alive, limit);
    // The alert copies the text set just above, so this order matters.
    waveAlertView->RefreshAlert(enemyCountText.Text());
    // 85 of 100 enemies fill the gauge to 0.85. The casts avoid an integer division, and max
    // avoids dividing by a limit of 0.
    enemyCountGauge.SetAmount(static_cast<float>(alive) / static_cast<float>(std::max(limit, 1)));
    if (match.IsCrowded())
        PlayEnemyCountAlert();
    else
        PlayEnemyCountIdle();
    waveTextParent.Show();
    beforeWaves.Show(false);
}

void GameTopDisplayView::PlayEnemyCountAlert() {
    enemyCountAnim.Set("Alert", true);
    // On a boss wave the glow and the alerts belong to the boss timer, so crowding changes only
    // the animation of the count.
    if (WaveController::Instance()->IsBossWave()) return;
    ShowEmergency();
    Alert(*waveAlertView);
}

void GameTopDisplayView::PlayEnemyCountIdle() {
    enemyCountAnim.Set("Alert", false);
    // RefreshBossTimer may have turned the glow on, and a mere change in the enemy count must not
    // turn it off.
    if (!WaveController::Instance()->IsBossWave()) HideEmergency();
}

// ---- time -----------------------------------------------------------------------------------------------------------

void GameTopDisplayView::RefreshTimer(float seconds, bool isBossWave) {
    if (!IsLoaded()) return;
    const auto& waves = *WaveController::Instance();
    // Texts are rebuilt only when the whole second changes: 28.9 and 28.1 both floor to 28, so the
    // second call skips this block. The exchange stores the new second while comparing it with the
    // old one. It comes after the IsLoaded check, so a second that couldn't be drawn isn't
    // recorded as shown.
    if (int now = ToWhole<int>(std::floor(seconds)); std::exchange(shownSeconds, now) != now) {
        std::string text = ClockText(seconds);
        if (waves.HasBoss()) bossTimeText.SetText(text);  // Otherwise the boss timer closes.
        remainingTimeText.SetText(waves.IsInfiniteWave() ? "∞" : text);
        bossAlertView->RefreshAlert(text);
    }
    if (isBossWave)
        RefreshBossTimer(seconds);
    else
        hadRefreshIcon = false;
}

void GameTopDisplayView::RefreshBossTimer(float seconds) {
    const auto& waves = *WaveController::Instance();
    // Once the icon is loaded the table lookup is skipped. If no monster is found, the flag stays
    // false and the next call tries again. RefreshTimer clears the flag outside boss waves, so the
    // next boss gets its own icon.
    if (const auto* boss = hadRefreshIcon ? nullptr : Table::Monster::Get(waves.GetCurrentBossId())) {
        bossIcon.Load(boss->IconProfilePath());
        bossAlertView->RefreshBossIcon(boss->IconProfilePath());
        hadRefreshIcon = true;
    }
    bool guest = waves.Runner().GetMode() == SessionMode::Shared && !waves.Runner().Host();
    // In the last five seconds of such a wave, a guest in a shared session loses the boss timer
    // and gets no alert.
    if (seconds <= QuickKillSeconds && waves.IsQukckKillBoss && guest) return bossTimeRoot.Show(false);
    // At 31 seconds this returns, at 30 it goes on. The lines below then run on each call, and
    // Alert itself limits how often the alert appears.
    if (seconds > BossAlertSeconds || !waves.HasBoss() || !InGameController::Instance()->IsStarted) return;
    Alert(*bossAlertView);
    ShowEmergency();
    bossTimeAnim.Set("Alert", true);
}

void GameTopDisplayView::ShowBossTimer() {
    if (!IsLoaded()) return;
    EventManager::emit(InGameSignal::Event_InGameBossAlert, 1);
    bossTimeRoot.Show();
    if (bossTimeAnim.State() == "Hide") bossTimeAnim.Rebind();  // The previous boss's timer is still closing.
    // A new timer starts calm, even if the previous one ended in alert. RefreshBossTimer sets the
    // flag again near the end.
    bossTimeAnim.Set("Alert", false);
    HideEmergency();
}

// Closes the timer in two steps, because the next boss may arrive during the hide animation. The
// second check then keeps the root visible for the timer that ShowBossTimer has opened meanwhile.
// The check also covers a wave controller that has gone away during the delay.
Task<> GameTopDisplayView::CloseBossTimer() {
    auto hasBoss = [] { return WaveController::IsValid() && WaveController::Instance()->HasBoss(); };
    if (!IsLoaded() || hasBoss()) co_return;
    EventManager::emit(InGameSignal::Event_InGameBossAlert, 0);
    HideEmergency();
    bossTimeAnim.Play("Hide");
    co_await Delay(GameMs(2000));
    if (!hasBoss()) bossTimeRoot.Show(false);
}

// ---- the hunt -------------------------------------------------------------------------------------------------------

static const Table::HuntMonster* Hunted() {  // Null once all hunt monsters are dead.
    return Table::HuntMonster::Get(InGameController::Instance()->DungeonTableDataId);
}

void HuntWidgetView::RefreshStep() {
    if (!InGameController::IsValid()) return;
    int count = static_cast<int>(Table::HuntMonster::All(InGameController::Instance()->WaveGroupTable().Id).size());
    const auto* row = Hunted();
    // Step is shown plus one: with 5 monsters, a Step of 2 gives "3/5". With no monster left the
    // text is "5/5".
    bossStepText.Set("{0}/{1}", row ? row->Step + 1 : count, count);
}

void HuntWidgetView::RefreshTimer(float seconds) {
    anim.Set("Alert", seconds <= InGameController::Instance()->WaveGroupTable().DungeonAlertTime);
    remainingTimeText.SetText(ClockText(seconds));
}

void HuntWidgetView::Success() {
    const auto* row = Hunted();
    // "Success" leads on to another monster. The last one, or none at all, plays "End".
    anim.Restart(row && row->Next ? "Success" : "End");
}

void HuntWidgetView::Clear() {
    // The maximum is 1, not 0, so the empty bar still has a valid range.
    RefreshHp(0, 1);
    anim.Restart("End");
}
