// The match: its state that all peers share, its start, speed and end, and every replicated call by which a player
// acts. Reached as InGameController::Instance(); null until it stands on this peer.
#pragma once

#include "Battle/Field/Map.h"
#include "Battle/Rules/NetPlayer.h"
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

struct GameResult {  // as the screens show it
    bool IsClear = false;
    int Wave = 0;
    bool IsBestWave = false;
    int waveGroup = 0;
    EGameOverReason Reason{};
    std::vector<GDPlayerContext> Players;  // the one before the screen first
    bool withComputer = false;
    float ContributionAmount = 0;
    std::vector<FixedReward> FixedRewards;
    bool IsPassBoost = false;
    int64_t doubleIndex = 0;  // into GameConfig::BonusRatioValues
};

struct NetGameFinishContext {  // how it ended
    bool IsClear = false;
    int Wave = 0;
    bool IsForce = false;  // by a tutorial
    EGameOverReason Reason{};
    int BossTableDataId = 0;
};

class InGameController final : public NetController<InGameController> {
  public:
    Net<bool> IsRunning{this, "IsRunning"};
    Net<bool> IsEnd{this, "IsEnd"};
    Net<int64_t> StartTimestamp{this, "StartTimestamp"};
    Net<float> GameTimer{this, "GameTimer"};  // game seconds
    Net<int> Seed{this, "Seed"};
    Net<NetGameFinishContext> GameFinishContext{this, "GameFinishContext"};
    Net<int> KillBossCount{this, "KillBossCount"};
    Net<bool> IsStartedDungeon{this, "IsStartedDungeon"};
    Net<int> DungeonTableDataId{this, "DungeonTableDataId"};
    Net<TavrinTimer> DungeonTimer{this, "DungeonTimer"};
    NetMap<int, int64_t, 3> DealMeterMap{this, "DealMeterMap"};
    Net<TickTimer> FastModeCooltimeTimer{this, "FastModeCooltimeTimer"};
    Net<bool> IsFastMode{this, "IsFastMode"};

    // Each player acts for himself, the host for the computer; every peer runs the call, the player's own peer pays and
    // rolls. Numbered in this order on the wire; calls 16 and 17 are refused.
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
    Call<std::string, int> Rpc_SpawnPlayerCheat{this, &InGameController::RefuseCheat, From::Any};
    Call<int, int> Rpc_SpawnMonsterCheat{this, &InGameController::RefuseCheat, From::Any};

    bool IsStarted = false;  // on this peer
    MapObject& Map() const { return *map; }
    const Table::WaveGroup& WaveGroupTable() const;  // of the match, whatever the players have chosen since
    bool IsCoOp() const;
    int DeadCount() const;  // so many living monsters end the match
    bool IsGameOver() const;
    bool HasDungeon() const;
    bool IsClearDungeon() const { return DungeonTableDataId < 1; }
    bool IsEndDungeon() const;                       // no step follows the present one
    const Table::HuntMonster* DungeonTable() const;  // the present step; null when all are cleared
    std::vector<const Table::HuntMonster*> DungeonTables() const;
    bool IsFinished() const { return isGameFinish; }  // its end is under way on this peer

    // ---- by seat
    BoardObject* GetBoard(int index) const;
    BoardObject* GetHuntBoard(int index) const;
    PathObject* GetPath(int index) const;
    BoardObject* GetMyBoard() const;

    // ---- what the players' units give all together; for the side of the player before the screen
    float GlobalAttackDamage() const { return SharedValues().attackDamage; }
    float GlobalAttackSpeed() const { return SharedValues().attackSpeed; }
    float GlobalRegenSp() const { return SharedValues().regenSp; }
    float GlobalSlow() const { return SharedValues().slow; }
    float GlobalDefense() const { return SharedValues().defense; }

    // ---- what units tell
    void OnSpawnedUnit(UnitBase& unit);
    void OnDeadUnit(UnitBase& unit);
    void OnDeadMonster(Monster& monster);
    void OnDeadHuntMonster(HuntMonster& monster);
    void StartDungeonMonster(int huntId);
    void ClearDungeonMonster();
    void AddDeal(int playerIndex, int64_t damage);
    int GetWinPlayerIndex() const;  // the seat that has dealt most
    int64_t GetDeal(int playerIndex) const { return DealMeterMap.Find(playerIndex).value_or(0); }
    void SetLiveQuest(int configId);

    // ---- what the player before the screen does; when he can't, he is told
    void SpawnPlayerUnit();
    void GamblingSpawn(EUnitGradeType grade);
    void BuyUnitShopSpawn(const Table::PlayerUnit& unit);
    void ChallengeMonsterSpawn();
    Task<> Try_Rpc_InGameChat(std::string message);  // without its banned words

    void ChangeGameSpeed();
    void OnAppFocus();
    void GameFinish(NetGameFinishContext context);  // by whoever sees it first; the others follow
    Task<> GameFinishPrepare();                     // stops the battle without a result
    static Task<> GoToLobby();
    static void AbandonFinish();  // nobody waits for the result any more

  private:
    void OnCreate() override;
    void OnStart(bool isReconnect) override;
    void OnStartAfter(bool isReconnect) override { Run(isReconnect).Detach(); }
    void OnRelease() override;
    void Tick() override;
    void Frame() override;

    Task<> Run(bool isReconnect);
    Task<> StartGame(bool isReconnect);
    void ReadyPlayers();
    Task<> InitializePage(bool isReconnect);
    void HandleMasterClient();
    void DriveDungeon();
    bool StopPlaying();
    void OnDeadWaveBoss(Monster& boss);
    void PlayQuckKillPoint();

    struct InSpawn {  // holds inSpawn, however the wait for the unit ends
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
    void RefreshBoard(const UnitBase& unit);
    void ApplySpeed();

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
    void RefuseCheat(std::string, int) {}
    void RefuseCheat(int, int) {}

    Ref<MapObject> map;
    mutable const Table::WaveGroup* group = nullptr;
    mutable Shared shared;
    bool speedApplied = false;  // whether the timers here run fast; IsFastMode may arrive before its call
    bool inSpawn = false;       // the player before the screen waits for a unit, or somebody here for a gamble
    bool isGameFinish = false;
    bool isRequestMasterClient = false;
    std::optional<PlayerId> pausedBy;
    Scope paused;
};
