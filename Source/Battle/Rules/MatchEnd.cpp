// The end of a match: whoever sees it first says so in the shared state, and every peer stops, shows why, reports for its own
// player and leads him back to the lobby.
#include "Battle/Field/Effects.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/WaveController.h"
#include "Battle/Session/BattleReports.h"
#include "Battle/Session/ClientSession.h"
#include "Battle/Session/GameSession.h"
#include "Data/Tables/Monsters.h"
#include "Data/Tables/Waves.h"
#include "Engine/Log.h"
#include "Framework/DataHelper.h"
#include "Framework/GameSceneManager.h"
#include "Framework/Signals.h"
#include "Framework/SoundController.h"
#include "Framework/VisiblePoolMgr.h"
#include "OutGame/EventLogger.h"
#include "OutGame/GameErrorHandler.h"

void InGameController::GameFinish(NetGameFinishContext context) {
    if (Runner().Host()) Runner().SetOpen(false);
    GameFinishContext = context;
    IsRunning = false;
    IsEnd = true;
    if (StopPlaying()) Finish(context).Detach();
}

Task<> InGameController::GameFinishPrepare() {
    IsRunning = false;
    IsEnd = true;
    if (!StopPlaying()) co_return;
    co_await SlowDown();
    Runner().Pause(true);
    Controllers::GetOrNew<ActorContainer>().AllDestroy();
}

bool InGameController::StopPlaying() {
    if (std::exchange(isGameFinish, true)) return false;
    IsStarted = false;
    paused.End();
    VisiblePoolMgr::ClearAllObject();
    return true;
}

Task<> InGameController::SlowDown() {
    double speed = Loop().TimeScale();
    RealSeconds start = Loop().RealTime();
    for (double part = 0; part < 1; co_await NextFrame()) {
        part = std::min((Loop().RealTime() - start).value, 1.0);
        Loop().SetTimeScale(speed * (1 - part));
    }
    if (Screens().Watched()) SoundController::StopBGM();
    EventManager::emit(InGameSignal::Event_GameFinish);
    Screens().HideEmergency();
}

Task<> InGameController::ShowReason(const NetGameFinishContext& context) {
    switch (context.Reason) {
        case EGameOverReason::None: return {};
        case EGameOverReason::Wave: return Screens().GameOver("WaveGameOverView", nullptr, DeadCount());
        case EGameOverReason::Dungeon: return Screens().GameOver("DungeonGameOverView", nullptr, 0);
        default: return Screens().GameOver("BossGameOverView", Table::Monster::Get(context.BossTableDataId), 0);
    }
}

Task<> InGameController::Finish(NetGameFinishContext context) {
    bool isMasterClient = Runner().Host();  // the other one may leave first
    try {
        co_await SlowDown();
        if (context.Reason != EGameOverReason::None) {
            PlayFieldSound(context.Reason == EGameOverReason::Dungeon ? "ingame_ui_dungeon_result_fail" : "ingame_result_end");
            co_await ShowReason(context);
        }
        const WaveController& waves = *WaveController::Instance();
        NetPlayer *local = PlayerContainer::LocalPlayer(), *other = PlayerContainer::OtherPlayer();
        GDInGameResultContext record{.remainingMonsterCount = waves.GetRemainingWaveCount()};
        for (NetPlayer* player : {local, other}) if (player) record.playerContexts.push_back(player->ToPlayerContext());
        if (local) record.contributionAmount = local->ContributionAmount(other);
        bool withComputer = other && other->IsAIPlayer();

        EventLogger::Battle event{.wave = context.Wave, .wg = WaveGroupTable().Id, .isWin = context.IsClear, .record = waves.GetPointRecord()};
        if (local) event.totalGamble = local->TotalGambleCount();
        if (event.totalGamble > 20) {
            event.r_rare = local->GetTotalGambleRate(EUnitGradeType::Rare);
            event.r_epic = local->GetTotalGambleRate(EUnitGradeType::Epic);
            event.r_legend = local->GetTotalGambleRate(EUnitGradeType::Legend);
        }
        EventLogger::BattleEnd(event);
        if (withComputer) BattleReports::FirstGame(false);

        Runner().Pause(true);
        Controllers::GetOrNew<ActorContainer>().AllDestroy();
        auto reply = co_await BattleReports::Finish({.wave = context.Wave, .isClear = context.IsClear, .isMasterClient = isMasterClient, .context = record});
        if (!reply.Ok()) co_return GameErrorHandler::ShowInGameNetworkError();

        auto& kept = Service<DataHelper>();
        kept.FixedRewards.clear();
        for (const GDRewardData& reward : reply.data.rewardList) kept.FixedRewards.push_back(reward.Fixed());
        if (ClientSession::IsTutorial()) std::ranges::copy(kept.TutorialRewards, std::back_inserter(kept.FixedRewards));
        co_await Screens().ShowResult({
            .IsClear = context.IsClear, .Wave = context.Wave, .IsBestWave = reply.data.isBestWave, .waveGroup = WaveGroupTable().Id, .Reason = context.Reason,
            .Players = std::move(record.playerContexts), .withComputer = withComputer, .ContributionAmount = record.contributionAmount,
            .FixedRewards = kept.FixedRewards, .IsPassBoost = reply.data.isBoost, .doubleIndex = reply.data.bonusRatioIndex,
        });
        GoToLobby().Detach();
    } catch (const std::exception& error) {
        Log::Error("the end of a match: {}", error.what());
        GameErrorHandler::ShowInGameNetworkErrorAndIntro();
    }
}

Task<> InGameController::GoToLobby() {
    co_await GameSession::TryShutdown();
    if (GameSceneManager::IsCurrentScene(GameSceneType::GameScene)) GameSceneManager::ChangeScene(GameSceneType::LobbyScene);
}

void InGameController::SetLiveQuest(int configId) { BattleReports::SetLiveQuest(configId); }
