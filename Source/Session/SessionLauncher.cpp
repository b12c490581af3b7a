/*
 * Runs one battle start at a time and turns its outcome into a scene change, a toast or an error
 * popup. The calls of MatchingHelper build a config with Plan and hand it to StartSession, which
 * opens a GameSession and waits for its result. The Launch service remembers which start is
 * running; Cancel clears that and drops the session, so it must come before a start that replaces
 * a running one. WaitExpendMatching relies on this order to search the next tier or to fall back
 * to a single-player battle.
 */
#include "Session/SessionLauncher.h"

#include "Battle/ClientSession.h"
#include "Data/ResetCalculator.h"
#include "Data/Tables/Battle.h"
#include "Engine/Log.h"
#include "Framework/GameSceneManager.h"
#include "Framework/LocalizationManager.h"
#include "Framework/Ui/Blocker.h"
#include "Framework/Ui/Loading.h"
#include "Framework/Ui/SystemPopup.h"
#include "Framework/Ui/Toast.h"
#include "OutGame/BattleEntry.h"
#include "OutGame/DynamicConfig.h"
#include "OutGame/GDRoleHelper.h"
#include "OutGame/GameErrorHandler.h"
#include "OutGame/LoginController.h"
#include "OutGame/OutGameClient.h"
#include "Session/InGame.h"

namespace {

// `count` only grows, so each start gets a number of its own and a cancelled start can be told
// from its successor.
struct Launch {
    int count = 0, running = 0;  // `running` is the number of the start in progress, or 0.
    bool cancelFlag = false;
};

void EnterBattleScene(bool isReconnect) {
    GameSceneManager::ClearLoadScene();
    if (isReconnect) Loading::Show<LoadingPage>();
    GameSceneManager::ChangeScene(GameSceneType::GameScene);
}

std::string_view RefusalText(ShutdownReason reason) {  // Empty when the reason is an error.
    switch (reason) {
        case ShutdownReason::GameClosed:
        case ShutdownReason::GameNotFound: return "找不到游戏.";
        case ShutdownReason::MaxUsers: return "房间最数已满.";
        case ShutdownReason::GameFull: return "游戏人数已满.";
        case ShutdownReason::Cancelled: return "游戏被取消.";
        default: return "";
    }
}

void ShowText(std::string_view key) { Toast::Show(LocalizationManager::GetText(key)); }

}  // namespace

bool& SessionLauncher::CancelFlag() { return Service<Launch>().cancelFlag; }

// ---- one start ------------------------------------------------------------------------------------------------------

Task<ShutdownReason> SessionLauncher::StartSession(SessionMode mode, GDSessionConfig config, bool isReconnect) {
    auto& launch = Service<Launch>();
    if (launch.running) co_return ShutdownReason::Error;
    if (!isReconnect && GameErrorHandler::IsAsking()) co_return ShutdownReason::Error;  // The answer would end it.
    // Clears `running` on every way out, but only if it still belongs to this start. If start 1 is
    // cancelled and start 2 has begun, `running` is 2; when start 1 unwinds late, it finds another
    // number and leaves it alone.
    struct Guard {
        int number;
        ~Guard() {
            if (auto& launch = Service<Launch>(); launch.running == number) launch.running = 0;
        }
    } guard(launch.running = ++launch.count);

    Log::Info("starting battle {}, mode {}", config.sessionName, config.gameMode);
    auto reason = ShutdownReason::Error;
    try {
        reason = co_await GameSession::Open(mode, std::move(config), isReconnect).Start();
    } catch (const Cancelled&) {
        co_return ShutdownReason::Error;  // It was cancelled or replaced by another search.
    } catch (const TimedOut&) {
        Log::Error("!!暂停!!");
        Cancel();
        co_return ShutdownReason::Error;
    }
    if (reason == ShutdownReason::Ok) {
        EnterBattleScene(isReconnect);
        co_return reason;
    }
    // A refusal is only logged here, since HandleCoOpResult has the toasts for the player. A
    // failed reconnect gets no popup either: ShowReconnect shows the same one itself.
    if (auto refusal = RefusalText(reason); !refusal.empty()) {
        Log::Info("battle not started: {} {}", EnumName(reason), refusal);
    } else {
        Log::Warning("battle not started: {}", EnumName(reason));
        if (!isReconnect) GameErrorHandler::ShowInGameNetworkError();
    }
    co_await GameSession::TryShutdown();
    co_return reason;
}

void SessionLauncher::Cancel() {
    // Frees the place at once, so a new start is accepted even before the old coroutine has
    // unwound.
    Service<Launch>().running = 0;
    GameSession::Drop();
}

// ---- matchmaking ----------------------------------------------------------------------------------------------------

std::vector<int> SessionLauncher::MakeMatchingIndexPools() {
    int size = DynamicConfig::Get("matchTier", 2), level = OutGameClient::Role().lv;
    const auto& tiers = Table::MatchingConfig::Get().MatchingTiers;
    // Each tier is given by its highest level: with {10, 20, 30}, level 15 gets index 1. A level
    // above the last tier gets index 0.
    auto own = std::ranges::find_if(tiers, [&](int most) { return most >= level; });
    int start = own == tiers.end() ? 0 : static_cast<int>(own - tiers.begin());
    std::vector<int> pool;
    // With a size of 2, a start of 1 gives {1, 2}. A start of 2 gives {2, 2}, because 3 is above
    // the size; WaitExpendMatching then stays in its session for the repeated tier.
    for (int i = 0; i < size; ++i) pool.push_back(start + i > size ? start : start + i);
    return pool;
}

int SessionLauncher::GetMatchingIndex(int tryMatchingCount) {
    auto pool = MakeMatchingIndexPools();
    auto at = static_cast<size_t>(tryMatchingCount);
    // A negative count becomes a huge size_t, so it yields 0 just as a count past the end does.
    return at < pool.size() ? pool[at] : 0;
}

float SessionLauncher::GetAIMatchingDelay() {
    const auto& config = Table::MatchingConfig::Get();
    auto tier =
        static_cast<size_t>(static_cast<float>(OutGameClient::Role().lv) / std::max(config.AIMatchingTierCount, 1.0f));
    return tier < config.AIMatchingTierDelays.size() ? config.AIMatchingTierDelays[tier] : 0;
}

Task<> SessionLauncher::WaitExpendMatching(GDSessionConfig config, Token found) {
    constexpr RealSeconds LongestMeeting{5};
    Ref<GameSession> session = GameSession::Current();
    auto tiers = MakeMatchingIndexPools();
    // A reference into `config`, so the raised number travels with the config to the next
    // StartSession.
    int& count = config.tryMatchingCount;
    int tier = GetMatchingIndex(count);
    auto hasPartner = [&] { return session && session->Runner().Players().size() > 1; };
    // While a partner was here, others found this session full and opened their own.
    auto wasFull = [&] { return session && session->HasLostPartner() && !hasPartner(); };
    // Waits at least one MatchingDuration before any test. For the pool {2, 2}, the count goes to
    // 1 and the tier is unchanged, so the same session gets a second wait; then the count reaches
    // 2 and the search here is over.
    do {  // Otherwise, only another tier needs another session.
        auto wait = Delay(GameSeconds(Table::MatchingConfig::Get().MatchingDuration));
        co_await found.During(wait);
    } while (++count < std::ssize(tiers) && GetMatchingIndex(count) == tier && !wasFull());

    // The limit keeps a partner whose meeting never completes from holding up the search for good.
    for (RealSeconds end = Loop().RealTime() + LongestMeeting; hasPartner() && Loop().RealTime() < end;) {
        co_await found.During(NextFrame());  // Somebody has joined at the last moment.
    }
    if (!session) co_return;  // It was cancelled in this frame.
    // Must come before the next start: StartSession returns Error as long as `running` is set.
    Cancel();
    if (count < std::ssize(tiers)) {
        Log::Info("匹配: {}", config.tryMatchingCount);
        StartSession(SessionMode::Shared, config).Detach();
    } else {
        Log::Info("匹配失败 AI模式");
        MatchingHelper::PlayTutorialAI(config.waveGroup);
    }
}

// ---- rejoining ------------------------------------------------------------------------------------------------------

Task<> SessionLauncher::ShowReconnect() {
    co_await SystemPopup::OkWait("popup_system_network_error_reconnect");
    try {
        co_await Blocker::Block(LoginController::IsPingOk(5), false);  // After a sleep, a new login is under way.
        // Only a successful reconnect leaves here. A false result and an exception both go on to
        // Cancel and the error popup.
        if (co_await Blocker::Block(Controller::InGame::Reconnect(), false)) co_return;
    } catch (const std::exception& error) {
        Log::Error("{}", error.what());
    }
    Cancel();
    GameErrorHandler::ShowInGameNetworkError();
}

void SessionLauncher::Init() {
    auto& entry = Service<BattleEntry>();
    entry.isRunning = ClientSession::IsRunning;
    entry.isTutorialRunning = ClientSession::IsTutorial;
    entry.tryShutdown = GameSession::TryShutdown;
}

// ---- kinds of battles -----------------------------------------------------------------------------------------------

static GDSessionConfig Plan(int gameMode, int waveGroup, int maxPlayers) {
    return {.gameMode = gameMode,
            .waveGroup = waveGroup,
            .maxPlayers = maxPlayers,
            .startAt = ResetCalculator::Now().UnixSeconds()};
}

void MatchingHelper::PlayTutorial() {
    GDRoleHelper::ResetTutorialWG();
    SessionLauncher::StartSession(SessionMode::Single, Plan(GDRoleHelper::GetTutorialMode(), 1, 1)).Detach();
}
void MatchingHelper::PlayTutorialAI(int waveGroup) {
    SessionLauncher::StartSession(SessionMode::Single, Plan(PracticeMode, waveGroup, 1)).Detach();
}
Task<ShutdownReason> MatchingHelper::PlayCoOp(int waveGroup) {
    return SessionLauncher::StartSession(SessionMode::Shared, Plan(NormalMode, waveGroup, 2));
}

Task<ShutdownReason> MatchingHelper::CraeteCoOp(int waveGroup, std::string endedBattle) {
    auto config = Plan(NormalMode, waveGroup, 2);
    config.isCreate = true;
    config.hash = std::move(endedBattle);
    return SessionLauncher::StartSession(SessionMode::Shared, config);
}
Task<ShutdownReason> MatchingHelper::JoinCoOp(std::string sessionName, int waveGroup) {
    auto config = Plan(NormalMode, waveGroup, 2);
    config.isJoin = true;
    config.sessionName = std::move(sessionName);
    return SessionLauncher::StartSession(SessionMode::Shared, config);
}

Task<bool> MatchingHelper::createAndInviteSilent() {
    if (!GDRoleHelper::hasEnoughStamina()) {
        ShowText("errorcode_CURRENCY_NEED_STAMINA");
        co_return false;
    }
    auto reason = co_await CraeteCoOp(OutGameClient::Role().currentWaveGroup);
    HandleCoOpResult(reason, EType::Invite);
    co_return reason == ShutdownReason::Ok;
}

// A closed or missing game gets two toasts, its own and then the one for `type`, while a full
// server or room gets just its own. The default type is 0, which equals no enumerator and so leads
// to the general text at the end.
void MatchingHelper::HandleCoOpResult(ShutdownReason reason, EType type) {
    switch (reason) {
        case ShutdownReason::Ok: return;
        case ShutdownReason::MaxUsers: return ShowText("toast_matching_max_ccu_reached");
        case ShutdownReason::GameFull: return ShowText("popup_matching_room_tips_1");
        case ShutdownReason::GameClosed:
        case ShutdownReason::GameNotFound:
            ShowText(SessionLauncher::CancelFlag() ? "popup_matching_room_tips_2" : "toast_matching_not_found_game");
            break;
        default: break;
    }
    switch (type) {
        case EType::Silent: return;
        case EType::Join: return ShowText("system_popup_matching_create_canceled");
        case EType::Invite: return ShowText("system_popup_matching_invite_canceled");
        default: ShowText("system_popup_matching_canceled");
    }
}
