// The battle records that client and game server exchange: session settings, seats, progress and results.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "Data/Enums.h"
#include "Data/Reward.h"
#include "Engine/Numbers.h"
#include "Engine/OrderedMap.h"

struct GDSessionConfig {
    std::string sessionName;  // The room code, for a friend room.
    std::string region;
    int gameMode = 0;
    int waveGroup = 0;
    int maxPlayers = 0;
    bool isCreate = false, isJoin = false;  // Set for friend rooms.
    std::string hash;                       // The battle that friends play again; then derived from the player ids.
    int64_t startAt = 0;
    int tryMatchingCount = 0;

    // Game modes: 0 is co-op, 100 the tutorial of plan A, 101 to 103 those of plan B, 300 a battle with the computer.
    bool IsCustom() const { return isCreate || isJoin; }
    bool IsSingleMode() const { return gameMode > 99; }
    bool IsTutorial() const { return IsTutorialA() || IsTutorialB(); }
    bool IsTutorialA() const { return gameMode == 100; }
    bool IsTutorialB() const { return gameMode >= 101 && gameMode <= 103; }
    bool IsTutorialB1() const { return gameMode == 101; }
    bool IsTutorialB2() const { return gameMode == 102; }
    bool IsTutorialB3() const { return gameMode == 103; }
    bool IsTutorialBSub(ETutorial step) const {
        return IsTutorialB() && gameMode - 101 == static_cast<int>(step) - static_cast<int>(ETutorial::TutorialStep_5);
    }
    bool IsAIMode() const { return gameMode > 103; }
    int GetMaxMonsterCount() const { return IsTutorialA() ? 50 : 100; }  // Monsters alive at once.
    void SkipTutorialB() { gameMode = 103; }
};

struct GDRoomInfo {  // The address of the battle relay and a ticket for it.
    std::string nameServer;
    std::string region;
    std::string license;
    bool useNameServer = false;
    int port = 0;
};

struct GDRoomPlayerRelic {
    int configId = 0, level = 0;
};
struct GDRoomPlayerUnit {
    int configId = 0, level = 0, curSkin = 0;
};

struct GDRoomPlayer {
    std::string userId;
    std::string nickName;
    std::string avatarUrl;
    int profileId = 0, frameId = 0;
    int level = 0;
    std::vector<GDRoomPlayerRelic> relics;
    std::vector<GDRoomPlayerUnit> units;
    bool isAI = false;
    int playerIndex = 0;  // The seat number.
    bool hasVIP = false, hasVVIP = false;
    bool isPassBooster = false;
    int dailyLuckId = 0;  // -1 for none.
    bool isFirstEnter = false;
};

struct Room {  // What the battle rules receive at the start.
    int Seed = 0;
    std::vector<GDRoomPlayer> RoomPlayers;
};

struct GDClearWaveItem {
    int wave = 0;
    int64_t startAt = 0, endAt = 0;  // Unix milliseconds.
    bool isClear = false;
};

struct GDInGame {  // The game server's record of a running battle.
    std::string id;
    GDSessionConfig sessionConfig;
    std::vector<std::string> playerIds;
    OrderedMap<std::string, bool> passBoosterMap;
    std::vector<GDClearWaveItem> waveList;
    std::vector<int> killBossIds;
    int currentWave = 0;
    bool isFirstEnter = false;
    int64_t startAt = 0;

    int CalculateRoomScore() const;  // Mostly the wave reached, plus a bonus for fast clears.
};

// ---- results --------------------------------------------------------------------------------------------------------

struct GDInGameMythInfo {
    int unitId = 0, skinId = 0, level = 0;
    int extraValue = 0;  // A counter specific to the unit.
    int damage = 0;
};

struct GDProfileUnlockData {
    int unitId = 0, spawnCount = 0, value = 0;
};

struct GDPlayerContext {  // One player's statistics for a battle.
    std::string userId;
    std::string nickName;
    int level = 0;
    std::string avatarUrl;
    int profileId = 0, frameId = 0;
    int spawnCount = 0, epicSpawnCount = 0, legendSpawnCount = 0, mythicalSpawnCount = 0;
    int gambleCount = 0;
    int missionClearCount = 0;
    int upgradeAttackDamageCount = 0, upgradeAttackSpeedCount = 0, upgradeSpawnLevel = 0;
    int point = 0, totalPoint = 0, consumePoint = 0;
    int specialPoint = 0, totalSpecialPoint = 0, consumeSpecialPoint = 0;
    bool hasVIP = false, hasVVIP = false;
    bool isFirstEnter = false;
    std::vector<GDInGameMythInfo> mythUnitList;
    OrderedMap<int, GDProfileUnlockData> profileUnlockInfos;  // By unit id.
};

struct GDInGameResultContext {
    int remainingMonsterCount = 0;  // -1 with no player contexts means that the player gave up.
    std::vector<GDPlayerContext> playerContexts;
    float contributionAmount = 0;
};

struct GDMythUnit {
    int unitId = 0, skinId = 0;
};

struct GDBattleHistoryPlayerData {
    std::string userId;
    std::string avatarUrl;
    int profileId = 0, frameId = 0;
    std::string nickName;
    int level = 0;
    std::vector<int> myths;  // Unit ids only; older entries use this.
    std::vector<GDMythUnit> newMyths;
};

struct GDBattleHistory {
    int waveGroup = 0, wave = 0;
    int score = 0;
    float amount = 0;  // The first player's share of the damage, 0 to 1.
    std::vector<GDBattleHistoryPlayerData> players;

    std::string GetOtherPlayerId(std::string_view myId) const;  // Empty if there is no other player.
};

struct GDRewardData {  // A granted reward.
    int type = 0, itemId = 0;
    int64_t value = 0;  // The count.
    double ext = 0;     // Above 0 if the player received it for the first time.

    FixedReward Fixed() const { return {type, itemId, Saturate<int>(value), ext}; }
};
