// One participant of a match, human or computer: identity, collection, currencies and counters. All rules access a
// player through this class. The player's own peer owns it; the host owns the computer's.
#pragma once

#include <memory>
#include <vector>

#include "Battle/Field/Timers.h"
#include "Battle/World.h"
#include "Data/TableConfig.h"
#include "Data/Tables/Battle.h"
#include "Protocol/Battle.h"

class AIController;
class BoardObject;
class PathObject;
class PlayerUnit;
struct PlayerRelicStatus;

struct NetRelic {
    int16_t Id = 0;
    uint8_t Level = 0;
};
struct NetUnit {
    int16_t Id = 0;
    uint8_t Level = 0;
    int SkinId = 0;  // 0 is the default skin.
};

class NetPlayer final : public Behaviour {
  public:
    static constexpr size_t Seats = 2;
    static constexpr float LargestGrant = 1e9f;

    NetText<64> UserId{this, "UserId", NetRule::Fixed};
    NetText<12> NickName{this, "NickName", NetRule::Fixed};
    Net<int> ProfileId{this, "ProfileId"};
    Net<int> FrameId{this, "FrameId"};
    Net<int> Level{this, "Level"};
    NetText<256> AvatarUrl{this, "AvatarUrl"};
    NetMap<int, NetRelic, 97> RelicMap{this, "RelicMap"};
    NetMap<int, NetUnit, 97> UnitMap{this, "UnitMap"};
    Net<int> DailyLuckId{this, "DailyLuckId"};
    Net<uint8_t> PlayerIndex{this, "PlayerIndex", NetRule::Fixed};  // The seat, 0 or 1.

    // Coins (Point) pay for summons; special points pay for gambles, the shop and some upgrades.
    Net<float> Point{this, "Point"};
    Net<float> TotalPoint{this, "TotalPoint"};
    Net<float> ConsumePoint{this, "ConsumePoint"};
    Net<float> SpecialPoint{this, "SpecialPoint"};
    Net<float> WaveAddPoint{this, "WaveAddPoint"};
    Net<float> TotalSpecialPoint{this, "TotalSpecialPoint"};
    Net<float> ConsumeSpecialPoint{this, "ConsumeSpecialPoint"};
    Net<float> WaveAddSpecialPoint{this, "WaveAddSpecialPoint"};
    Net<int> SpawnCount{this, "SpawnCount"};  // Counts paid summons only.
    Net<int> SellCount{this, "SellCount"};

    // The bonuses that the player's units give to their side, and the penalties that they apply to enemies.
    Net<float> GlobalAttackDamage{this, "GlobalAttackDamage"};
    Net<float> GlobalAttackSpeed{this, "GlobalAttackSpeed"};
    Net<float> GlobalRegenSp{this, "GlobalRegenSp"};
    Net<float> GlobalSlow{this, "GlobalSlow"};
    Net<float> GlobalDefense{this, "GlobalDefense"};
    // Adds a unit's share to one of these, or takes it back. Rounds to three decimals, so that no trace of it remains.
    static void AddShare(Net<float>& total, float share);

    Net<int> TotalSpawnCount{this, "TotalSpawnCount"};
    NetArray<int, 5> GradeSpawnCounts{this, "GradeSpawnCounts"};  // By grade.
    Net<int> LottoEpicSpawnCount{this, "LottoEpicSpawnCount"};
    Net<int> LottoLegendSpawnCount{this, "LottoLegendSpawnCount"};
    Net<bool> IsSelectedWaveReward{this, "IsSelectedWaveReward"};
    Net<int> OfferedWaveReward{this, "OfferedWaveReward"};  // The wave that IsSelectedWaveReward refers to.
    Net<bool> IsRunningChallengeBoss{this, "IsRunningChallengeBoss"};
    Net<TavrinTimer> ChallengeBossCooltime{this, "ChallengeBossCooltime"};
    Net<int> ChallengeTableDataId{this, "ChallengeTableDataId"};
    Net<int> SpawnUpgradeLevel{this, "SpawnUpgradeLevel"};
    // By group: common and rare, epic, legend and myth.
    NetArray<int, 3> AttackDamageUpgradeLevels{this, "AttackDamageUpgradeLevels"};
    Net<int> TotalAttackDamageUpgradeCount{this, "TotalAttackDamageUpgradeCount"};
    Net<int> AttackSpeedUpgradeLevel{this, "AttackSpeedUpgradeLevel"};
    Net<bool> HasVIP{this, "HasVIP"};
    Net<bool> HasVVIP{this, "HasVVIP", NetRule::Fixed};
    Net<bool> IsBeginnerHelp{this, "IsBeginnerHelp"};
    Net<bool> IsBeginnerHelped{this, "IsBeginnerHelped"};
    Net<int> TotalKill{this, "TotalKill"};
    Net<int> TotalKillBoss{this, "TotalKillBoss"};
    NetArray<int, 5> GambleCounts{this, "GambleCounts"};  // By grade.
    NetArray<int, 5> GambleSuccessCounts{this, "GambleSuccessCounts"};
    NetList<int, 16> MissionClearList{this, "MissionClearList"};
    NetMap<int, GDProfileUnlockData, 32> ProfileUnlockMap{this, "ProfileUnlockMap"};  // By unit id.
    Net<bool> IsFirstEnter{this, "IsFirstEnter", NetRule::Fixed};
    Net<bool> HadTransferMaster{this, "HadTransferMaster"};

    // The player's side of the Ledger: what has been applied, and the units that they have won but not yet received.
    Net<double> CollectedPoint{this, "CollectedPoint"};
    Net<double> CollectedSpecialPoint{this, "CollectedSpecialPoint"};
    Net<int> SettledChallenges{this, "SettledChallenges"};
    NetList<int, 8> OwedChallengeRewards{this, "OwedChallengeRewards"};  // Rows of ChallengeMonster.
    NetList<int, 8> OwedUnits{this, "OwedUnits"};                        // Unit ids, while a gamble's wheel spins.

    Call<float> Rpc_AddPoint{this, &NetPlayer::GrantPoint, From::Any};
    Call<float> Rpc_AddSpecialPoint{this, &NetPlayer::GrantSpecialPoint, From::Any};
    Call<float> Rpc_AddWaveAddPoint{this, &NetPlayer::GrantWaveAddPoint, From::Any};
    Call<float> Rpc_AddWaveAddSpecialPoint{this, &NetPlayer::GrantWaveAddSpecialPoint, From::Any};
    Call<> Rpc_ResetWaveReward{this, &NetPlayer::ResetWaveReward, From::Any};

    NetPlayer();
    ~NetPlayer() override;

    // Called by the spawner before the spawn. A given name and profile override the record's.
    void InitializeRoomPlayer(const GDRoomPlayer& record, std::string_view nickName = {}, int profileId = -1);

    bool IsMine() const { return Mine(); }  // Whether this peer owns the player and makes their rolls.
    bool IsLocalPlayer() const;
    bool IsAIPlayer() const { return ai != nullptr; }
    void SetAIPlayer(bool active);
    int AllyGroupId() const;
    int TargetGroupId() const;
    BoardObject* Board() const;
    BoardObject* HuntBoard() const;
    PathObject* Path() const;
    const PlayerRelicStatus& Relic() const { return *relic; }

    // ---- currencies; the caller checks the balance before paying
    void AddPoint(float point);
    void AddSpecialPoint(float point);
    void PayPoint(float point);
    void PaySpecialPoint(float point);
    int GetSpawnCost() const;
    void UpgradeSpawnLevel();
    int GetAttackDamageUpgradeLevel(EUnitGradeType grade) const;
    bool UpgradeAttackDamage(int index);
    void UpgradeAttackSpeed();
    // Returns this player's chance and cost.
    std::optional<Table::GameConfig::SpecialSpawnWrapper> GetGamblingSpawn(EUnitGradeType grade) const;
    int TotalGambleCount() const;
    float GetTotalGambleRate(EUnitGradeType grade) const;  // The share of gambles won.
    float SpawnBonusUnitPercentage() const;

    // ---- units on the field, in spawn order
    const std::vector<PlayerUnit*>& Units() const;
    std::vector<int> UnitIds() const;
    int GetCount() const { return static_cast<int>(Units().size()); }
    int GetCount(int unitId) const;
    bool HasUnit(int unitId, int count) const { return GetCount(unitId) >= count; }
    std::vector<PlayerUnit*> GetCellUnits(int cellIndex, bool isHunt) const;
    std::vector<PlayerUnit*> GetPlayerUnits(int unitId) const;
    int GetMaxPopluation() const;
    bool IsBoardFull() const;
    bool IsFull() const;
    bool CheckFull() const;        // Like IsFull, but also shows a message.
    bool CanReceiveUnits() const;  // The match runs, and this peer owns the player and all of their units.

    // ---- collection
    bool HasUnit(int unitId) const { return UnitMap.Contains(unitId); }
    void AddTempUnit(int unitId, int level);  // For this match only; an owned unit is left unchanged.
    void RemoveTempUnit(int unitId) { UnitMap.Remove(unitId); }
    bool HasRelic(int relicId) const { return RelicMap.Contains(relicId); }
    NetRelic GetRelic(int relicId) const { return RelicMap.Find(relicId).value_or(NetRelic{}); }
    int GetCurUnitSkin(int unitId) const;
    int GetUnitLevel(int unitId) const;
    std::vector<int> GetMythicalUnitIds() const;
    bool TryCanSpawnMyth(int unitId, int& spawnCellIndex) const;  // Cell -1 means any free cell.

    // ---- challenge boss, missions, result
    void StartChallengeBoss(int tableDataId, bool isFailed);
    bool CanChallengeBoss() const;
    bool HasChallengeBoss() const;  // Whether one of their bosses is alive on this peer.
    float GetChallengeCooltime() const { return ChallengeBossCooltime->GetRemainingTime(); }
    void SkipChallengeBoss() { ChallengeBossCooltime = TavrinTimer::Create(TavrinTimer::Interval); }
    bool IsClearMission(int missionId) const { return MissionClearList.Contains(missionId); }
    void ClearMission(int missionId);
    void AddMythSpawnCount(int unitId);
    void AddProfileValue(int unitId, int value);
    void SetProfileValue(int unitId, int value);
    GDPlayerContext ToPlayerContext() const;
    float ContributionAmount(const NetPlayer* other) const;

    int TransformSuccessCount = 0, TransformConsecutiveSuccessCount = 0;  // Form changes, counted on each peer.

  private:
    float Luck(ELuckBuffType type, int index = 0) const;  // The player's daily luck bonus.
    void AddProfileProgress(int unitId, int spawnCount, int value);
    bool Accepts(const Caller& caller, float value = 0) const;
    void GrantPoint(const Caller& caller, float point);
    void GrantSpecialPoint(const Caller& caller, float point);
    void GrantWaveAddPoint(const Caller& caller, float value);
    void GrantWaveAddSpecialPoint(const Caller& caller, float value);
    void ResetWaveReward(const Caller& caller) {
        if (Accepts(caller)) IsSelectedWaveReward = false;
    }

    bool IsStateValid() const override;
    void Spawned() override;
    void AfterSpawned() override;
    void AuthorityChanged() override;
    void Tick() override;
    void Frame() override;

    std::unique_ptr<PlayerRelicStatus> relic;
    std::unique_ptr<AIController> ai;
    std::unique_ptr<Changes> changes;
    mutable std::vector<PlayerUnit*> units;
    mutable uint32_t unitsSeen = 0;
    bool recheckMissions = false;
};
