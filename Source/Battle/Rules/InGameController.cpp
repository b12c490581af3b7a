/*
 * Runs a match from loading the map to handing over the end result. Run waits for the session, and
 * StartGame then waits for the players, prepares boards and page, and sets IsStarted, which opens
 * the work in Tick and Frame. Tick advances the hunt on the owning peer, while Frame follows
 * shared state such as IsEnd and IsFastMode, so a peer catches up even if it missed a call. Unit
 * events pay rewards and refresh panels. Speed and pause share one time scale, so a speed change
 * during a pause waits for the release.
 */
#include "Battle/Rules/InGameController.h"

#include "Battle/ClientSession.h"
#include "Battle/Field/Board.h"
#include "Battle/Field/DamageLimit.h"
#include "Battle/Field/Effects.h"
#include "Battle/Rules/BattleReports.h"
#include "Battle/Rules/BoardController.h"
#include "Battle/Rules/Missions.h"
#include "Battle/Rules/MonsterContainer.h"
#include "Battle/Rules/Notices.h"
#include "Battle/Rules/PlayerContainer.h"
#include "Battle/Rules/SignedMyth.h"
#include "Battle/Rules/TutorialController.h"
#include "Battle/Rules/WaveController.h"
#include "Battle/Units/Monster.h"
#include "Battle/Units/PlayerUnit.h"
#include "Battle/Units/UnitModel.h"
#include "Data/Tables/Battle.h"
#include "Data/Tables/Monsters.h"
#include "Data/Tables/Waves.h"
#include "Engine/DateTime.h"
#include "Engine/Log.h"
#include "Engine/Numbers.h"
#include "Framework/AddressListContainer.h"
#include "Framework/ResourceAsset.h"
#include "Framework/Signals.h"
#include "Framework/Ui/Blocker.h"
#include "Framework/Ui/Loading.h"
#include "OutGame/GDRoleHelper.h"
#include "OutGame/GameErrorHandler.h"
#include "OutGame/PlatformController.h"

namespace {

constexpr float BeginnerPartnerBonus = 200;                      // Coins.
constexpr float FirstWaveDelay = 5, FirstTutorialWaveDelay = 3;  // Game seconds.
constexpr float SpeedCooltime = 3;                               // Real seconds.

// Restores the visuals that a rejoining player has missed.
void RestoreVisuals(const InGameController& match) {
    // The local player is used without a check, so this may run only after StartGame has waited
    // for the players.
    for (PlayerUnit* unit : PlayerContainer::LocalPlayer()->Units()) unit->UpdateMergable();
    if (match.HasDungeon() && match.IsClearDungeon()) Screens().ClearHunt();
}

}  // namespace

// ---- life cycle -----------------------------------------------------------------------------------------------------

void InGameController::OnCreate() {
    // The boards and paths handed out further down belong to this map, so it has to exist before
    // anyone asks for them.
    map = ResourceAsset::InstantiateAsset<MapObject>("GameMode/" + WaveGroupTable().MapResourceName);
    NetTickTimer::SetTimeScale(DefaultSpeed);
}

// Noting the current mode in speedApplied also keeps the first FollowSpeed from announcing it as a
// change and adjusting the timers.
void InGameController::OnStart(bool) {
    speedApplied = IsFastMode;  // A player who rejoins a fast match starts at fast speed.
    ApplySpeed();
    // The owner sets up the first step once; a positive id means that a step is already chosen.
    // DriveDungeon creates the timer again when the hunt begins, so the hunt starts with its full
    // time.
    if (!Mine() || !HasDungeon() || DungeonTableDataId > 0) return;
    if (const auto* first = Table::HuntMonster::Get(WaveGroupTable().Id, 0)) DungeonTableDataId = first->Id;
    DungeonTimer = TavrinTimer::Create(WaveGroupTable().DungeonTime);
}

void InGameController::OnRelease() {
    NetController::OnRelease();
    ResourceAsset::FreeInstance(map);
    const BattleSession* session = BattleSession::Current();
    // The result is abandoned unless there is a session and it was lost.
    if (!session || !session->IsLost()) AbandonFinish();  // The result can be reported without the relay.
}

// The former host may have dropped out during the start, before it had sent these.
void InGameController::AuthorityChanged() {
    // Before hasBegun is set, StartGame has yet to reach its own MarkRunning, so there is nothing
    // to make up for.
    if (!Mine() || !hasBegun || isGameFinish || IsEnd) return;
    MarkRunning();
    // Earlier than this, Run still has its own grant ahead. The flag in GrantNewbeePoint keeps the
    // two from paying twice.
    if (IsStarted) GrantNewbeePoint();
}

void InGameController::MarkRunning() {
    // The lock is checked apart from IsRunning because a host may have dropped out between the two
    // steps. Either half can be made up for alone, and a repeated call changes nothing.
    if (!Runner().Session().locked) Runner().LockSeats();
    if (IsRunning) return;
    IsRunning = true;
    // Keeps the seconds since midnight UTC and drops the day: 90000 becomes 3600, which is one
    // o'clock.
    StartTimestamp = DateTime::UtcNow().UnixSeconds() % 86400;
    WaveController::Instance()->StartTimer(ClientSession::IsTutorial() ? FirstTutorialWaveDelay : FirstWaveDelay);
}

void InGameController::GrantNewbeePoint() {
    // A peer that is not the owner leaves the flag unset, so it can still make the payment if it
    // becomes the owner later.
    if (!Mine() || IsNewbeePointGranted) return;
    IsNewbeePointGranted = true;
    PlayerContainer::AddNewbeePoint(BeginnerPartnerBonus);
}

Task<> InGameController::Run(bool isReconnect) {
    try {
        // If the partner has left at the last moment, the session is over although it is set up.
        co_await Until([] { return ClientSession::IsRunning() && ClientSession::IsInitialized(); });
        co_await StartGame(isReconnect);
        if (isReconnect) Log::Guard("restoring visuals after a rejoin", [this] { RestoreVisuals(*this); });
        GrantNewbeePoint();
    } catch (const std::exception& error) {
        Log::Error("InGameController 初始化错误 : {}", error.what());
        GameErrorHandler::ShowInGameNetworkError();
    }
    // Stands outside the try block, so a player who rejoins a match that has ended gets the result
    // even if the start threw.
    if (isReconnect && IsEnd) GameFinish(GameFinishContext);
}

Task<> InGameController::StartGame(bool isReconnect) {
    auto& players = Controllers::GetOrNew<PlayerContainer>();
    // The code below walks the list of players and sets up their boards, so a partial list would
    // leave someone out.
    co_await Until([&] { return players.GetPlayerCount() >= ClientSession::Config().maxPlayers; });
    hasBegun = true;
    // A rejoining player skips this, as well as the first challenge boss and the server request,
    // because they belong to the original start.
    if (!isReconnect) MarkRunning();
    SignedMyth::Set(0);
    if (!isReconnect) {
        if (const auto* first = Table::ChallengeMonster::Get(WaveGroupTable().Id, 0)) {
            for (NetPlayer* player : players.GetNetPlayers()) player->StartChallengeBoss(first->Id, false);
        }
        // By now the loading page may have closed, so the player must see that the battle still waits.
        co_await Blocker::Block(BattleReports::InitializeRoom(), false);
        if (isReleased) throw Cancelled();  // The request failed immediately and ended the battle.
    }
    // Boards get their players before the page is shown, and the tutorial or the gate comes after
    // both.
    ReadyPlayers();
    co_await InitializePage(isReconnect);
    if (ClientSession::IsTutorial())
        TutorialController::Instance().TryStartTutorial();
    else
        map->ShowGate();
    // Set last because Tick and Frame hold back the game clock, the host handover and the hunt
    // until then.
    IsStarted = true;
}

void InGameController::ReadyPlayers() {
    if (!ClientSession::IsTutorial()) Mission::SetUp(Seed);
    BoardController::Instance()->SetUp();
    map->ShowHunt(HasDungeon());
    Screens().ShowHuntButton(HasDungeon());
    // Belongs to a single call per match: a second one would add another handler, and each killed
    // wave would be reported twice.
    Controllers::GetOrNew<MonsterContainer>().OnKillWave.Add([](int wave) { BattleReports::KillWave(wave); });
}

// ---- the page and preloading ----------------------------------------------------------------------------------------

namespace {

struct Preloads {  // The bodies to pre-instantiate. Units that share a body share its pool.
    std::map<std::string, int> counts;
    void Add(const std::vector<std::string>& addresses, auto&& count) {
        for (const std::string& address : addresses) {
            int& most = counts[UnitModel::LayoutOf(address)];
            // Takes the larger count and not the sum. If two addresses share a body and ask for 12
            // and 3, the pool gets 12.
            most = std::max<int>(most, count(address));
        }
    }
    Task<> Load() const {
        std::vector<Task<>> all;
        // If nobody watches, the task list stays empty and no bodies are created.
        if (Screens().Watched()) {
            for (const auto& [body, count] : counts) {
                all.push_back(ResourceAsset::PreInstantiateAssetAsync(body, count));
            }
        }
        return WhenAll(std::move(all));
    }
};

// Chooses the pools by kind of match. A rejoining player may find a battlefield full of units, so
// this case comes first and covers the normal and myth units, but no monsters. A tutorial that is
// not a B tutorial matches no branch and preloads nothing.
Preloads NeededBodies(bool isReconnect) {
    using namespace AddressListContainer;
    Preloads preloads;
    auto each = [](int count) { return [count](const std::string&) { return count; }; };
    if (isReconnect) {
        preloads.Add(PlayerUnitTemplates(), each(12));
        preloads.Add(PlayerUnitMythTemplates(), each(6));
    } else if (ClientSession::IsTutorialB()) {
        int mode = ClientSession::Config().gameMode;
        if (mode == TutorialB1) preloads.Add({"Monster/monster_1011"}, each(80));
        if (mode == TutorialB2) preloads.Add({"Monster/monster_1012"}, each(80));
        // The using directive also brings in a function of this name, so the mode constant needs
        // the global qualifier.
        if (mode == ::TutorialB3) {
            preloads.Add(AddressListContainer::TutorialB3(), each(80));
            preloads.Add(TutorialB3Boss(), each(2));
            preloads.Add({"Player/player_unit_5104"}, each(1));
        }
    } else if (!ClientSession::IsTutorial()) {
        preloads.Add(PlayerUnitTemplates(),
                     [](const std::string& address) { return address.contains("unit_100") ? 12 : 3; });
        auto monsters = ClientSession::WaveGroup() == 1 ? NomalMonsters() : HardMonsters();
        // The first monster in the list gets 100 bodies and the others 30. With an empty list this
        // function is not called, so front is not read either.
        preloads.Add(monsters, [&](const std::string& address) { return address == monsters.front() ? 100 : 30; });
    }
    return preloads;
}

}  // namespace

Task<> InGameController::InitializePage(bool isReconnect) {
    HandleMasterClient();
    if (const NetPlayer* other = PlayerContainer::OtherPlayer(); other && other->IsAIPlayer()) {
        GDRoleHelper::LogFirstGame(true);
    }
    // Preloading is awaited together with the opening, so the slower of the two sets the wait. The
    // page is shown once both are done.
    std::vector<Task<>> steps{NeededBodies(isReconnect).Load()};
    if (!isReconnect && !ClientSession::IsTutorial()) {
        if (Screens().Watched()) Loading::ForceHide();
        PlayFieldSound("ingame_ui_start");
        steps.push_back(Screens().Started(PlayerContainer::IsFriendNewbeePlayer()));
        co_await WhenAll(std::move(steps));
        if (HasDungeon()) {
            PlayFieldSound("ingame_ui_dungeon_intro");
            co_await Screens().DungeonStarted(WaveGroupTable().DungeonTime);
        }
    } else {
        co_await WhenAll(std::move(steps));
    }
    co_await Screens().Show();
}

// ---- ticks and frames -----------------------------------------------------------------------------------------------

// Hands the host role to the higher-level player.
void InGameController::HandleMasterClient() {
    NetPlayer *local = PlayerContainer::LocalPlayer(), *other = PlayerContainer::OtherPlayer();
    if (!PlatformController::CheckSwitch("room_adjust") || !local || local->HadTransferMaster) return;
    // Equal levels keep the present host: 10 against 10 changes nothing, 10 against 12 hands over.
    // This method just notes the request, and a later Tick carries it out.
    if (Runner().GetMode() != SessionMode::Shared || !Runner().Host() || !other || local->Level >= other->Level) return;
    Log::Info("will transfer master client to {}", other->NickName.Get());
    isRequestMasterClient = true;
    // Remembered on the player, so the same player does not ask for a second handover.
    local->HadTransferMaster = true;
}

void InGameController::Tick() {
    if (!IsStarted) return;
    GameTimer += NetworkRunnerExtensions::DeltaTime(Runner());
    // Reading the request also clears it, so one request leads to one handover.
    if (std::exchange(isRequestMasterClient, false)) {
        Log::Info("do transfer master client");
        for (PlayerId player : Runner().Players()) {
            if (player != Runner().Local()) Runner().SetMaster(player);
        }
    }
    if (HasDungeon() && Mine() && !IsEnd) DriveDungeon();  // A peer that handed the host role over may get it back.
}

void InGameController::DriveDungeon() {
    // The flag keeps later ticks from restarting the timer and spawning the first monster again.
    if (!IsStartedDungeon) {
        IsStartedDungeon = true;
        DungeonTimer = TavrinTimer::Create(WaveGroupTable().DungeonTime);
        StartDungeonMonster(DungeonTableDataId);
    }
    // Comes before the time check because a cleared hunt leaves its timer unexpired. Without this
    // line the time would run on and end a match whose hunt was won.
    if (DungeonTableDataId <= 0) return;
    if (!DungeonTimer->IsExpired()) {
        return DungeonTimer.Edit([&](TavrinTimer& timer) { timer.UpdateOrExpired(Runner()); });
    }
    // Time ran out with a monster still to beat, so the match ends with the wave reached so far.
    GameFinish({.Wave = WaveController::Instance()->GetWaveCnt(), .Reason = EGameOverReason::Dungeon});
}

void InGameController::Frame() {
    // Runs in every frame while IsEnd is set, so GameFinish has to tolerate repeated calls with
    // the same context.
    if (IsEnd) GameFinish(GameFinishContext);
    FollowSpeed();
    ShowStall();
    if (!IsStarted || !HasDungeon()) return;
    if (DungeonTableDataId < 1)
        map->ShowClearHunt(true);
    else
        Screens().RefreshDungeonTimer(DungeonTimer->GetRemainingTime());
}

// Explains a battlefield that has frozen because a connection delivers nothing.
void InGameController::ShowStall() {
    constexpr RealSeconds Noticed{2};
    auto stalled = IsStarted ? Runner().Stalled(Noticed) : std::nullopt;
    // The value names the player whose connection is silent, which selects the text. An empty key
    // means that nothing has stalled, and it is passed on as well so that an earlier notice can go
    // away.
    Screens().ShowStall(!stalled ? "" : *stalled == Runner().Local() ? "ingame_stall_own" : "ingame_stall_partner");
}

// ---- the match ------------------------------------------------------------------------------------------------------

const Table::WaveGroup& InGameController::WaveGroupTable() const {
    // Looked up once and kept, so a later change of the session's wave group would not be noticed.
    // The group must have a row, because the pointer is used without a check.
    if (!group) group = Table::WaveGroup::Get(ClientSession::WaveGroup());
    return *group;
}
bool InGameController::HasDungeon() const { return WaveGroupTable().EnableDungeon; }
bool InGameController::IsCoOp() const { return WaveGroupTable().IsCoop; }

int InGameController::DeadCount() const {
    if (ClientSession::IsTutorial()) return ClientSession::IsTutorialB() ? 100 : 50;
    // A limit of 100 in the table and 10 more from the players allow 110, while tutorials ignore
    // both.
    return Table::GameConfig::Get().DeadCount + PlayerContainer::GetDeadCount();
}
bool InGameController::IsGameOver() const {
    return Controllers::GetOrNew<MonsterContainer>().GetWaveCount() >= DeadCount();
}
bool InGameController::IsCrowded() const {
    // A share of the limit: with 0.8 and a limit of 100, the warning starts at 80 monsters.
    float alert = Table::GameConfig::Get().AlertAmount * static_cast<float>(DeadCount());
    return Controllers::GetOrNew<MonsterContainer>().GetWaveCount() >= ToWhole<int>(alert);
}

// The local player always has the first board and path, the other player the last.
template <class T>
static T* OfSeat(const std::vector<T*>& all, int seat) {
    const NetPlayer* local = PlayerContainer::LocalPlayer();
    // If the local player has index 1, seat 1 gets the first entry and seat 0 the last. Before
    // that player exists, seat 0 counts as the own one.
    int own = local ? local->PlayerIndex.Get() : 0;
    if (all.empty()) return nullptr;
    return seat == own ? all.front() : all.back();
}
BoardObject* InGameController::GetBoard(int index) const { return OfSeat(map->Boards(), index); }
BoardObject* InGameController::GetHuntBoard(int index) const { return OfSeat(map->HuntBoards(), index); }
PathObject* InGameController::GetPath(int index) const { return OfSeat(map->Paths(), index); }
// Unlike GetBoard, this needs a map with at least one board.
BoardObject* InGameController::GetMyBoard() const { return map->Boards().front(); }

// Cached per tick, because units read these values many times.
const InGameController::Shared& InGameController::SharedValues() const {
    // Stores the current tick and compares it with the one stored before; if they match, the sums
    // are still valid. Without a local player the old sums are returned, and the next tick tries
    // again.
    if (std::exchange(shared.tick, Runner().Tick()) == Runner().Tick()) return shared;
    const NetPlayer* local = PlayerContainer::LocalPlayer();
    if (!local) return shared;
    // Damage, attack speed and SP regeneration are taken from the allied group, slow and defense
    // from the group that the player targets.
    int allies = local->AllyGroupId(), targets = local->TargetGroupId();
    shared.attackDamage = PlayerContainer::GetGlobalAttackDamageValue(allies);
    shared.attackSpeed = PlayerContainer::GetGlobalAttackSpeedValue(allies);
    shared.regenSp = PlayerContainer::GetGlobalRegenSpValue(allies);
    shared.slow = PlayerContainer::GetGlobalSlowValue(targets);
    shared.defense = PlayerContainer::GetGlobalDefenseValue(targets);
    return shared;
}

void InGameController::OnGlobalBonusChanged() {
    shared.tick = -1;  // The bonus may have changed after this tick's sums were cached.
    Screens().RefreshGlobalBuff("all");
}

// ---- units ----------------------------------------------------------------------------------------------------------

void InGameController::RefreshBoard(const UnitBase& changed) {
    // Monsters fail the cast and the partner's units fail the owner check, so the refresh follows
    // changes to the local player's own units.
    auto* unit = dynamic_cast<const PlayerUnit*>(&changed);
    const NetPlayer* player = unit ? unit->Player.Get().Get() : nullptr;
    if (!player || !player->IsLocalPlayer()) return;
    Screens().RefreshPoint();  // It includes the population.
    Screens().RefreshButtons();
    Screens().RefreshSelection();
    GetMyBoard()->RefreshMyBoard();
    for (PlayerUnit* each : player->Units()) each->UpdateMergable();
}

void InGameController::OnSpawnedUnit(UnitBase& unit) {
    if (!ClientSession::IsRunning()) return;
    RefreshBoard(unit);
    auto* monster = dynamic_cast<Monster*>(&unit);
    // A monster may already be destroyed when its spawn is handled; it must not bring up the boss
    // timer.
    if (!monster || monster->GetIsDestroyed()) return;
    Screens().RefreshTopDisplay();
    if (monster->TableData().IsBoss && monster->TableData().IsWave) Screens().ShowBossTimer(true);
    Mission::CheckMission(EMissionCheckType::WaveCount);
}

void InGameController::OnDeadUnit(UnitBase& unit) {
    // Comes before the session check, so that the container lets go of a dead monster even when
    // the battle is over.
    if (auto* monster = dynamic_cast<Monster*>(&unit)) Controllers::GetOrNew<MonsterContainer>().Forget(*monster);
    if (ClientSession::IsRunning() && ClientSession::IsInitialized()) RefreshBoard(unit);
}

void InGameController::OnDeadMonster(Monster& monster) {
    if (!ClientSession::IsRunning() || IsEnd) return;
    Screens().RefreshTopDisplay();
    const Table::Monster& row = monster.TableData();
    // Limited to the monster's owner, so that two peers do not report and count the same boss
    // twice.
    if (monster.Mine() && row.IsBoss) {
        BattleReports::KillBoss(row.Id);
        ++KillBossCount;
    }
    // Wave bosses are paid in their own method, and the return keeps them from also getting the
    // normal kill points. A boss outside the waves goes on and pays like a common monster, so 2
    // points become 4 in a tutorial.
    if (row.IsBoss && row.IsWave) return OnDeadWaveBoss(monster);
    float point = monster.WaveTableData().KillPoint * (ClientSession::IsTutorial() ? 2.0f : 1.0f);
    PlayerContainer::AddKillPoint(point);
    Screens().PlayPlusPointEffect(point);
}

void InGameController::OnDeadWaveBoss(Monster& boss) {
    const Table::Wave& wave = boss.WaveTableData();
    WaveController& waves = *WaveController::Instance();
    // Has to come before HasBoss is asked below, so that the answer no longer includes this boss.
    waves.OnBossDead();
    PlayerContainer::AddKillPoint(wave.KillPoint);
    PlayerContainer::AddSpecialPoint(wave.KillSpecialPoint);
    Screens().ShowGain(boss.CenterPosition(), EPointType::Point, wave.KillPoint);
    Screens().ShowGain(boss.CenterPosition(), EPointType::SpecialPoint, wave.KillSpecialPoint);
    // With two bosses, both deaths pay their rewards, but the first one ends here. The clear
    // banner and the end of the timer wait for the second.
    if (waves.HasBoss()) return;

    std::string title = LocalizationManager::GetText("ingame_boss_clear");
    InGameAnimation::ShowClear(title, EPointType::SpecialPoint, ToWhole<int>(wave.KillSpecialPoint));
    Screens().ShowBossTimer(false);
    // Decided by the host; the other peer's countdown has already restarted.
    if (waves.IsQukckKillBoss) PlayQuckKillPoint();
}

// This method shows the bonus and credits no points itself.
void InGameController::PlayQuckKillPoint() {
    float reward = Table::GameConfig::Get().BossFastClearGiveReward;
    Screens().PlayPlusCoinEffect(reward);
    std::string title = LocalizationManager::GetText("ingame_boss_clear_bonus");
    InGameAnimation::ShowQuickKill(title, EPointType::SpecialPoint, ToWhole<int>(reward));
}

void InGameController::AddDeal(int playerIndex, int64_t damage) {
    // Adds to the running total of this player. The totals decide the winner in GetWinPlayerIndex.
    DealMeterMap.Set(playerIndex, SumDamage(GetDeal(playerIndex), damage));
}

// ---- speed and pause ------------------------------------------------------------------------------------------------

void InGameController::ApplySpeed() {
    Loop().SetTimeScale(IsFastMode ? FastSpeed : DefaultSpeed);
    // The network timers take their scale from the loop, so the loop has to be set first.
    NetTickTimer::SetTimeScale(static_cast<float>(Loop().TimeScale()));
}

// Pauses a single-player battle briefly when the app regains focus.
void InGameController::OnAppFocus() {
    if (!ClientSession::IsRunning() || !IsRunning || IsEnd) return;
    if (Runner().GetMode() != SessionMode::Single || ClientSession::IsTutorial()) return;
    Runner().Pause(true);
    Loop().SetTimeScale(0);
    // Ends a resume task that is still waiting, or it would cut the new pause short.
    paused.End();
    paused.Start([this]() -> Task<> {
        // Counts real time, because game time stands still at a scale of 0 and a delay in game
        // time would not end.
        co_await Delay(RealSeconds(0.01));
        Runner().Pause(false);
        Loop().SetTimeScale(IsFastMode ? FastSpeed : DefaultSpeed);
    });
}

void InGameController::InGamePause(const Caller& caller, PlayerId player, bool pause) {
    if (isGameFinish) return;
    // A pause must come from the player it names and finds no other pause active. A release must
    // name the player who paused, whoever sends it. If player 1 has paused, a pause by player 2
    // and a release naming player 2 are both ignored.
    if (pause ? caller.player != player || pausedBy : pausedBy != player) return;  // Only one pause at a time.
    pausedBy = pause ? std::optional(player) : std::nullopt;
    // Also stops the countdown of the pause that is being released, so that it does not send a
    // late release of its own.
    paused.End();
    if (!pause) {
        Screens().Wait(-1);
        return ApplySpeed();
    }
    Loop().SetTimeScale(0);
    NetTickTimer::SetTimeScale(DefaultSpeed);
    paused.Start([this, player]() -> Task<> {
        // The limit counts real time because the loop is stopped. The remaining seconds are shown
        // to the waiting player and not to the one who paused.
        RealSeconds end = Loop().RealTime() + RealSeconds(Table::MatchingConfig::Get().ConnectionTimeout);
        for (; Loop().RealTime() < end; co_await NextFrame()) {
            if (player != Runner().Local()) Screens().Wait(static_cast<float>((end - Loop().RealTime()).value));
        }
        // If the countdown ends on both peers, the second release finds no pause and is dropped by
        // the check above.
        Rpc_InGamePause(player, false);
    });
}

void InGameController::ChangeGameSpeed() {
    EventManager::emit(GlobalSignal::Event_InGameAnyUI);
    // A timer that has not been started does not block, so the first change goes through.
    if (FastModeCooltimeTimer->Running() && !FastModeCooltimeTimer->Expired(Runner())) {
        return InGameMessage::Show("ingame_message_retry");
    }
    // Sends the wanted mode and not a mere toggle, so two equal requests that cross do not cancel
    // each other out.
    Rpc_ChangeGameSpeed(!IsFastMode);
}

// Adjusts running timers so that they expire at the same game time.
static void OnChangeTimeScale(const Runner& runner, bool faster) {
    auto change = [&](Net<NetTickTimer>& timer) {
        timer.Edit([&](NetTickTimer& value) { value.ChangeTimeScale(runner, faster); });
    };
    // Covers the movement timer of player units and the two timers of monsters. A further timer of
    // this type has to be added here, or a speed change would shift its expiry in game time.
    for (IActor* actor : Controllers::GetOrNew<ActorContainer>().All()) {
        if (auto* unit = dynamic_cast<PlayerUnit*>(actor)) {
            change(unit->MovingTimer);
        } else if (auto* monster = dynamic_cast<Monster*>(actor)) {
            change(monster->DestroyTimer);
            change(monster->SpawnTimer);
        }
    }
}

void InGameController::SpeedChanged(const Caller& caller, bool isFastMode) {
    const NetPlayer* asker = Controllers::GetOrNew<PlayerContainer>().GetNetPlayer(caller.user);
    if (!asker || !asker->HasVVIP) return;  // Fast mode is a subscription feature.
    // The owner alone writes the shared mode. A request for the mode already in force changes
    // nothing and does not restart the wait.
    if (Mine() && !isGameFinish && IsFastMode != isFastMode) {
        FastModeCooltimeTimer = TickTimer::After(Runner(), SpeedCooltime);
        IsFastMode = isFastMode;
    }
    // Applies the change right away on this peer; Frame would otherwise pick it up.
    FollowSpeed();
}

// The speed follows the shared state and not the call, which is lost if the host's connection has died.
void InGameController::FollowSpeed() {
    bool isFastMode = IsFastMode;
    // Records the mode while comparing it, so one change is announced once. After the finish the
    // record is left untouched.
    if (isGameFinish || std::exchange(speedApplied, isFastMode) == isFastMode) return;
    InGameMessage::Show(isFastMode ? "ingame_message_fast_speed" : "ingame_message_noraml_speed");
    // During a pause the loop has to stay at 0, and InGamePause applies the new speed on release.
    // The timers below are adjusted regardless, because this change will not be seen a second
    // time.
    if (!pausedBy) ApplySpeed();
    OnChangeTimeScale(Runner(), isFastMode);
    Screens().Refresh();
}
