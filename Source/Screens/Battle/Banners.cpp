#include "Screens/Battle/Banners.h"

#include "Battle/Field/Effects.h"
#include "Battle/Field/Query.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/WaveController.h"
#include "Battle/Session/ClientSession.h"
#include "Data/Tables/Waves.h"
#include "Engine/Log.h"
#include "Framework/SoundController.h"
#include "Framework/TimeHelper.h"
#include "OutGame/OutGameClient.h"
#include "Screens/Battle/GamePage.h"

REGISTER_SCREEN(InGameStartView);
REGISTER_SCREEN(InGameDungeonStartView);
REGISTER_SCREEN(WaveStartView);
REGISTER_SCREEN(WaveBossStartView);
REGISTER_SCREEN(ClearAnimationView);
REGISTER_SCREEN(InGameSpawnLottoView);
REGISTER_SCREEN(GameOverReasonView);

Task<> BannerBase::Run(bool special) {
    int play = ++plays;
    try {
        co_await (special ? ShowSpecialAnimation() : ShowAnimation());
    } catch (const Cancelled&) {  // somebody has hidden it
    } catch (const std::exception& error) {
        Log::Error("{}: {}", Type().name, error.what());
    }
    if (play == plays) co_await HideAsnyc();
}

ProfileParam InGameProfile(const NetPlayer* player) {
    if (!player) return {.Nickname = "None", .Level = 1, .ProfileFrameId = 0};
    return {.Nickname = player->NickName, .Level = player->Level, .ProfileId = player->ProfileId, .ProfileFrameId = player->FrameId,
            .IsVIP = player->HasVIP, .IsVVIP = player->HasVVIP, .AvatarUrl = player->AvatarUrl};
}

std::string PointIcon(EPointType type) {
    return type == EPointType::Point ? "Icon/Battle/Point" : type == EPointType::SpecialPoint ? "Icon/Battle/SpecialPoint" : "Icon/Battle/SelectPoint";
}

static std::string Clock(float seconds) { return TimeHelper::GetRemainTimeText(seconds, "mm\\:ss"); }

// ---- the start -------------------------------------------------------------------------------------------------------------

void InGameStartView::OnRefresh(const Param& param) {
    const NetPlayer *local = PlayerContainer::LocalPlayer(), *other = PlayerContainer::OtherPlayer();
    player1_ProfileView.Refresh(InGameProfile(local));
    player2_ProfileView.Refresh(InGameProfile(other));
    right.Show(other);
    const auto* match = InGameController::Instance();
    sloganText.SetText(LocalizationManager::GetText("matching_tips_02", match ? match->DeadCount() : Table::GameConfig::Get().DeadCount));
    tutorialBObject.Show(param.TutorialBstep > 0);
    tutorialBtext.SetText(LocalizationManager::GetText("tutorialb_success_popup_title", param.TutorialBstep));
}

Task<> InGameStartView::ShowAnimation() {
    if (animator) animator->Rebind();
    const char* state = Data.HasNewer ? "ShowNew" : ClientSession::WaveGroup() == 2 ? "ShowHard" : "Show";
    return PlayAnimationAsync(state, true, ClientSession::IsTutorialB() ? 1 : 1 / 1.3f);  // it begins to go before the end
}

void InGameDungeonStartView::OnRefresh(const Param& param) { timeText.SetText(Clock(param.RemainingTime)); }

Task<> InGameDungeonStartView::ShowAnimation() {
    targetRoot.SetPosition(Vec2(0, 0));
    targetRoot.SetScale(1);
    co_await AnimationViewBase::ShowAnimation();
    auto* page = CanvasRoot::Pages().Find<GamePage>();
    if (!page) co_return;
    Vec2 from = targetRoot.WorldPosition(), to = page->huntWidgetView.node.WorldCenter();
    co_await Tween::Number(&targetRoot, 0.0f, 1.0f, RealMs(900), [this, from, to](float part) {
        targetRoot.SetWorldPosition(ParabolaHelper::Parabola(from, to, 3, part));
        targetRoot.SetScale(std::lerp(1.0f, 0.5f, part));
    }).Ease(Ease::InOutSine).During(showing);
    EffectManager::Spawn("Fx_UI_TutoBG", to, {.scale = 0.5f});
}

// ---- waves -----------------------------------------------------------------------------------------------------------------

void WaveStartView::OnRefresh(const Param& param) {
    int best = OutGameClient::Role().bestWave;
    newRecord.Show(best > 0 && best < param.Wave);
    waveText.Set("第{0}波", param.Wave);
}

void WaveBossStartView::OnRefresh(const Param& param) {
    waveText.Set("第{0}波", param.Wave);
    int group = ClientSession::IsRunning() ? ClientSession::WaveGroup() : 1;
    const auto* row = Table::Wave::GetWave(group, param.Wave);
    const auto* boss = row ? Table::Monster::Get(row->BossMonsterId) : nullptr;
    if (!boss) return;
    nameText.SetText(LocalizationManager::GetText("ingame_boss_spawn", LocalizationManager::GetText(boss->Name)));
    iconImage.Load(boss->IconPath());
    remainingTimeText.SetText(Clock(row->NextDelay));
}

void ClearAnimationView::OnRefresh(const Param& param) {
    if (const auto* match = InGameController::Instance(); match && match->IsEnd) return Refresh(std::nullopt);
    titleText.SetText(param.TitleText);
    for (Image& icon : rewardIcons) icon.Load(PointIcon(param.PointType));
    rewardCountText.SetText(LocalizationManager::GetText("mission_reward_format", param.GiveCount));
    SoundController::Play("ingame_ui_pop_messege", {.Volume = 0.5f});
}

void InGameSpawnLottoView::OnRefresh(const Param& param) {
    grades.Only(static_cast<int>(param.GradeType) - static_cast<int>(EUnitGradeType::Epic));
    nameText.SetText(param.NickName);
    frameImage.Show(!param.NickName.empty());
    frameImage.color = Color::Rgb(param.IsLocalPlayer ? 0x3780FA : 0xFA3771);
    percentageText.SetText(LocalizationManager::GetText("ingame_lotto_spawn_percentage", FormatNumber(param.Percentage, "0.##")));
}

void InGameSpawnLottoView::OnOpen(const Param& param) {
    const char* name = param.GradeType == EUnitGradeType::Legend ? "legend" : "hero";
    SoundController::Play(fmt::format("ingame_summon_popup_{}", name), {.Volume = 0.5f});
    SoundController::Play(fmt::format("ingame_summon_popup_{}_vox", name), {.Volume = 0.5f});
}

// ---- the end ---------------------------------------------------------------------------------------------------------------

void GameOverReasonView::OnRefresh(const Param& param) {
    if (!param.TableData) return deadCountText.Set("{0} / {0}", param.DeadCount);
    monsterImage.Load(param.TableData->IconPath());
    monsterSmallImage.Load(param.TableData->IconProfilePath());
    deadCountText.SetText("00:00");
}
