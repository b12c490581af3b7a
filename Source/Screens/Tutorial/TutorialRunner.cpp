/*
 * Finds the tutorial that is due, plays its script and sees that the completion reaches the
 * server. The TryStart methods choose a table row, StartTutorial plays the script while the Run
 * service owns it, and SaveAndStartNext saves before it follows the chain. Each completion is
 * noted in the preferences until the server confirms it, and SaveMissed repeats it from there. A
 * skip sets curSessionSkip, which turns the due checks off and makes the next save cover all
 * tutorials. CancelTutorial clears the shared state of a run, however it ended.
 */
#include "Screens/Tutorial/TutorialRunner.h"

#include "Battle/ClientSession.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/Notices.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/TutorialController.h"
#include "Data/Tables/Progress.h"
#include "Engine/Preferences.h"
#include "Framework/DataHelper.h"
#include "Framework/GameLog.h"
#include "Framework/GameSceneManager.h"
#include "Framework/Signals.h"
#include "Framework/Ui/Blocker.h"
#include "OutGame/BattleEntry.h"
#include "OutGame/Controller/User.h"
#include "OutGame/EventLogger.h"
#include "OutGame/GDRoleHelper.h"
#include "OutGame/GameErrorHandler.h"
#include "OutGame/LobbyHooks.h"
#include "OutGame/LoginController.h"
#include "OutGame/OutGameClient.h"
#include "Screens/Battle/GamePage.h"
#include "Screens/Battle/GameResultPopup.h"
#include "Screens/Tutorial/TutorialBase.h"
#include "Session/GameSession.h"
#include "Session/SessionLauncher.h"

namespace {

constexpr GameLog Logger{"TutorialController"};

auto& Scripts() {
    // A static inside the function exists as soon as the first Registration needs it, whatever the
    // order in which the .cpp files are initialized. The multimap keeps a second script for the
    // same id, so that InitializeTutorial can report it.
    static std::multimap<ETutorial, Own<TutorialBase> (*)()> scripts;
    return scripts;
}

// An empty script means that no tutorial is running. CancelTutorial resets the script but leaves
// saving alone.
struct Run {
    Own<TutorialBase> script;
    Task<> saving;  // The last completion that was sent.
};

bool IsOff() {
    return Service<Preferences>().GetBool(TutorialRunner::OffSetting) || TutorialController::Instance().curSessionSkip;
}

bool IsUnlocked(const Table::Tutorial& row) { return !row.Prev || TutorialRunner::IsCompletedTutorial(row.Prev->Id); }

bool IsOfPlayersPlan(const Table::Tutorial& row) {
    constexpr int PlanAWaveGroup = 1;
    // Compares two yes-or-no answers: wave group 1 belongs to plan A, and any other group counts
    // as plan B. A row of group 1 therefore fits a player for whom IsTutorialPlanB is false.
    return GDRoleHelper::IsTutorialPlanB() == (row.UsedWaveGroup != PlanAWaveGroup);
}

// A tutorial battle has no menu and no defeat, so without its script the player could never leave it.
void LeaveBattle() {
    // While the error handler is asking the player something, the battle is left as it is.
    if (ClientSession::IsRunning() && !GameErrorHandler::IsAsking()) InGameController::GoToLobby().Detach();
}

// The setting with the completion that the server hasn't confirmed. It is negative if the player skipped all tutorials.
std::string UnsavedTutorial() { return OutGameClient::AccountKey("unsaved_tutorial"); }

Task<> SendCompletion(ETutorial id) {
    // The key is built once, so that the entry deleted after the waits is the one written here.
    const std::string unsaved = UnsavedTutorial();
    const bool skipsAll = TutorialController::Instance().curSessionSkip;
    // Written before the request, so that a failure or a crash leaves it behind. Id 7 is stored as
    // 7, or as -7 when everything is skipped. SaveMissed reads 0 as no entry, so ids must be above
    // 0.
    Service<Preferences>().SetInt(unsaved, skipsAll ? -static_cast<int>(id) : static_cast<int>(id));
    bool saved = TutorialRunner::IsCompletedTutorial(id) || co_await Controller::User::CompleteTutorial(id);
    // For a skip, this answer replaces the first one and alone decides whether the entry is
    // deleted.
    if (skipsAll) saved = co_await Controller::User::SkipTutorial();
    if (saved) Service<Preferences>().Delete(unsaved);
}

Task<> SaveAndStartNext(const Table::Tutorial& row) {
    Ref<GameSceneBase> scene = GameSceneManager::CurrentScene();
    co_await TutorialRunner::SaveTutorial(row.Id);
    // The scene is null if the player left it during the save, and then nothing more starts. After
    // a failed save, a next row that names this one as its Prev is still locked, so
    // TryStartTutorial refuses it.
    if (scene && !TutorialController::Instance().curSessionSkip) TutorialRunner::TryStartTutorial(row.NextTutorialId);
}

Task<> ShowSkippedResult() {
    bool isPlanB = ClientSession::IsTutorialB();
    GameResultParam result{.Wave = isPlanB ? 0 : 1,
                           .FixedRewards = Service<DataHelper>().TutorialRewards,
                           .IsTutorialA = !isPlanB,
                           .IsTutorialB = isPlanB};
    NetPlayer *local = PlayerContainer::LocalPlayer(), *other = PlayerContainer::OtherPlayer();
    // Everything that is needed from the two raw pointers is copied before the first co_await,
    // since the players may not outlive it.
    if (isPlanB && local && other) {
        result.Player_1 = local->ToPlayerContext();
        result.Player_2 = other->ToPlayerContext();
        result.IsAIPlayer = true;
        result.Records = PlayerRecord::OfBoth();
        result.ContributionAmount = local->ContributionAmount(other);
    }

    Ref<GamePage> page = GamePage::Current();
    page->inGameBottomView.HideSpawnBtn();
    co_await InGameController::Instance()->GameFinishPrepare();
    // The page can be destroyed during either wait. Without it there is nothing left to show or to
    // leave.
    if (!page) co_return;
    co_await GameResultPopup::For(result).ShowAndWait(result);
    if (page) co_await InGameController::GoToLobby();
}

}  // namespace

// ---- the registry ---------------------------------------------------------------------------------------------------

TutorialRunner::Registration::Registration(ETutorial id, Own<TutorialBase> (*make)()) { Scripts().emplace(id, make); }

void TutorialRunner::Init() {
    auto& battle = Service<BattleEntry>();
    battle.isTutorialDue = [] { return CanStartTutorial(true); };
    battle.startTutorial = []() -> Task<> { co_return TryStartTutorialInGame(); };
    battle.tutorialFakeRewards = [](ETutorial id) {  // Also if its script has ended before the server's answer.
        const auto* row = Table::Tutorial::Get(id);
        auto script = Scripts().find(id);
        // Only plan B's last battle has any. A lobby script must not be made for this: its end changes the lobby.
        bool shows = row && row->UsedWaveGroup == TutorialController::MythWaveGroup && script != Scripts().end();
        // A temporary script is made just to be asked for its rewards. The test of shows guards
        // the iterator as well.
        return shows ? script->second()->GetFakeRewards() : std::vector<FixedReward>();
    };
    auto& lobby = Service<LobbyHooks>();
    lobby.isTutorialDue = [] { return CanStartTutorial(false); };
    lobby.tryStartTutorial = [] { TryStartTutorial(false); };
    TutorialController::Instance().TryStartTutorial = [] { TryStartTutorial(true); };
    GameSceneManager::OnUnLoadScene().Add(&CancelTutorial);
    EventManager::Of(GlobalSignal::Event_TutorialOver).Add(&BusinessHelper::TutorialOver);
}

void TutorialRunner::InitializeTutorial() {
    // Throwing here exposes a wrong registration early. TryStartTutorial would silently skip an id
    // without a row, and would run just one of two scripts with the same id.
    for (const auto& [id, make] : Scripts()) {
        if (!Table::Tutorial::Has(id)) throw std::runtime_error(fmt::format("{}: 找不到教程表数据.", EnumName(id)));
        if (Scripts().count(id) > 1) throw std::runtime_error(fmt::format("{}: 教程重复创建.", EnumName(id)));
    }
}

// ---- starting -------------------------------------------------------------------------------------------------------

bool TutorialRunner::IsRunningTutorial() { return static_cast<bool>(Service<Run>().script); }

bool TutorialRunner::IsCompletedTutorial(ETutorial id) {
    return std::ranges::count(OutGameClient::Role().tutorialList, id) > 0;
}

bool TutorialRunner::CanStartTutorial(bool isInGame) {
    if (IsOff()) return false;
    // From each row it walks along the automatic chain to the first row that isn't completed. If 1
    // and 2 are completed and 2 leads on to 3, then 3 is judged. TryStartTutorial walks the same
    // way by recursion, so change them together.
    for (const auto* row : isInGame ? Table::Tutorial::InGameTutorials() : Table::Tutorial::LobbyTutorials()) {
        if (isInGame && !IsOfPlayersPlan(*row)) continue;
        while (row->IsAutoNext && row->Next && IsCompletedTutorial(row->Id)) row = row->Next;
        // The walk also stops at a completed row if the chain ends there or doesn't go on by
        // itself, so completion is tested once more.
        if (IsCompletedTutorial(row->Id) || !IsUnlocked(*row) || !Scripts().contains(row->Id)) continue;
        Logger.Log("CanStartTutorial isInGame{}, Id: {}", isInGame, EnumName(row->Id));
        return true;
    }
    return false;
}

bool TutorialRunner::TryStartTutorial(bool isInGame) {
    if (IsOff()) return false;
    auto rows = isInGame ? GDRoleHelper::GetTutorials() : Table::Tutorial::LobbyTutorials();
    // any_of stops at the first row that starts, so the order of the rows is their priority.
    return std::ranges::any_of(rows, [](const Table::Tutorial* row) { return TryStartTutorial(row->Id); });
}

bool TutorialRunner::TryStartTutorial(ETutorial id) {
    const Table::Tutorial* row = Table::Tutorial::Get(id);
    if (!row || IsRunningTutorial() || !IsUnlocked(*row)) return false;
    // The recursion ends at the first row that isn't completed, or with false where the chain has
    // no further row.
    if (IsCompletedTutorial(id)) return row->IsAutoNext && TryStartTutorial(row->NextTutorialId);
    auto script = Scripts().find(id);
    if (script == Scripts().end()) return false;
    // The run goes on by itself, so true means that the script was started, not that it was
    // finished.
    StartTutorial(*row, script->second()).Detach();
    return true;
}

void TutorialRunner::TryStartTutorialInGame() {
    try {
        // A standard exception ends in this function as a message and a log entry, so the hook set
        // in Init completes normally.
        if (CanStartTutorial(true)) MatchingHelper::PlayTutorial();
    } catch (const std::exception& error) {
        GameErrorHandler::ShowServerNetworkErrorAndIntro();
        Log::Error("starting the tutorial battle failed: {}", error.what());
    }
}

// ---- one run --------------------------------------------------------------------------------------------------------

Task<> TutorialRunner::StartTutorial(const Table::Tutorial& row, Own<TutorialBase> script) {
    CancelTutorial();
    // The Ref is taken before ownership moves to the Run service. It turns null when
    // CancelTutorial destroys the script, which is how the code after the wait recognizes a
    // cancelled run.
    Ref<TutorialBase> run = script.Get();
    Service<Run>().script = std::move(script);
    auto& shared = TutorialController::Instance();
    shared.CurrentTutorial = run->TableData = &row;
    BackManager::IsDisable() = true;  // The back key could close a popup that the script points at.

    // Three outcomes: true is a completed tutorial, false one that ended without completing, and
    // empty means that an exception broke it off. Only the empty one makes a battle be left below.
    std::optional<bool> completed;
    try {
        completed = co_await run->PlayTutorial();
    } catch (const Cancelled&) {
        if (run && !Loop().Quitting()) Log::Error("教程 取消. Something that the script waited for was destroyed.");
    } catch (const std::exception& error) {
        Log::Error("教程 报错 : {}", error.what());
    }
    if (!run) co_return;  // It was cancelled, and another may be running by now.
    // This must come before the save, because TryStartTutorial refuses the next script of the
    // chain while this one counts as running.
    CancelTutorial();
    if (!completed && row.IsInGame && !Loop().Quitting()) LeaveBattle();
    // After a skip, SkipTutorial does the saving itself.
    if (completed != true || shared.curSessionSkip) co_return;

    // Between two scripts of a chain there is no overlay to keep the player from wandering off.
    co_await (row.IsAutoNext ? Blocker::Block(SaveAndStartNext(row), false) : SaveTutorial(row.Id));
}

void TutorialRunner::CancelTutorial() {
    if (!IsRunningTutorial()) return;
    // Cleared before the script is destroyed, so that whatever the script's end calls finds no
    // current tutorial.
    TutorialController::Instance().CurrentTutorial = nullptr;
    Service<Run>().script.Reset();
    BackManager::IsDisable() = false;
    Service<DataHelper>().isMuteTouch = false;
}

Task<> TutorialRunner::SaveTutorial(ETutorial id) {
    // The request is shared, so it outlives a cancelled script, and a skip doesn't send it again.
    Task<>& saving = Service<Run>().saving;
    // Saves go one after another. The earlier one may have been for the same id, so completion is
    // checked after the wait.
    if (Task<> earlier = saving; earlier && !earlier.Finished()) co_await earlier;
    // A skip goes on even for a completed id, because the request that skips everything still has
    // to be sent.
    if (IsCompletedTutorial(id) && !TutorialController::Instance().curSessionSkip) co_return;
    // The local copy keeps this call waiting for its own request, even if a later call replaces
    // the shared one.
    Task<> request = saving = SendCompletion(id);
    co_await request;
}

Task<> TutorialRunner::SaveMissed() {
    // Undoes the encoding of SendCompletion: -7 gives id 7 and restores the skip, 7 gives id 7
    // alone, and 0 means that nothing is pending.
    const int unsaved = Service<Preferences>().GetInt(UnsavedTutorial());
    const ETutorial missed{std::abs(unsaved)};
    if (unsaved < 0)
        TutorialController::Instance().curSessionSkip = true;  // The game was restarted.
    else if (unsaved == 0 || IsCompletedTutorial(missed))
        co_return;
    co_await LoginController::WaitForServer();
    // Until it is saved, the battle button would start an ordinary battle.
    co_await Blocker::Block(SaveTutorial(missed), false);
    if (!IsCompletedTutorial(missed)) co_return;
    auto& kept = Service<DataHelper>();  // The tutorial's own end could not show these.
    // The exchange empties TutorialRewards, so the same rewards can't be moved a second time.
    std::ranges::copy(std::exchange(kept.TutorialRewards, {}), std::back_inserter(kept.MissedRewards));
}

Task<> TutorialRunner::SkipTutorial() {
    auto& shared = TutorialController::Instance();
    if (!shared.CurrentTutorial) co_return;  // It ended while the player was being asked.
    // Set before the save, since SendCompletion reads it to decide whether to skip everything. The
    // id is copied next, because CancelTutorial clears CurrentTutorial.
    shared.curSessionSkip = true;
    ETutorial id = shared.CurrentTutorial->Id;
    CancelTutorial();

    Ref<GamePage> battle = GamePage::Current();
    // Stops the battle from playing on while the save is under way.
    if (battle && ClientSession::IsRunning()) ClientSession::Runner()->Pause(true);
    if (battle && ClientSession::IsTutorialB()) {
        GameSession::Current()->SkipTutorialB();
        // In plan B's battle the skip is recorded under this step, whichever one was playing.
        id = ETutorial::TutorialStep_5_2;
    }
    co_await Blocker::Block(SaveTutorial(id), false);
    // SaveTutorial returns no result, but a successful save deletes the entry. If it is still
    // there, the save failed: the battle is left without a result, and SaveMissed can repeat the
    // save.
    if (Service<Preferences>().Has(UnsavedTutorial())) {
        if (battle) LeaveBattle();
        co_return;
    }
    EventManager::emit(GlobalSignal::Event_TutorialOver);
    if (GameSceneManager::IsCurrentScene(GameSceneType::LobbyScene))
        EventManager::emit(GlobalSignal::Event_Refresh_Lobby);
    // The session is tested again because it may have ended during the save.
    if (battle && ClientSession::IsRunning()) co_await ShowSkippedResult();
}
