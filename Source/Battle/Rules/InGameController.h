// The match: its shared state, its start, speed and end, and the replicated calls for player actions.
// InGameController::Instance() is null until it is spawned on this peer.
#pragma once

#include "Battle/Field/Map.h"
#include "Battle/Rules/NetPlayer.h"
#include "Battle/Rules/PlayerRecord.h"
#include "Engine/Scope.h"

class HuntMonster;
class Monster;
class PlayerContainer;
class UnitBase;
namespace Table {
struct ChallengeMonster;
struct HuntMonster;
struct MythicalUnit;
struct WaveGroup;
}  // namespace Table

enum class EGameOverReason { None, Wave, Boss, Challenge, Dungeon };

struct GameResult {  // The data of the result screen.
    bool IsClear = false;
    int Wave = 0;
    bool IsBestWave = false;
    int waveGroup = 0;
    EGameOverReason Reason{};
    std::string roomName;                  // The battle's name on the game server.
    std::vector<GDPlayerContext> Players;  // The local player comes first.
    std::array<PlayerRecord, 2> Records;
    bool withComputer = false;
    float ContributionAmount = 0;
    std::vector<FixedReward> FixedRewards;
    bool IsPassBoost = false;
    int64_t doubleIndex = 0;  // An index into GameConfig::BonusRatioValues.
};

struct NetGameFinishContext {  // How the match ended.
    bool IsClear = false;
    int Wave = 0;
    bool IsForce = false;  // A tutorial ended it.
    EGameOverReason Reason{};
    int BossTableDataId = 0;
};

class InGameController final : public NetController<InGameController> {
  public:
    Net<bool> IsRunning{this, "IsRunning"};
    Net<bool> IsEnd{this, "IsEnd"};
    Net<int64_t> StartTimestamp{this, "StartTimestamp"};
    Net<float> GameTimer{this, "GameTimer"};  // Game seconds.
    Net<int> Seed{this, "Seed", NetRule::Unbounded};
    Net<NetGameFinishContext> GameFinishContext{this, "GameFinishContext"};
    Net<int> KillBossCount{this, "KillBossCount"};
    Net<bool> IsStartedDungeon{this, "IsStartedDungeon"};
    Net<int> DungeonTableDataId{this, "DungeonTableDataId"};
    Net<TavrinTimer> DungeonTimer{this, "DungeonTimer"};
    NetMap<int, int64_t, 3> DealMeterMap{this, "DealMeterMap"};
    Net<TickTimer> FastModeCooltimeTimer{this, "FastModeCooltimeTimer"};
    Net<bool> IsFastMode{this, "IsFastMode"};
    Net<bool> IsNewbeePointGranted{this, "IsNewbeePointGranted"};

    // Players act for themselves, and the host acts for the computer. Every peer runs the call, but only the player's
    // owner pays and rolls. Their order is part of the protocol. The two cheats need RealtimeSettings::allowCheats.
    Call<PlayerId, bool> Rpc_InGamePause{this, &InGameController::InGamePause, From::Any};
    Call<std::string, int> Rpc_Spawn{this, &InGameController::Spawn, From::Any};
    Call<std::string, EUnitGradeType, int> Rpc_GamblingSpawn{this, &InGameController::GamblingSpawn, From::Any};
    Call<std::string, EUnitGradeType, int> Rpc_GamblingReward{this, &InGameController::GamblingReward, From::Any};
    Call<Ref<NetPlayer>, int> Rpc_MythicalSpawn{this, &InGameController::MythicalSpawn, From::Any};
    Call<int, Ref<NetPlayer>> Rpc_ShowMythicalSpawn{this, &InGameController::ShowMythicalSpawn, From::Any};
    Call<Ref<NetPlayer>, int> Rpc_BuyUnitShopSpawn{this, &InGameController::BuyUnitShopSpawn, From::Any};
    Call<Ref<NetPlayer>, int> Rpc_SpawnChallengeMonster{this, &InGameController::SpawnChallengeMonster, From::Any};
    Call<std::string> Rpc_InGameMessage{this, &InGameController::Message, From::Any};
    Call<std::string, EPointType, int> Rpc_InGameAnimation{this, &InGameController::Animation, From::Host};
    Call<Ref<NetPlayer>, std::string> Rpc_InGameChat{this, &InGameController::Chat, From::Any};
    Call<Ref<NetPlayer>, EUnitGradeType, float> Rpc_NoticeLottoSpawn{this, &InGameController::NoticeLottoSpawn,
                                                                     From::Any};
    Call<Ref<NetPlayer>, int, int, int, int> Rpc_NoticeMissionClear{this, &InGameController::NoticeMissionClear,
                                                                    From::Any};
    Call<Ref<NetPlayer>, int, int, int> Rpc_NoticeDungeonReward{this, &InGameController::NoticeDungeonReward,
                                                                From::Any};
    Call<bool> Rpc_ChangeGameSpeed{this, &InGameController::SpeedChanged, From::Any};
    Call<std::string, int> Rpc_SpawnPlayerCheat{this, &InGameController::SpawnPlayerCheat, From::Any};
    Call<int, int> Rpc_SpawnMonsterCheat{this, &InGameController::SpawnMonsterCheat, From::Any};

    bool IsStarted = false;  // Local to this peer.
    MapObject& Map() const { return *map; }
    const Table::WaveGroup& WaveGroupTable() const;  // The match's group, whatever the players have selected since.
    bool IsCoOp() const;
    int DeadCount() const;  // The number of living monsters that ends the match.
    bool IsGameOver() const;
    bool IsCrowded() const;  // So many that the counter warns.
    bool HasDungeon() const;
    bool IsClearDungeon() const { return DungeonTableDataId < 1; }
    bool IsEndDungeon() const;                       // Whether the current step is the last.
    const Table::HuntMonster* DungeonTable() const;  // The current step; null when all are cleared.
    std::vector<const Table::HuntMonster*> DungeonTables() const;
    // Unlike IsRunning, this does not depend on the host: it is true once this peer has passed the start barriers.
    bool IsUnderWay() const { return (IsRunning || hasBegun) && !IsEnd; }
    bool IsFinished() const { return isGameFinish; }  // Whether this peer has begun the end sequence.

    // ---- by seat
    BoardObject* GetBoard(int index) const;
    BoardObject* GetHuntBoard(int index) const;
    PathObject* GetPath(int index) const;
    BoardObject* GetMyBoard() const;

    // ---- the summed bonuses of all units on the local player's side
    float GlobalAttackDamage() const { return SharedValues().attackDamage; }
    float GlobalAttackSpeed() const { return SharedValues().attackSpeed; }
    float GlobalRegenSp() const { return SharedValues().regenSp; }
    float GlobalSlow() const { return SharedValues().slow; }
    float GlobalDefense() const { return SharedValues().defense; }
    void OnGlobalBonusChanged();

    // ---- notifications from units
    void OnSpawnedUnit(UnitBase& unit);
    void OnDeadUnit(UnitBase& unit);
    // Redraws whatever shows the local player's units. Runs after each spawn, move and despawn of one.
    void RefreshBoard(const UnitBase& changed);
    void OnDeadMonster(Monster& monster);
    void OnDeadHuntMonster(HuntMonster& monster);
    void StartDungeonMonster(int huntId);
    void ClearDungeonMonster();
    void AddDeal(int playerIndex, int64_t damage);
    int GetWinPlayerIndex() const;  // The seat that has dealt the most hunt damage.
    int64_t GetDeal(int playerIndex) const { return DealMeterMap.Find(playerIndex).value_or(0); }
    void SetLiveQuest(int configId);

    // ---- actions of the local player; a refused action shows a message
    void SpawnPlayerUnit();
    void GamblingSpawn(EUnitGradeType grade);
    void BuyUnitShopSpawn(const Table::PlayerUnit& unit);
    void ChallengeMonsterSpawn();
    Task<> Try_Rpc_InGameChat(std::string message);  // Filters banned words first.

    void ChangeGameSpeed();
    void OnAppFocus();
    void GameFinish(NetGameFinishContext context);  // Called by the first peer to see the end; the others follow.
    Task<> GameFinishPrepare();                     // Stops the battle without a result.
    static Task<> GoToLobby();
    static void AbandonFinish();  // Cancels the end sequence and its result.

  private:
    bool IsStateValid() const override { return DungeonTableDataId == 0 || DungeonTable(); }
    void OnCreate() override;
    void OnStart(bool isReconnect) override;
    void OnStartAfter(bool isReconnect) override { Run(isReconnect).Detach(); }
    void OnRelease() override;
    void AuthorityChanged() override;
    void Tick() override;
    void Frame() override;

    Task<> Run(bool isReconnect);
    Task<> StartGame(bool isReconnect);
    void MarkRunning();
    void GrantNewbeePoint();
    void ReadyPlayers();
    Task<> InitializePage(bool isReconnect);
    void HandleMasterClient();
    void DriveDungeon();
    bool StopPlaying();
    void OnDeadWaveBoss(Monster& boss);
    void PlayQuckKillPoint();

    struct InSpawn {  // Sets inSpawn for its lifetime.
        explicit InSpawn(InGameController& match) : flag(match.inSpawn) { flag = true; }
        InSpawn(const InSpawn&) = delete;
        ~InSpawn() { flag = false; }
        bool& flag;
    };
    struct Shared {
        int tick = -1;
        float attackDamage = 0, attackSpeed = 0, regenSp = 0, slow = 0, defense = 0;
    };
    const Shared& SharedValues() const;
    void ApplySpeed();
    void FollowSpeed();
    void ShowStall();

    Task<> Summon(Ref<NetPlayer> player, int seed);
    Task<> CallChallengeBoss(Ref<NetPlayer> player, const Table::ChallengeMonster& row);
    Task<> Gamble(Ref<NetPlayer> player, EUnitGradeType grade, int seed);
    Task<bool> TryGambling(Ref<NetPlayer> player, EUnitGradeType grade, int seed, float chance, bool isReward);
    Task<> SpawnMyth(Ref<NetPlayer> player, const Table::MythicalUnit& recipe);

    void InGamePause(const Caller&, PlayerId player, bool pause);
    void Spawn(const Caller&, std::string userId, int seed);
    void GamblingSpawn(const Caller&, std::string userId, EUnitGradeType grade, int seed);
    void GamblingReward(const Caller&, std::string userId, EUnitGradeType grade, int seed);
    void MythicalSpawn(const Caller&, Ref<NetPlayer> player, int unitId);
    void ShowMythicalSpawn(const Caller&, int unitId, Ref<NetPlayer> player);
    void BuyUnitShopSpawn(const Caller&, Ref<NetPlayer> player, int tableDataId);
    void SpawnChallengeMonster(const Caller&, Ref<NetPlayer> player, int challengeId);
    void Message(const Caller&, std::string message);
    void Animation(const Caller&, std::string text, EPointType type, int givePoint);
    void Chat(const Caller&, Ref<NetPlayer> player, std::string message);
    void NoticeLottoSpawn(const Caller&, Ref<NetPlayer> player, EUnitGradeType grade, float percentage);
    void NoticeMissionClear(const Caller&, Ref<NetPlayer> player, int missionTableId, int point, int specialPoint,
                            int plusSpecialPoint);
    void NoticeDungeonReward(const Caller&, Ref<NetPlayer> player, int point, int specialPoint, int plusSpecialPoint);
    void SpeedChanged(const Caller&, bool isFastMode);
    void SpawnPlayerCheat(const Caller&, std::string userId, int unitId);
    void SpawnMonsterCheat(const Caller&, int unitId, int level);

    Ref<MapObject> map;
    mutable const Table::WaveGroup* group = nullptr;
    mutable Shared shared;
    bool speedApplied = false;  // The value of IsFastMode that this peer runs at.
    bool hasBegun = false;
    bool inSpawn = false;  // The local player's summon, or a gamble on this peer, is in progress.
    bool isGameFinish = false;
    bool isRequestMasterClient = false;
    std::optional<PlayerId> pausedBy;
    Scope paused;
};
