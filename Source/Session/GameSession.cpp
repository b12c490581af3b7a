/*
 * Keeps one battle session in a service slot and moves it from joining to its end. Start() brings
 * the players together, RunGame() then sets up the match, and Pump() drives the runner in each
 * tick, which reports joins, departures and closing back through the callbacks. A callback that
 * ends the session only marks it through End(); the next Pump() drops it. Code that waits across
 * that moment keeps its own copy of `closed`, because the session itself may be gone when the wait
 * returns.
 */
#include "Session/GameSession.h"

#include "Battle/Rules/BattleReports.h"
#include "Battle/Rules/InGameController.h"
#include "Battle/Rules/Notices.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/RealtimeSettings.h"
#include "Data/Tables/Battle.h"
#include "Engine/Log.h"
#include "Engine/Random.h"
#include "Framework/GameSceneManager.h"
#include "Framework/Settings.h"
#include "Framework/Ui/Blocker.h"
#include "Framework/Ui/Loading.h"
#include "Framework/Ui/Toast.h"
#include "OutGame/BattleEntry.h"
#include "OutGame/GameErrorHandler.h"
#include "OutGame/OutGameClient.h"
#include "OutGame/PlatformController.h"
#include "Protocol/ErrorCodes.h"
#include "Session/InGame.h"
#include "Session/SessionLauncher.h"

namespace {

// Lives in a service and so outlasts the sessions: subscribers to `joined` stay attached, a
// replaced dial stays in use, and `deserted` can still be read after its session has been
// destroyed.
struct Sessions {
    Event<const SessionInfo&> joined;
    Dial relay = OpenSocket;
    std::optional<GDSessionConfig> deserted;  // The last battle, if the partner left before it began.
};

}  // namespace

// The cast relies on Open() putting a GameSession into the slot. An empty slot gives null.
GameSession* GameSession::Current() { return static_cast<GameSession*>(BattleSession::Current()); }
Event<const SessionInfo&>& GameSession::OnGlobalJoinSession() { return Service<Sessions>().joined; }
Dial& GameSession::Relay() { return Service<Sessions>().relay; }

// Drops the old session first; assignment alone would build the new one while the old runner and
// world still exist. Clearing `deserted` keeps a partner lost in an earlier battle from deciding
// what ReplaceSession() does after this one.
GameSession& GameSession::Open(SessionMode mode, GDSessionConfig config, bool isReconnect) {
    Drop();
    Service<Sessions>().deserted.reset();
    Service<Own<BattleSession>>() = Make<GameSession>(mode, std::move(config), isReconnect);
    return *Current();
}
void GameSession::Drop() { Service<Own<BattleSession>>().Reset(); }

// Members are built in the order of their declaration: the runner needs `objects`, and the world
// needs the runner. The subscriptions come last, so they are also the first to go on destruction,
// before anything that Pump() uses.
GameSession::GameSession(SessionMode mode, GDSessionConfig config, bool isReconnect)
    : mode(mode),
      config(std::move(config)),
      isReconnect(isReconnect),
      runner(Make<::Runner>(objects, *this, Relay())),
      world(Make<BattleWorld>(*runner, BattleScreens::OfClient())),
      pump(Loop().On(::Phase::Ticks, {this, &GameSession::Pump})),
      end(Loop().On(::Phase::End, Drop)) {
    runner->Common().Add<GlobalRpc>();
    world->reconnecting = isReconnect;
}

void GameSession::Pump() {
    if (phase >= Phase::Left) return Drop();  // One frame late, so that waiting tasks have received the reason.
    // Sampled before the runner is pumped. The pump can deliver a match that has already started,
    // which makes IsReconnecting() false; a test made afterwards would then skip ContinueAlone().
    const bool isReturning = objects.open && IsReconnecting();
    runner->Pump(Loop().RealDelta());
    const bool isAlone = std::ssize(runner->Players()) < config.maxPlayers;
    if (isReturning && isAlone && IsRunning()) ContinueAlone();
}

// End() turns Leaving into Left and a running session into Lost, while a lost one stays lost.
// After TryShutdown() `closed` therefore completes with true, and after a loss with false, which
// sends RunGame() on to ReplaceSession().
void GameSession::OnEnd() {
    End();
    runner.Reset();  // Its objects use the world while they despawn.
    world.Reset();
    closed.Set(phase == Phase::Left);
}

// ---- entering -------------------------------------------------------------------------------------------------------

SessionProperties GameSession::GetSessionProperties() const {  // Matchmaking pairs players with equal properties.
    // Players without a hash all send "Random" and can meet each other. A hash, which
    // LoadPlayers() builds from the user ids, limits the search to the same group.
    return {{"MatchingTier", SessionLauncher::GetMatchingIndex(config.tryMatchingCount)},
            {"Hash", config.hash.empty() ? "Random" : config.hash},
            {"GameMode", config.gameMode},
            {"WaveGroup", config.waveGroup},
            {"IsCustom", config.IsCustom()}};
}

// A guest needs the relay of the friend's room and asks the game server for it; other players use
// the one in their own role data. Without a relay, Start() returns GameNotFound.
Task<std::optional<Endpoint>> GameSession::FindRelay() {
    GDRoomInfo info = OutGameClient::Role().roomInfo;
    if (config.isJoin) {
        auto reply = co_await Send(InGame_GetRoomInfo{config.sessionName});
        if (!reply.Ok()) {
            if (Controller::InGame::skipTutorialOnInvite()) co_await Service<BattleEntry>().preloadLobby();
            // Start() has cleared the flag, so it tells a room that doesn't exist from a request
            // that failed otherwise.
            SessionLauncher::CancelFlag() = reply.code == static_cast<int>(EErrorCode::ROOM_NOT_FOUND);
            co_return std::nullopt;
        }
        info = reply.data.roomInfo;
    }
    const auto& own = Settings<RealtimeSettings>();
    // Host and port are chosen as a pair: without a name server, the port that came with the room
    // is ignored too. The region falls back separately.
    bool named = !info.nameServer.empty();
    Endpoint relay{.ticket = info.license,
                   .version = PlatformController::GetRealtimeEnvKey() + "_" + own.version,
                   .region = info.region.empty() ? own.region : info.region,
                   .host = named ? info.nameServer : own.host,
                   .port = static_cast<uint16_t>(named ? info.port : own.port)};
    Log::Info("relay for version {}, region '{}': {}", relay.version, relay.region, relay.host);
    co_return relay;
}

// Creates the code that a friend types: the wave group and four digits not in use. Friends who both play a battle again
// draw the same code from its name, so they meet in one room.
Task<ShutdownReason> GameSession::MakeRoomCode(const Endpoint& relay) {
    auto reason = co_await runner->JoinLobby(relay);
    if (reason != ShutdownReason::Ok) co_return reason == ShutdownReason::MaxUsers ? reason : ShutdownReason::Cancelled;
    // The list arrives through SessionsListed(). An empty list is enough to go on, but without a
    // list no code could be checked.
    co_await Until([this] { return sessions.has_value(); });
    const std::string battle = config.hash.empty() ? Service<Random>().Guid() : config.hash;
    // The standard fixes the output of seed_seq and mt19937, so equal hashes give equal draws on
    // both devices. A standard distribution in place of the modulo could differ between library
    // implementations.
    std::seed_seq seed(battle.begin(), battle.end());
    std::mt19937 codes(seed);
    // A code in use is still acceptable if its room has the same hash and a free seat. That lets
    // the second friend keep the code which the first one drew.
    auto isTaken = [&](const SessionInfo& other) {
        bool isFriends = std::ranges::count(other.properties, SessionProperties::value_type("Hash", battle)) > 0;
        return other.name == config.sessionName && (!isFriends || other.players == other.maxPlayers);
    };
    // The number is padded to four digits: for wave group 2, a draw of 80057 leaves 57 and gives
    // "20057".
    do config.sessionName = fmt::format("{}{:04}", config.waveGroup, codes() % 10000);
    while (std::ranges::any_of(*sessions, isTaken));
    co_return ShutdownReason::Ok;
}

Task<ShutdownReason> GameSession::Start() {
    const auto& settings = Table::MatchingConfig::Get();
    // A rejoining player or a guest may not create a session, or a stale room name would open an
    // empty room instead of failing.
    StartArgs args{.mode = mode,
                   .userId = std::to_string(OutGameClient::Role().id),
                   .properties = GetSessionProperties(),
                   .maxPlayers = config.maxPlayers,
                   .mayCreate = !isReconnect && !config.isJoin,
                   .connectionTimeout = RealSeconds(settings.ConnectionTimeout)};
    PlayerContainer::SetLocalId(args.userId);
    // A rejoin skips Meet(), where the room name is otherwise agreed on.
    if (isReconnect) roomName = OutGameClient::Role().enteredRoomId;
    SessionLauncher::CancelFlag() = false;
    if (mode == SessionMode::Shared) {
        auto relay = co_await FindRelay();
        if (!relay) co_return ShutdownReason::GameNotFound;
        args.endpoint = *relay;
        if (config.isCreate && !isReconnect && config.sessionName.empty()) {
            auto reason = co_await MakeRoomCode(*relay);
            if (reason != ShutdownReason::Ok) co_return reason;
        }
    }
    // Read only now, because MakeRoomCode() may just have filled in the name.
    args.session = config.sessionName;
    auto reason = co_await runner->Start(args);
    if (reason != ShutdownReason::Ok) co_return reason;
    // A friend's room can be joined until its battle begins. After that, its players can return, also alone.
    const bool hasBegun = runner->Session().locked, hasFriendLeft = config.isJoin && runner->Players().size() < 2;
    // A rejoin needs a locked session, a first entry an unlocked one. A guest who counts fewer
    // than two players, himself included, has come after the friend left.
    if (isReconnect ? !hasBegun : hasBegun || hasFriendLeft) co_return ShutdownReason::GameNotFound;

    OnGlobalJoinSession()(runner->Session());
    if (config.isCreate && runner->Host()) BattleReports::SetRoomName(runner->Session().name);
    if (!isReconnect) {
        // Declared in this block so that the token's scope ends as soon as the players have met.
        Scope widening;
        if (settings.UseMatchingExpend && !config.IsCustom() && !config.IsSingleMode()) {
            SessionLauncher::WaitExpendMatching(config, widening.Token()).Detach();
        }
        co_await WaitMatchingPlayers();
    }
    MoveTo(Phase::Loading);
    // A room with a drawn code stays visible: MakeRoomCode() has waited for the list, so
    // `sessions` is set. Other players look for codes in use in that list.
    if (runner->Host() && !sessions) runner->SetVisible(false);
    co_return ShutdownReason::Ok;
}

Task<> GameSession::LimitSetUp(RealSeconds limit) {
    co_await Delay(limit);
    Log::Warning("匹配 取消超时!!");
    GameErrorHandler::OnErrorAsync(GameSessionInitException::MATCHING_CANCELED).Detach();
}

// Turns a cancellation into false, so that the caller can try again. Other exceptions pass
// through.
static Task<bool> IsCompleted(Task<> task) {
    try {
        co_await task;
        co_return true;
    } catch (const Cancelled&) {
        co_return false;
    }
}

// A partner who leaves before both have identified themselves is replaced by the next one who joins. Polling for the
// end of the meeting would miss one who leaves in the same frame.
Task<> GameSession::WaitMatchingPlayers() {
    for (bool hasMet = false; !hasMet;) {
        co_await Until([this] { return std::ssize(runner->Players()) >= config.maxPlayers; });
        Task<> meeting = Meet();
        // The meeting runs in `setUp` so that LosePartner() can cancel it. IsCompleted() then
        // returns false, and the loop waits for a full room again.
        setUp.Start(meeting);
        hasMet = co_await IsCompleted(meeting);
    }
}

Task<> GameSession::Meet() {
    // Cancelled once all players have set up the match.
    setUp.Start(LimitSetUp(RealSeconds(Table::MatchingConfig::Get().MatchingTimeout)));
    std::string name = runner->Session().name;
    // A custom battle gets a fresh Guid, since its short code can be drawn again for a later
    // battle. Only the host sends a name; the guest sends an empty one and waits below until
    // `roomName` is filled.
    if (config.IsCustom() || name.empty()) name = Service<Random>().Guid();
    runner->Common().Part<GlobalRpc>()->Rpc_PlayerJoin(runner->Host() ? name : "");
    auto& players = Controllers::GetOrNew<PlayerContainer>();
    co_await Until([&] { return players.GetJoinedCount() >= config.maxPlayers && !roomName.empty(); });
    auto& ready = Controllers::GetOrNew<ReadyContainer>();
    // The ids are complete only after the wait above. Set up earlier, the container could miss a
    // player.
    ready.SetUp(players.GetPlayerIds());
    co_await ready.Ready(PlayerReadyType::JoinedPlayer);
}

// ---- setting the battle up ------------------------------------------------------------------------------------------

Task<> GameSession::RunGame() {
    int error = GameSessionInitException::UNKNOWN_ERROR;
    // Copied before the wait, because the session may be destroyed while Initialize() is
    // suspended. The copy still receives the result.
    Completion<bool> closed = Current()->closed;
    // A catch handler can't contain co_await, so the handlers only record what happened.
    // GameSessionInitException must be caught before its base std::exception, or its code would be
    // replaced by UNKNOWN_ERROR.
    bool lost = false;
    try {
        co_return co_await Current()->Initialize();
    } catch (const Cancelled&) {
        lost = true;
    } catch (const GameSessionInitException& failure) {
        Log::Error("{}", failure.what());
        error = failure.code;
    } catch (const std::exception& failure) {
        Log::Error("battle setup failed: {}", failure.what());
    }
    if (!lost)
        GameErrorHandler::OnErrorAsync(error).Detach();
    else if (!co_await closed)
        co_await ReplaceSession();
}

Task<> GameSession::ReplaceSession() {
    // Taken out of the service, so that one departure leads to one replacement battle at most.
    auto deserted = std::exchange(Service<Sessions>().deserted, std::nullopt);
    if (deserted && !deserted->IsCustom()) co_return MatchingHelper::PlayTutorialAI(deserted->waveGroup);
    try {
        if (!co_await Blocker::Block(Controller::InGame::Reconnect(), false))
            GameErrorHandler::OnErrorAsync(GameSessionInitException::MATCHING_PLAYER_FAIL).Detach();
    } catch (const std::exception& failure) {  // The game server can't be reached either.
        Log::Error("{}", failure.what());
        GameErrorHandler::ShowInGameNetworkError();
    }
}

Task<> GameSession::Initialize() {
    auto& ready = Controllers::GetOrNew<ReadyContainer>();
    MoveTo(Phase::SettingUp);
    // The ready steps and the spawning belong to the first setup. A rejoining player skips them
    // and only opens `objects`, then waits below for the match to arrive.
    if (!isReconnect) co_await ready.Ready(PlayerReadyType::SceneLoaded);
    objects.open = true;
    if (!isReconnect) {
        if (runner->Host()) co_await runner->Spawn("NetController/InGameController", {.followsHost = true});
        co_await LoadPlayers();
        co_await CreateNetPlayers();
        co_await ready.Ready(PlayerReadyType::GameInitialize);
    }
    setUp.End();  // The match now begins and is reported, so it is too late to give up.
    MoveTo(Phase::Playing);
    co_await Until([this] {  // A rejoined match may have ended. If it never began, ContinueAlone() ends the session.
        const InGameController* match = InGameController::IsValid() ? InGameController::Instance() : nullptr;
        return IsRunning() && match && (match->IsRunning || match->IsEnd);
    });
}

Task<> GameSession::LoadPlayers() {
    config.sessionName = runner->Session().name;
    auto ids = Controllers::GetOrNew<PlayerContainer>().GetPlayerIds();
    // Sorted on a copy, so that both peers build the same hash whatever order their ids are in:
    // "15" and "27" give "27;15". Enter() still gets the ids in their own order, and a config with
    // the new name and hash.
    auto sorted = ids;
    std::ranges::sort(sorted, std::greater());
    config.hash = fmt::format("{}", fmt::join(sorted, ";"));
    room = co_await BattleReports::Enter(roomName, config, ids);
    if (!room) throw GameSessionInitException(GameSessionInitException::LOAD_PLAYER_FAIL, "播放器负载故障");
    // The host spawns the controller, so it may reach the other peer later than the room record.
    // The seed is written only by the peer that owns it.
    co_await Until(InGameController::IsValid);
    if (auto* match = InGameController::Instance(); match->Mine()) match->Seed = room->Seed;
}

Task<> GameSession::CreateNetPlayers() {
    auto& players = Controllers::GetOrNew<PlayerContainer>();
    // Only the host spawns players, or each would exist once per peer. The others go straight to
    // the wait for the full count.
    if (runner->Host()) {
        bool tutorial = config.IsTutorialB();
        for (const GDRoomPlayer& record : room->RoomPlayers) {
            if (record.isAI) {
                co_await players.SpawnPlayer(record.userId, [&](NetPlayer& player) {
                    std::string name = tutorial ? LocalizationManager::GetText("tutorialb_partner") : "";
                    player.InitializeRoomPlayer(record, name, tutorial ? 101 : -1);
                    player.SetAIPlayer(true);
                });
            } else if (!co_await players.TrySpawnPlayer(
                           record.userId, [&](NetPlayer& player) { player.InitializeRoomPlayer(record); })) {
                throw GameSessionInitException(GameSessionInitException::LOAD_PLAYER_FAIL,
                                               "找不到玩家 : " + record.userId);
            }
        }
    }
    co_await Until([&] { return players.GetPlayerCount() >= config.maxPlayers; });
    co_await Controllers::GetOrNew<ReadyContainer>().Ready(PlayerReadyType::SpawendPlayer);
}

// ---- while it runs --------------------------------------------------------------------------------------------------

GameSession::State GameSession::GetGameState() const {
    // The phase is tested first, so a session that hasn't passed Start() is in Connect. Later, a
    // match that is missing, or neither under way nor ended, still counts as Matching.
    if (phase < Phase::Loading) return State::Connect;
    const InGameController* match = InGameController::IsValid() ? InGameController::Instance() : nullptr;
    if (phase < Phase::SettingUp || !match) return State::Matching;
    return match->IsUnderWay() ? State::Play : match->IsEnd ? State::End : State::Matching;
}

bool GameSession::IsReconnecting() const {
    return isReconnect && !(InGameController::IsValid() && InGameController::Instance()->IsStarted);
}

void GameSession::PlayerJoined(PlayerId player) {
    if (GetGameState() != State::Play) return;
    // Being alone here means that the partner is away. Objects without a present owner are taken
    // over, except the players and their units.
    if (runner->Players().size() == 1) RequestStateAuthority(false);
    if (player != runner->Local() && !IsReconnecting()) InGameMessage::ShowOther("ingame_message_player_join");
}

void GameSession::PlayerLeft(PlayerId player) {
    switch (GetGameState()) {
        case State::Play:
            RequestStateAuthority(true);
            if (player != runner->Local()) InGameMessage::ShowOther("ingame_message_player_left");
            break;
        case State::Matching:        // The match hasn't begun, or this player is loading it again.
            if (isReconnect) break;  // See Pump().
            // End() only marks the session, so `config` can still be copied. Once the session is
            // dropped, RunGame() reaches ReplaceSession(), which reads the copy.
            End();
            Service<Sessions>().deserted = config;
            break;
        case State::Connect:
            if (!isReconnect) LosePartner(runner->User(player));
            break;
        case State::End: break;
    }
}

void GameSession::LosePartner(std::string_view userId) {
    setUp.End();
    hasLostPartner = true;
    // Without removing the id from both containers, the next meeting would count a player who has
    // gone.
    Controllers::GetOrNew<PlayerContainer>().RemovePlayer(userId);
    Controllers::GetOrNew<ReadyContainer>().Forget(userId);
    if (!config.isJoin) return;
    End();  // It was the friend's room.
    Toast::Show(LocalizationManager::GetText("popup_matching_room_tips_2"));
}

// Takes the match over, if it had begun. Only after loading it can a rejoining peer see that.
void GameSession::ContinueAlone() {
    const InGameController* match = InGameController::IsValid() ? InGameController::Instance() : nullptr;
    // The match can go on only if the player objects have arrived too. Otherwise End() marks the
    // session as lost, and RunGame() looks for a replacement.
    bool hasPlayers = Controllers::GetOrNew<PlayerContainer>().GetPlayerCount() >= config.maxPlayers;
    if (match && hasPlayers && (match->IsRunning || match->IsEnd))
        RequestStateAuthority(true);
    else
        End();
}

// Takes over the objects whose owner has left.
void GameSession::RequestStateAuthority(bool includePlayer) {
    const auto& there = runner->Players();
    // Loops over a copy, so that a request which changes the runner's list can't invalidate the
    // iteration.
    for (NetObject* object : std::vector(runner->Objects())) {
        if (!includePlayer && (object->Part<NetPlayer>() || object->Part<PlayerUnit>())) continue;
        if (std::ranges::find(there, object->Authority()) == there.end()) object->RequestAuthority();
    }
}

// ---- shutdown -------------------------------------------------------------------------------------------------------

Task<> GameSession::TryShutdown() {
    GameSession* session = Current();
    if (!session || !session->IsRunning()) co_return;
    // Leaving is set before the shutdown, so that Closed() sees an expected end and shows no
    // error. A second call returns at once, without waiting for the first.
    session->MoveTo(Phase::Leaving);
    session->setUp.End();
    Completion<bool> gone = session->closed;
    session->runner->Shutdown().Detach();
    co_await gone;
}

void GameSession::Closed(ShutdownReason) {
    // Both lines must read the state before End() changes it. In Joining, for example, the state
    // is Connect; after End() the phase is Lost, and it would read as Matching.
    const State last = GetGameState();
    const bool isSettingUp = phase >= Phase::SettingUp, isExpected = !IsRunning() || Loop().Quitting();
    End();
    if (isExpected) return;
    switch (last) {
        case State::Connect:  // A rejoin retries and reports its own failure.
            if (isReconnect || !GameSceneManager::IsCurrentScene(GameSceneType::GameScene)) break;
            GameErrorHandler::ShowInGameNetworkErrorAndIntro();
            break;
        case State::Matching:  // While the loading page is shown, RunGame() tries to reconnect.
            if (isSettingUp && Loading::IsShow()) break;
            // Completed with true before the error is shown, so that a waiting RunGame() doesn't
            // start a replacement or a rejoin as well.
            closed.Set(true);
            GameErrorHandler::ShowInGameNetworkErrorAndIntro();
            break;
        case State::Play: SessionLauncher::ShowReconnect().Detach(); break;
        case State::End: break;
    }
}
