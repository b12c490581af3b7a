// The wave pass of a season, the rewards along the road, and a player's best results.
#pragma once

#include <cstdint>
#include <vector>

#include "Data/Lists.h"
#include "Data/ResetCalculator.h"

namespace Table {
struct WavePass;
}
struct GDWavePass;

struct GDWavePassItem {
    int configId = 0;  // the level
    bool isFreeRewarded = false, isPaidRewarded = false;

    const Table::WavePass* TableData() const;  // null when there is none, as with the levels around it
    const Table::WavePass* Prev() const;
    const Table::WavePass* Next() const;
    bool IsFirst() const { return TableData() && !Prev(); }
    bool IsEnd() const { return TableData() && !Next(); }
    bool IsCompleted(const GDWavePass& pass) const;
    bool CanReward(const GDWavePass& pass, int reached) const { return !IsCompleted(pass) && reached >= configId; }
};

struct GDWavePass {
    int wavePassLevel = 0;
    int wavePassPoint = 0;  // towards the next level
    bool isPaidWavePass = false;
    std::vector<GDWavePassItem> wavePassRewarded;
    int resetCount = 0;  // seasons that are over
    int boostTimes = 0;
    int64_t lastResetTime = 0;  // the season's start, in milliseconds
    static constexpr bool InMilliseconds = true;

    const GDWavePassItem* GetWavePassItem(int level) const {
        return Find(wavePassRewarded, &GDWavePassItem::configId, level);
    }
    bool IsWavePassRewarded(int level) const;  // all that the player may take there
    bool CanRewardWavePassItem(int level) const { return GDWavePassItem{level}.CanReward(*this, wavePassLevel); }
    bool CanRewardWavePassFreeItem(int level) const {
        return !GetWavePassItem(level) || !GetWavePassItem(level)->isFreeRewarded;
    }
    bool CanRewardWavePassPaidItem(int level) const {
        return !GetWavePassItem(level) || !GetWavePassItem(level)->isPaidRewarded;
    }
    int LastWavePassForcusIndex() const;  // the row that a list of levels scrolls to; -1 before the first one
    bool CheckEarlyReset() const;         // a paid pass has given all: its season may end

    ResetPeriod Period() const;
    void OnReset();
};

struct GDWaveRoadItem {
    int configId = 0;
    bool isRewarded = false;
};

struct GDWaveGroupItem {
    int waveGroup = 0;
    int bestWave = 0, bestScore = 0;
    int clearCount = 0;
    int bestWaveFailCount = 0;
    int64_t bestWaveUpdateTime = 0;
};
