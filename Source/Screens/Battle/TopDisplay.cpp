#include "Screens/Battle/TopDisplay.h"

#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/MonsterContainer.h"
#include "Battle/Rules/WaveController.h"
#include "Battle/Session/ClientSession.h"
#include "Data/Tables/Waves.h"
#include "Engine/Numbers.h"
#include "Framework/Extensions.h"
#include "Framework/Signals.h"
#include "Framework/TimeHelper.h"
#include "Screens/Battle/GamePage.h"

REGISTER_SCREEN(InGameAlertView);
REGISTER_SCREEN(InGameEmergencyView);
REGISTER_SCREEN(GameTopDisplayView);
REGISTER_SCREEN(HuntWidgetView);

constexpr std::string_view Clock = "mm\\:ss";

static InGameEmergencyView& Emergency() { return Banner<InGameEmergencyView>(); }

// ---- waves and enemies -----------------------------------------------------------------------------------------------------

void GameTopDisplayView::OnRefresh(const Param&) {
    const auto* page = dynamic_cast<const GamePage*>(ParentView());
    waveGroupNameText.SetText(page && page->Data.TutorialBStep > 0 ? LocalizationManager::GetText("tutorialb_code_1")
                                                                   : LocalizationManager::GetText(fmt::format("wavegroup_name_{}", ClientSession::WaveGroup())));
    if (ClientSession::IsSetUp()) RefreshWaveCount();
}

void GameTopDisplayView::RefreshWaveCount() {
    const auto& match = *InGameController::Instance();
    const auto& waves = *WaveController::Instance();
    int wave = std::max(waves.GetWaveCnt(), 1), most = match.DeadCount(), alive = Controllers::GetOrNew<MonsterContainer>().GetWaveCount();
    if (ClientSession::IsTutorialB()) waveText.SetText(LocalizationManager::GetText("tutorialb_top_flag", wave, Table::Wave::GetMaxWave(match.WaveGroupTable().Id)));
    else waveText.Set("第{0}波", wave);

    if (match.IsEnd) {
        if (!waves.IsBossWave()) enemyCountText.Set("{0} / {0}", most);
        return;
    }
    enemyCountText.Set("{0} / {1}", alive, most);
    enemyCountGauge.SetAmount(static_cast<float>(alive) / static_cast<float>(most));
    bool many = alive >= ToWhole<int>(Table::GameConfig::Get().AlertAmount * static_cast<float>(most));
    enemyCountAnim.Set("Alert", many);
    if (waves.IsBossWave()) return;
    if (!many) return HideEmergency();
    ShowEmergency();
    if (match.IsStarted) Alert("WaveAlertView", enemyCountText.Text());
}

void GameTopDisplayView::Alert(std::string_view view, std::string text) {
    if (Loop().RealTime() <= lastSinceTime) return;
    lastSinceTime = Loop().RealTime() + RealSeconds(30);
    Banner<InGameAlertView>(view).Play({std::move(text)}).Detach();
}

void GameTopDisplayView::ShowEmergency() { if (!Emergency().IsShow()) Emergency().Show(); }
void GameTopDisplayView::HideEmergency() { if (Emergency().IsShow()) Emergency().Hide(); }

// ---- time ------------------------------------------------------------------------------------------------------------------

void GameTopDisplayView::RefreshTimer(float seconds, bool isBossWave) {
    if (int now = ToWhole<int>(std::floor(seconds)); std::exchange(shownSeconds, now) != now) {
        std::string text = TimeHelper::GetRemainTimeText(seconds, Clock);
        bossTimeText.SetText(text);
        remainingTimeText.SetText(text);
    }
    if (!isBossWave) {
        shownBoss = 0;
        return;
    }
    const auto& waves = *WaveController::Instance();
    if (int boss = waves.GetCurrentBossId(); boss > 0 && std::exchange(shownBoss, boss) != boss) {
        std::string icon = Table::Monster::Get(boss)->IconProfilePath();
        bossIcon.Load(icon);
        Banner<InGameAlertView>("BossAlertView").RefreshBossIcon(icon);
    }
    if (seconds > 30 || !waves.HasBoss() || !InGameController::Instance()->IsStarted) return;
    Alert("BossAlertView", bossTimeText.Text());
    ShowEmergency();
    bossTimeAnim.Set("Alert", true);
}

void GameTopDisplayView::ShowBossTimer() {
    EventManager::emit(InGameSignal::Event_InGameBossAlert, 1);
    bossTimeAnim.Set("Alert", false);
    bossTimeRoot.Show();
    HideEmergency();
}

Task<> GameTopDisplayView::CloseBossTimer() {
    if (WaveController::Instance()->HasBoss()) co_return;
    EventManager::emit(InGameSignal::Event_InGameBossAlert, 0);
    HideEmergency();
    bossTimeAnim.Play("Hide");
    co_await Delay(GameMs(2000));
    if (auto* waves = WaveController::Instance(); !waves || !waves->HasBoss()) bossTimeRoot.Show(false);
}

// ---- the hunt --------------------------------------------------------------------------------------------------------------

static const Table::HuntMonster* Hunted() { return Table::HuntMonster::Get(InGameController::Instance()->DungeonTableDataId); }

void HuntWidgetView::RefreshHp(int64_t hp, int64_t most) {
    float part = hp > 0 && most > 0 ? static_cast<float>(static_cast<double>(hp) / static_cast<double>(most)) : 0;
    hpBar.SetAmount(part);
    if (!colors.empty()) hpRenderer.color = InterpolateColor(colors, part);
}

void HuntWidgetView::RefreshStep() {
    if (!ClientSession::IsSetUp()) return;
    size_t count = Table::HuntMonster::All(InGameController::Instance()->WaveGroupTable().Id).size();
    const auto* row = Hunted();
    bossStepText.Set("{0}/{1}", row ? static_cast<size_t>(row->Step) + 1 : count, count);
}

void HuntWidgetView::RefreshTimer(float seconds) {
    anim.Set("Alert", seconds <= InGameController::Instance()->WaveGroupTable().DungeonAlertTime);
    remainingTimeText.SetText(TimeHelper::GetRemainTimeText(seconds, Clock));
}

void HuntWidgetView::Success() {
    const auto* row = Hunted();
    anim.Restart(row && row->Next ? "Success" : "End");
}

void HuntWidgetView::Clear() {
    RefreshHp(0, 1);
    anim.Restart("End");
}
