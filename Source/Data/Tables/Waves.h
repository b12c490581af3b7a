// Tables of waves, wave groups (the difficulties and tutorials) and wave rewards.
#pragma once

#include "Data/Enums.h"
#include "Data/Lists.h"
#include "Data/Reward.h"

namespace Table {

struct Wave {
    KEYED_TABLE(Wave, int);
    static constexpr int Unread[] = {11};

    int Id = 0;
    int WaveNumber = 0;
    int WaveGroup = 0;
    float Level = 0;  // The level of its monsters.
    int MonsterId = 0;
    int BossMonsterId = 0;  // One boss spawns per player; 0 for none.
    int Defense = 0;
    int SpawnCount = 0;
    float SpawnInterval = 0;
    float NextDelay = 0;  // Seconds from this wave's start to the next one's.
    int StartGivePoint = 0;
    float KillPoint = 0;
    float KillSpecialPoint = 0;  // For killing its boss.
    Reward Reward_1, Reward_2, Reward_3, Reward_4;
    int SpawnMaxCount = 0;  // Above 0, the wave is endless and keeps this many monsters alive.

    std::vector<Reward> Rewards;

    bool IsBossWave() const { return BossMonsterId > 0; }
    static int GetMaxWave(int group) { return static_cast<int>(GroupOf<Wave>(group).size()); }
    static const Wave* GetWave(int group, int number) { return Entry(GroupOf<Wave>(group), std::max(0, number - 1)); }
    static void LinkAll();
};

struct WaveGroup {
    KEYED_TABLE(WaveGroup, int);
    int Id = 0;
    float MoveSpeedResistance = 0;  // These four are in per cent.
    float DefenseIncrease = 0;
    float StunResistance = 0;
    float PercentDamageResistance = 0;
    bool EnableChallengeGameover = false;  // A failed challenge ends the match.
    bool EnableDungeon = false;
    float DungeonTime = 0;
    float DungeonAlertTime = 0;
    std::string MapResourceName;
    std::string WaveRoadResourceName;
    int RankingIndex = 0;
    bool IsCoop = false;

    float MoveSpeedResistancePercentage() const { return 1 - MoveSpeedResistance * 0.01f; }
    float StunResistancePercentage() const { return 1 - StunResistance * 0.01f; }
    std::string WaveRoadResourcePath() const { return "GameMode/" + WaveRoadResourceName; }
    std::string InGameMapResourcePath() const { return "GameMode/" + MapResourceName; }
};

struct WaveReward {  // The choice of a unit after a wave.
    KEYED_TABLE(WaveReward, int);
    int Wave = 0;
    EUnitGradeType SelectUnitGrade{};
    int Count = 0;
    EUnitGradeType GambleGrade{};
    int Refund = 0;  // Special points paid when the board is full.

    bool IsGamble() const { return GambleGrade > EUnitGradeType::Common; }
};

struct WaveRewardItem {
    KEYED_TABLE(WaveRewardItem, int);
    int Id = 0;
    EWaveReward WaveReward{};
    std::vector<float> Parameters;
};

struct WaveClearReward {
    KEYED_TABLE(WaveClearReward, int);
    int Id = 0;
    int Wave = 0;
    Reward FreeReward;
};

}  // namespace Table
