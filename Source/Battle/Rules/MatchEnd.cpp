// The end of a match. The first peer to see it sets the shared state. Then every peer stops, shows the reason, reports
// its own player's result and returns to the lobby.
#include "Battle/ClientSession.h"
#include "Battle/Field/Effects.h"
#include "Battle/Rules/BattleReports.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/WaveController.h"
#include "Data/RewardRoll.h"
#include "Data/Tables/Monsters.h"
#include "Data/Tables/Waves.h"
#include "Engine/Log.h"
#include "Framework/DataHelper.h"
#include "Framework/GameSceneManager.h"
#include "Framework/Signals.h"
#include "Framework/SoundController.h"
#include "Framework/Ui/Blocker.h"
#include "Framework/Ui/Loading.h"
#include "Framework/Ui/ViewCanvas.h"
#include "Framework/VisiblePoolMgr.h"
#include "OutGame/BattleEntry.h"
#include "OutGame/BattleResults.h"
#include "OutGame/EventLogger.h"
#include "OutGame/GDRoleHelper.h"
#include "OutGame/GameErrorHandler.h"

namespace {

// The scope of the end sequence. It only needs the game server, so it survives the loss of the relay.
struct Ending {
    // Held by a service rather than by the match, so the sequence can go on after the match object
    // is gone.
    Scope scope;
};

// Captured when the match ends, because a peer that is slightly ahead clears the field while the other still reads it.
struct Summary {
    NetGameFinishContext context;
    InGame_Finish report;
    EventLogger::Battle event;
    std::array<PlayerRecord, 2> records;
    int deadCount = 0;
    bool withComputer = false, isTutorial = false;
};

EventLogger::Battle BattleEvent(const NetGameFinishContext& context, int waveGroup, const NetPlayer* player) {
    constexpr int TooFewGambles = 20;  // Below this count the success rates mean nothing.
    EventLogger::Battle event{.wave = context.Wave,
                              .wg = waveGroup,
                              .isWin = context.IsClear,
                              .record = WaveController::Instance()->GetPointRecord()};
    if (player) event.totalGamble = player->TotalGambleCount();
    // A player with exactly 20 gambles is still reported without rates; from 21 on all three are
    // filled in.
    if (event.totalGamble <= TooFewGambles) return event;
    event.r_rare = player->GetTotalGambleRate(EUnitGradeType::Rare);
    event.r_epic = player->GetTotalGambleRate(EUnitGradeType::Epic);
    event.r_legend = player->GetTotalGambleRate(EUnitGradeType::Legend);
    return event;
}

// Reads everything from the live match and players in one go, without suspending. Finish calls it
// before its first wait and afterwards relies on this copy, because the match and its players may
// disappear while the banners are shown.
Summary SumUp(const InGameController& match, const NetGameFinishContext& context) {
    NetPlayer *local = PlayerContainer::LocalPlayer(), *other = PlayerContainer::OtherPlayer();
    GDInGameResultContext record{.remainingMonsterCount = WaveController::Instance()->GetRemainingWaveCount()};
    // The order matters: GameResult expects the local player first. A player who is missing is
    // left out, so the list can be shorter than two.
    for (NetPlayer* player : {local, other}) {
        if (player) record.playerContexts.push_back(player->ToPlayerContext());
    }
    if (local) record.contributionAmount = local->ContributionAmount(other);
    return {
        .context = context,
        .report = {.wave = context.Wave,
                   .isClear = context.IsClear,
                   .isMasterClient = match.Runner().Host(),
                   .context = std::move(record),
                   .roomName = BattleSession::Current()->roomName},
        .event = BattleEvent(context, match.WaveGroupTable().Id, local),
        .records = PlayerRecord::OfBoth(),
        .deadCount = match.DeadCount(),
        .withComputer = other && other->IsAIPlayer(),
        .isTutorial = ClientSession::IsTutorial(),
    };
}

// Shared by both ways of stopping a match. It leaves the time scale at 0 and does not restore it.
Task<> SlowDown(BattleScreens& screens) {  // Slows the game to a stop over one second.
    if (CanvasRoot::IsValid()) CanvasRoot::Popups().CloseAll();
    double speed = Loop().TimeScale();
    // Measured in real time, because game time slows down along with the scale and the loop would
    // never reach its end.
    RealSeconds start = Loop().RealTime();
    for (double part = 0; part < 1; co_await NextFrame()) {
        // From a speed of 2, a quarter of a second in gives 1.5. The cap makes the last pass land
        // on exactly 0; a late frame at 1.02 seconds would otherwise set a negative scale.
        part = std::min((Loop().RealTime() - start).value, 1.0);
        Loop().SetTimeScale(speed * (1 - part));
    }
    if (screens.Watched()) SoundController::StopBGM();
    screens.HideEmergency();
}

// The context is taken by value because the coroutine suspends while a view is up. A match that
// ended without a reason shows no banner at all, and both Boss and Challenge fall through to the
// last view, which needs the monster's row.
Task<> ShowReason(BattleScreens& screens, NetGameFinishContext context, int deadCount) {
    using enum EGameOverReason;
    if (context.Reason == None) co_return;
    PlayFieldSound(context.Reason == Dungeon ? "ingame_ui_dungeon_result_fail" : "ingame_result_end");
    if (context.Reason == Wave)
        co_await screens.GameOver("WaveGameOverView", nullptr, deadCount);
    else if (context.Reason == Dungeon)
        co_await screens.GameOver("DungeonGameOverView", nullptr, 0);
    else
        co_await screens.GameOver("BossGameOverView", Table::Monster::Get(context.BossTableDataId), 0);
}

void ClearField(InGameController& match) {
    match.Runner().Pause(true);
    Controllers::GetOrNew<ActorContainer>().AllDestroy();
}

// Keeps the rewards for the lobby, which shows them again.
const std::vector<FixedReward>& KeepRewards(const InGame_FinishR& reply, bool isTutorial) {
    // The list lives in the service and is emptied first, so nothing from an earlier match is
    // shown again. The returned reference points into it; the caller copies it into the result.
    auto& kept = Service<DataHelper>();
    kept.FixedRewards.clear();
    for (const GDRewardData& reward : reply.rewardList) kept.FixedRewards.push_back(reward.Fixed());
    if (isTutorial) std::ranges::copy(kept.TutorialRewards, std::back_inserter(kept.FixedRewards));
    kept.FixedRewards = Rewards::GroupBy(kept.FixedRewards);  // The popup has room for one card of each item.
    return kept.FixedRewards;
}

// The order is fixed: sum up, send the report, slow down, show the reason, clear the field, and
// only then wait for the server's answer. The match is held as a Ref because it can vanish during
// any of the waits, so after the first one it is used only behind a null check.
Task<> Finish(Ref<InGameController> match, NetGameFinishContext context) {
    BattleScreens& screens = Screens();
    try {
        // Thrown inside the try so that a session that is already dead takes the same exit as any
        // later failure.
        if (!match->Runner().Running()) throw std::runtime_error("the session has ended");
        Summary summary = SumUp(*match, context);
        auto answer = BattleReports::Finish(summary.report);  // At once: the player may close the game at the banner.
        co_await Blocker::Block(SlowDown(screens));           // A hurried player would open the next popup.
        EventManager::emit(InGameSignal::Event_GameFinish);
        co_await Blocker::Block(ShowReason(screens, context, summary.deadCount));  // It would hide a question.
        if (match) ClearField(*match);

        if (summary.withComputer) GDRoleHelper::LogFirstGame(false);
        EventLogger::BattleEnd(summary.event);
        // The request has been running since before the banners, so its answer is often here
        // already and the waiting sign would only flicker.
        if (!answer.Finished()) screens.AwaitResult(true);
        auto reply = co_await answer;
        screens.AwaitResult(false);
        // Without a good reply there are no rewards to show, so the sequence stops here, before
        // the result screen and the return to the lobby.
        if (!reply.Ok()) co_return GameErrorHandler::ShowInGameNetworkError();

        GameResult result{
            .IsClear = context.IsClear,
            .Wave = context.Wave,
            .IsBestWave = reply.data.isBestWave,
            .waveGroup = summary.event.wg,
            .Reason = context.Reason,
            .roomName = summary.report.roomName,
            .Players = summary.report.context.playerContexts,
            .Records = summary.records,
            .withComputer = summary.withComputer,
            .ContributionAmount = summary.report.context.contributionAmount,
            .FixedRewards = KeepRewards(reply.data, summary.isTutorial),
            .IsPassBoost = reply.data.isBoost,
            .doubleIndex = reply.data.bonusRatioIndex,
        };
        BattleResults::Seen();
        co_await screens.ShowResult(result);
        InGameController::GoToLobby().Detach();
    } catch (const std::exception& error) {
        Log::Error("ending the match failed: {}", error.what());
        GameErrorHandler::ShowInGameNetworkErrorAndIntro();
    }
}

}  // namespace

// May be called more than once on a peer. Each call writes the shared context, but StopPlaying
// returns true only the first time, so a single end sequence is started. The context is written
// before IsEnd is raised, so code on this peer that sees the end also finds its details.
void InGameController::GameFinish(NetGameFinishContext context) {
    // Only the host closes the session, so that nobody joins a match that is over.
    if (Runner().Host() && Runner().Session().open) Runner().SetOpen(false);
    GameFinishContext = context;
    if (StopPlaying()) Service<Ending>().scope.Start(Finish(*this, context));
}

// Stops and clears the field like GameFinish, but sets no finish context, sends no report and does
// not go to the lobby; that is left to the caller.
Task<> InGameController::GameFinishPrepare() {
    if (!StopPlaying()) co_return;
    try {
        if (!Runner().Running()) throw std::runtime_error("the session has ended");
        co_await SlowDown(Screens());
        ClearField(*this);
    } catch (const std::exception& error) {
        Log::Error("ending the match failed: {}", error.what());
        GameErrorHandler::ShowInGameNetworkErrorAndIntro();
    }
}

void InGameController::AbandonFinish() { Service<Ending>().scope.End(); }

// Returns false if this peer had already stopped.
bool InGameController::StopPlaying() {
    // The shared flags are set on every call, while the local cleanup below runs once. The
    // exchange returns the old value of isGameFinish: false on the first call, which goes on, and
    // true on later ones, which leave here.
    IsRunning = false;
    IsEnd = true;
    if (std::exchange(isGameFinish, true)) return false;
    IsStarted = false;
    // A match can end while a player has it paused, and neither the pause nor its waiting notice
    // may outlast it.
    paused.End();
    if (pausedBy) Screens().Wait(-1);
    VisiblePoolMgr::ClearAllObject();
    return true;
}

// Static, because it must work without a match, and even without a session.
Task<> InGameController::GoToLobby() {
    auto& entry = Service<BattleEntry>();
    // Decided before the shutdown below, while the current session can still be asked for. In
    // these cases the lobby is loaded first, with the battlefield still on screen.
    bool firstVisit = !BattleSession::Current() || ClientSession::IsTutorial() || entry.skipTutorialOnInvite;
    if (firstVisit) co_await entry.preloadLobby();
    // The battlefield disappears with the session.
    if (Screens().Watched() && !Loading::IsShow()) Loading::Show<LoadingPage>();
    // Awaited, so the session is down before the scene changes.
    if (BattleSession* session = BattleSession::Current()) co_await session->Shutdown();
    if (!GameSceneManager::IsCurrentScene(GameSceneType::GameScene)) co_return;  // Other code has changed the scene.
    GameSceneManager::ChangeScene(GameSceneType::LobbyScene);
}

void InGameController::SetLiveQuest(int configId) { BattleReports::SetLiveQuest(configId); }
